#include "tarpan/placement/placement_files.hpp"

#include <initializer_list>

#include "common/format.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/placement/json_text.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/trees/nested_text.hpp"
#include "tarpan/trees/newick_tokens.hpp"

namespace tarpan {
namespace {

using common::Format;

class ReferenceText {
 public:
  ReferenceText(const treeInstance& tr, const referenceTree& reference, bool originalTree,
                bool jointLabels, bool queryLengths)
      : tr_(tr),
        reference_(reference),
        originalTree_(originalTree),
        jointLabels_(jointLabels),
        queryLengths_(queryLengths) {}

  std::string Join(std::initializer_list<nodeptr> subtrees) {
    for (const nodeptr p : subtrees) {
      text_ += text_.empty() ? '(' : ',';
      WriteNested(
          p, text_, [&](nodeptr node) { OpenBranch(node); },
          [&](nodeptr node) { CloseBranch(node); });
    }
    return text_ + ");";
  }

 private:
  bool HasQueries(nodeptr p) const { return !originalTree_ && !p->bInf->epa->queries.empty(); }
  void OpenBranch(nodeptr p);
  void CloseBranch(nodeptr p);
  void AddEdge(nodeptr p);

  const treeInstance& tr_;
  const referenceTree& reference_;
  bool originalTree_, jointLabels_, queryLengths_;
  std::string text_;
};

// Several queries make a group of their own beside the subtree.
void ReferenceText::OpenBranch(nodeptr p) {
  if (!HasQueries(p)) return;
  const std::vector<int>& queries = p->bInf->epa->queries;
  text_ += queries.size() > 1 ? "((" : "(";
  for (const int query : queries) {
    if (query != queries.front()) text_ += ',';
    text_ += QuotedName("QUERY___" + tr_.taxonNames[reference_.queryTaxa[query]]);
    if (queryLengths_) text_ += Format(":%f", reference_.pendantLengths[query]);
  }
  text_ += queries.size() > 1 ? "):0.0," : ",";
}

void ReferenceText::CloseBranch(nodeptr p) {
  if (isTip(p->number, tr_.mxtips)) text_ += QuotedName(tr_.taxonNames[p->number]);
  if (jointLabels_) return AddEdge(p);
  const placementBranchData& branch = *p->bInf->epa;
  const double length = branch.originalBranchLength;
  if (HasQueries(p)) {
    text_ += Format(":%8.20f[I%d]):%8.20f[I%d]", 0.5 * length, branch.branchIndex, 0.5 * length,
                    branch.branchIndex);
  } else {
    text_ += Format(":%8.20f[I%d]", length, branch.branchIndex);
  }
}

// The second half of the branch with the root has a number of its own.
void ReferenceText::AddEdge(nodeptr p) {
  const placementBranchData& branch = *p->bInf->epa;
  const bool isHalf = branch.jointLabel == reference_.rootLabel;
  const bool isSecondHalf = isHalf && p == tr_.rightRootNode;
  text_ += Format(":%8.20f{%d}", (isHalf ? 0.5 : 1.0) * branch.originalBranchLength,
                  isSecondHalf ? reference_.numberOfBranches() : branch.jointLabel);
}

}  // namespace

std::string Tree2StringClassify(const treeInstance& tr, const referenceTree& reference,
                                bool originalTree, bool jointLabels, bool queryLengths) {
  ReferenceText text(tr, reference, originalTree, jointLabels, queryLengths);
  if (jointLabels && tr.inputWasRooted) return text.Join({tr.leftRootNode, tr.rightRootNode});
  const nodeptr top = jointLabels ? tr.nodep[tr.mxtips + 1] : tr.start->back;
  return text.Join({top->back, top->next->back, top->next->next->back});
}

void WritePortableFile(const treeInstance& tr, const referenceTree& reference,
                       const std::vector<std::string>& placements, const char* fields,
                       const std::string& path) {
  const std::string tree = JsonText(Tree2StringClassify(tr, reference, true, true, false));
  const std::string invocation = JsonText(tr.invocation);
  WriteWhole(path, [&](std::FILE* file) {
    std::fprintf(file, "{\n\t\"tree\": \"%s\", \n\t\"placements\": [\n", tree.c_str());
    for (std::size_t i = 0; i < placements.size(); ++i) {
      const std::string name = JsonText(tr.taxonNames[reference.queryTaxa[i]]);
      std::fprintf(file, "\t{\"p\":[%s], \"n\":[\"%s\"]}%s\n", placements[i].c_str(), name.c_str(),
                   i + 1 < placements.size() ? "," : "");
    }
    std::fprintf(file,
                 "\t ],\n\t\"metadata\": {\"invocation\": \"%s\", \"tarpan_version\": \"%s\"},\n"
                 "\t\"version\": 2,\n\t\"fields\": [\n%s\t]\n}\n",
                 invocation.c_str(), "7.3.0", fields);
  });
}

}  // namespace tarpan
