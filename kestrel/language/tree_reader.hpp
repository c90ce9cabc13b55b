#pragma once

#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/language/tip_labels.hpp"
#include "kestrel/language/tree_comments.hpp"
#include "kestrel/records/poly_tree.hpp"
#include "kestrel/records/user_trees.hpp"

namespace kestrel {

// Reads what stands between the word tree and its ';': a name, the names of relaxed-clock values,
// '=', comments on rooting and clock rate, and the tree itself. Any PolyTree that has room for all
// taxa will do; what it holds is lost.
class TreeReader {
 public:
  // Tips are called by the entries of the table or, without one, by the names or numbers of the
  // taxa.
  explicit TreeReader(const TranslateTable& table) : labels_(table) {}

  // A whole tree as the program samples it; the ';' may be missing. ERROR after a message.
  Status Read(const std::string& text, PolyTree& tree);

  // A user's tree, token by token.
  void Start(const std::string& name, PolyTree& tree);
  Status Take(int tokenType, const std::string& token);  // ERROR after a message
  int Expected() const { return expected_; }             // mask of the token types that may follow
  // The rest of the comment is to be passed over.
  bool SkipsComment() const { return comment_.IsForeign(); }

 private:
  void OpenComment();
  Status TakeInComment(int tokenType, const std::string& token);
  Status OpenClade();
  Status StartSibling();
  Status CloseClade();
  Status AddNode(PolyNode*& link, PolyNode* ancestor);
  Status TakeLength(const std::string& token);
  Status TakeLabel(int tokenType, const std::string& token);
  Status TakeTaxonNumber(const std::string& token);
  void TakeTip(int index);
  Status Complete();

  TipLabels labels_;
  PolyTree* tree_ = nullptr;
  bool isSample_ = NO;
  int expected_ = 0;
  bool foundEqual_ = NO;
  bool isLengthDue_ = NO;
  bool isComplete_ = NO;
  PolyNode* current_ = nullptr;
  int nextInterior_ = 0;        // index of the next clade
  std::vector<bool> isInTree_;  // tips, by index
  TreeComment comment_;
  int afterComment_ = 0;  // mask of the token types that may follow the comment
};

}  // namespace kestrel
