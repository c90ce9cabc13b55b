/*
 * Turns the reference tree and the places of the queries into Newick text and writes the three
 * result files. Tree2StringClassify chooses where the text begins, and ReferenceText walks the
 * subtrees from there, handing over a piece after each branch. The two labelled trees take these
 * pieces as they are. The portable file escapes each piece for JSON and then lists the places
 * query by query, with the field names at the end.
 */
#include "tarpan/placement/placement_files.hpp"

#include <initializer_list>

#include "common/format.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/placement/json_text.hpp"
#include "tarpan/records/node_links.hpp"
#include "tarpan/records/run_files.hpp"
#include "tarpan/trees/nested_text.hpp"
#include "tarpan/trees/newick_tokens.hpp"

namespace tarpan {
namespace {

using common::Format;

// Builds the text of one tree. AddQueries runs before the text of a subtree and AddBranch after
// it; isSplit_ tells the second that the first has opened a parenthesis. It holds references only,
// so the tree, the reference and `take` must outlive it.
class ReferenceText {
 public:
  ReferenceText(const treeInstance& tr, const referenceTree& reference, const queryPlaces* places,
                bool jointLabels, const TextTaker& take)
      : tr_(tr), reference_(reference), places_(places), jointLabels_(jointLabels), take_(take) {}

  void Join(std::initializer_list<nodeptr> subtrees) {
    text_ += '(';
    for (const nodeptr p : subtrees) {
      if (p != *subtrees.begin()) text_ += ',';
      WriteNested(
          p, text_, [&](nodeptr node) { AddQueries(node); },
          [&](nodeptr node) { AddBranch(node); });
    }
    take_(text_ + ");");
  }

 private:
  void AddQueries(nodeptr p);
  void AddBranch(nodeptr p);
  void AddEdge(nodeptr p);

