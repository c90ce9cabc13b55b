#pragma once

#include <string>

#include "ormolu/Burlwood/reading/tokeniser.hpp"
#include "ormolu/Burlwood/trees/tree.hpp"

namespace ormolu {

// Reads one tree after another from a file. Derived readers say what a leaf name is.
class TreeReader {
 public:
  explicit TreeReader(Tokeniser& tokens) : parser(tokens) {}
  TreeReader(const TreeReader&) = delete;
  TreeReader& operator=(const TreeReader&) = delete;
  virtual ~TreeReader() = default;

  // Fills an empty tree; false when the file holds no further one. Throws XTokeniser when the
  // description is damaged.
  bool Read(Tree* t);

 protected:
  virtual Tokeniser::tokentype GetTaxonName() { return parser.GetNextToken(); }
  virtual void doAdjust() = 0;  // the last word on a complete tree

  Tokeniser& parser;
  Tree* tree = nullptr;

 private:
  enum statetype { GETNAME, GETINTERNODE, NEXTMOVE, FINISHCHILDREN, ACCEPTED };

  void Next() { token_ = parser.GetNextToken(); }
  bool IsName() const { return token_ == Tokeniser::STRING || token_ == Tokeniser::NUMBER; }
  bool AtRoot() const { return tree->GetCurNode() == tree->GetRoot(); }
  [[noreturn]] void Fail(const std::string& message) const;

  void ReadLeaf();
  void ReadNextMove();
  void ReadAfterChildren();
  void TakeSibling();
  void CloseParenthesis();
  void LabelEdge();

  Tokeniser::tokentype token_ = Tokeniser::EMPTY;
  statetype state_ = GETNAME;
};

// Trees as PHYLIP writes them: names with blanks, and a root of two children is meant as a root.
class PHYLIPReader : public TreeReader {
 public:
  using TreeReader::TreeReader;

 protected:
  Tokeniser::tokentype GetTaxonName() override { return parser.GetNextPHYLIPToken(); }
  void doAdjust() override { tree->SetRooted(tree->GetRoot()->GetDegree() == 2); }
};

}  // namespace ormolu
