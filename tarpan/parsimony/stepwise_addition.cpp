#include "tarpan/parsimony/stepwise_addition.hpp"

#include <algorithm>
#include <cstddef>
#include <cstdint>

#include "tarpan/parsimony/scores.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/random_tree.hpp"
#include "tarpan/trees/tree_walks.hpp"

namespace tarpan {
namespace {

class TaxonAdder {
 public:
  TaxonAdder(treeInstance& tr, std::vector<PackedBlock>& blocks);
  void Add(int taxon);

 private:
  bool NeedsChange(nodeptr p) const;
  void NoteChanges(nodeptr p);
  void ListBranches();
  nodeptr CheapestBranch(nodeptr tip);
  int CostIn(const PackedBlock& block, nodeptr tip, nodeptr q) const {
    return block.weight *
           CountChanges(block.states, block.Set(q), block.Set(q->back), block.Set(tip));
  }

  treeInstance& tr_;
  std::vector<PackedBlock>& blocks_;
  // By node number: its record that looks towards `start`, and whether what it sees needs a change.
  std::vector<nodeptr> towardsStart_;
  std::vector<std::uint8_t> needsChange_;

  std::vector<nodeptr> waiting_, branches_;
  std::vector<int> costs_;  // of each branch for the present taxon
};

TaxonAdder::TaxonAdder(treeInstance& tr, std::vector<PackedBlock>& blocks)
    : tr_(tr), blocks_(blocks), towardsStart_(tr.nodep.size()), needsChange_(tr.nodep.size()) {
  for (const nodeptr p : PostOrder(tr.start->back)) {
    towardsStart_[p->number] = p;
    needsChange_[p->number] = !isTip(p->number, tr.mxtips) && NeedsChange(p);
  }
}

bool TaxonAdder::NeedsChange(nodeptr p) const {
  const nodeptr q = p->next->back;
  const nodeptr r = p->next->next->back;
  return needsChange_[q->number] || needsChange_[r->number] ||
         std::ranges::any_of(blocks_, [&](const PackedBlock& block) {
           return CountChanges(block.states, block.Set(q), block.Set(r)) > 0;
         });
}

// For the new node p and those from there to the start. Where a change was needed before, one is
// needed still.
void TaxonAdder::NoteChanges(nodeptr p) {
  towardsStart_[p->number] = p;
  while (p && !needsChange_[p->number]) {
    needsChange_[p->number] = NeedsChange(p);
    p = towardsStart_[p->back->number];
  }
}

// All branches, each by its end that looks towards the start.
void TaxonAdder::ListBranches() {
  branches_.clear();
  waiting_.assign({tr_.start->back});
  while (!waiting_.empty()) {
    const nodeptr q = waiting_.back();
    waiting_.pop_back();
    branches_.push_back(q);
    if (!needsChange_[q->number]) continue;
    waiting_.push_back(q->next->next->back);
    waiting_.push_back(q->next->back);
  }
}

nodeptr TaxonAdder::CheapestBranch(nodeptr tip) {
  if (blocks_.empty()) return tr_.start->back;
  ListBranches();
  costs_.clear();
  for (const nodeptr q : branches_) costs_.push_back(CostIn(blocks_.front(), tip, q));

  // The best branch of the first block is a good one in the others too, so that most branches can
  // be given up early.
  const nodeptr guess = branches_[std::ranges::min_element(costs_) - costs_.begin()];
  int limit = InsertionCost(blocks_, tip, guess, guess->back);
  for (std::size_t i = 0; i < branches_.size(); ++i) {
    for (std::size_t block = 1; block < blocks_.size() && costs_[i] <= limit; ++block) {
      costs_[i] += CostIn(blocks_[block], tip, branches_[i]);
    }
    limit = std::min(limit, costs_[i]);
  }
  return branches_[std::ranges::min_element(costs_) - costs_.begin()];
}

void TaxonAdder::Add(int taxon) {
  const nodeptr tip = tr_.nodep[taxon];
  const nodeptr branch = CheapestBranch(tip);
  const nodeptr p = buildNewTip(tr_, tip);
  insertParsimony(tr_, blocks_, p, branch);
  towardsStart_[taxon] = tip;
  NoteChanges(p->next->next);
  ++tr_.ntips;
}

}  // namespace

void stepwiseAddition(treeInstance& tr, std::vector<PackedBlock>& blocks,
                      std::span<const int> taxa) {
  TaxonAdder adder(tr, blocks);
  for (const int taxon : taxa) adder.Add(taxon);
}

}  // namespace tarpan