  const treeInstance& tr_;
  const referenceTree& reference_;
  const queryPlaces* places_;
  bool jointLabels_;
  const TextTaker& take_;
  std::string text_;
  // Its size comes from reference_, which therefore has to be declared above it.
  std::vector<bool> isSplit_ = std::vector<bool>(reference_.numberOfBranches());  // by queries
};

// Several queries make a group of their own beside the subtree.
void ReferenceText::AddQueries(nodeptr p) {
  if (places_ == nullptr) return;
  const int branch = p->bInf->epa->branchIndex;
  const std::vector<int> queries = places_->queriesAt(branch);
  if (queries.empty()) return;
  isSplit_[branch] = true;
  // One query gives "(q," before the subtree. Two give "((q,r):0.0,", a group that hangs at the
  // same point because its own branch has no length. AddBranch closes the outer parenthesis.
  text_ += queries.size() > 1 ? "((" : "(";
  for (const int query : queries) {
    if (query != queries.front()) text_ += ',';
    // The prefix goes in before quoting, so that it ends up inside the quotes: 'QUERY___it''s'.
    text_ += QuotedName("QUERY___" + tr_.taxonNames[reference_.queryTaxa[query]]);
    if (!places_->pendantLengths.empty()) text_ += Format(":%f", places_->pendantLengths[query]);
  }
  text_ += queries.size() > 1 ? "):0.0," : ",";
}

void ReferenceText::AddBranch(nodeptr p) {
  if (isTip(p->number, tr_.mxtips)) text_ += QuotedName(tr_.taxonNames[p->number]);
  const placementBranchData& branch = *p->bInf->epa;
  // WritePortableFile passes no places along with joint labels, so no parenthesis waits to be
  // closed in this case.
  if (jointLabels_) {
    AddEdge(p);
  } else if (isSplit_[branch.branchIndex]) {
    // The queries hang in the middle. A branch of 0.9 with label 3 becomes 0.45[I3] on either side
    // of the closing parenthesis, so the length adds up and both halves can be traced to the same
    // branch.
    const double half = 0.5 * branch.originalBranchLength;
    text_ +=
        Format(":%8.20f[I%d]):%8.20f[I%d]", half, branch.branchIndex, half, branch.branchIndex);
  } else {
    text_ += Format(":%8.20f[I%d]", branch.originalBranchLength, branch.branchIndex);
  }
  // A piece ends only after a whole branch. This keeps names in one piece, which the JSON escaping
  // relies on.
  take_(text_);
  text_.clear();
}

// The second half of the branch with the root has a number of its own.
void ReferenceText::AddEdge(nodeptr p) {
  const placementBranchData& branch = *p->bInf->epa;
  const bool isHalf = branch.jointLabel == reference_.rootLabel;
  const bool isSecondHalf = isHalf && p == tr_.rightRootNode;
  // With five branches the labels are 0 to 4, so the second half gets 5, which no other branch
  // has. Each half has half the length.
  text_ += Format(":%8.20f{%d}", (isHalf ? 0.5 : 1.0) * branch.originalBranchLength,
                  isSecondHalf ? reference_.numberOfBranches() : branch.jointLabel);
}

void WriteLabelledTree(const treeInstance& tr, const referenceTree& reference,
                       const queryPlaces* places, const std::string& path) {
  WriteWhole(path, [&](std::FILE* file) {
    Tree2StringClassify(tr, reference, places, false,
                        [&](const std::string& piece) { std::fputs(piece.c_str(), file); });
    std::fputc('\n', file);
  });
}

// Gives the edges without the outer brackets, which the caller adds. Each edge needs a value for
// every field, in the order of `fields`: decimals of 0 and 2 turn the values 3 and 0.5 into "[3,
// 0.50]".
std::string ListEdges(const std::vector<queryPlaces::Edge>& edges,
                      std::span<const placementField> fields) {
  std::string text;
  for (const queryPlaces::Edge& edge : edges) {
    text += text.empty() ? "[" : ",[";
    for (std::size_t i = 0; i < fields.size(); ++i) {
      text += Format(i == 0 ? "%.*f" : ", %.*f", fields[i].decimals, edge[i]);
    }
    text += ']';
  }
  return text;
}

// Four names on a line.
std::string ListNames(std::span<const placementField> fields) {
  std::string text;
  for (std::size_t i = 0; i < fields.size(); ++i) {
    if (i > 0) text += i % 4 == 0 ? ", \n\t" : ", ";
    text += Format("\"%s\"", fields[i].name);
  }
  return text;
}

// A reader matches values to names by position, so ListEdges and ListNames must get the same
// `fields`.
void WritePortableFile(const treeInstance& tr, const referenceTree& reference,
                       const queryPlaces& places, std::span<const placementField> fields,
                       std::FILE* file) {
  std::fputs("{\n\t\"tree\": \"", file);
  // Escaping piece by piece gives the same as escaping the whole text only because no character is
  // split between pieces: half a UTF-8 character would be escaped as single bytes.
  Tree2StringClassify(tr, reference, nullptr, true,
                      [&](const std::string& piece) { std::fputs(JsonText(piece).c_str(), file); });
  std::fputs("\", \n\t\"placements\": [\n", file);
  const int queries = static_cast<int>(reference.queryTaxa.size());
  for (int query = 0; query < queries; ++query) {
    std::fprintf(file, "\t{\"p\":[%s], \"n\":[\"%s\"]}%s\n",
                 ListEdges(places.edgesOf(query), fields).c_str(),
                 JsonText(tr.taxonNames[reference.queryTaxa[query]]).c_str(),
                 query + 1 < queries ? "," : "");
  }
  std::fprintf(file,
               "\t ],\n\t\"metadata\": {\"invocation\": \"%s\", \"tarpan_version\": \"%s\"},\n"
               "\t\"version\": 2,\n\t\"fields\": [\n\t%s\n\t]\n}\n",
               JsonText(tr.invocation).c_str(), "7.3.0", ListNames(fields).c_str());
}

}  // namespace

void Tree2StringClassify(const treeInstance& tr, const referenceTree& reference,
                         const queryPlaces* places, bool jointLabels, const TextTaker& take) {
  ReferenceText text(tr, reference, places, jointLabels, take);
  // The two root nodes are the ends of one branch. Each side is written as a subtree with its half
  // of the branch, which puts the root back.
  if (jointLabels && tr.inputWasRooted) return text.Join({tr.leftRootNode, tr.rightRootNode});
  // Without a root the text starts at an inner node and has three subtrees. Inner nodes are
  // numbered after the tips, so mxtips + 1 is the first of them; the other labels start beside the
  // tip tr.start, which comes first in the text.
  const nodeptr top = jointLabels ? tr.nodep[tr.mxtips + 1] : tr.start->back;
  text.Join({top->back, top->next->back, top->next->next->back});
}

placementPaths WritePlacementFiles(const treeInstance& tr, const referenceTree& reference,
                                   const queryPlaces& places,
                                   std::span<const placementField> fields) {
  placementPaths paths = {ResultPath("originalLabelledTree"), ResultPath("labelledTree"),
                          ResultPath("portableTree") + ".jplace"};
  WriteLabelledTree(tr, reference, nullptr, paths.originalLabelledTree);
  WriteLabelledTree(tr, reference, &places, paths.labelledTree);
  WriteWhole(paths.portableTree,
             [&](std::FILE* file) { WritePortableFile(tr, reference, places, fields, file); });
  return paths;
}

}  // namespace tarpan
