/*
 * Builds a tree from its description in parentheses with a small state machine. token_ holds the
 * one token read ahead; a state either uses it up and reads the next, or leaves it for the state
 * that follows. The tree's current node moves along with the parentheses and commas, and new
 * labels and lengths go to it. Damage ends the reading with an exception, which leaves the tree
 * half filled.
 */
#include "ormolu/Burlwood/reading/tree_reader.hpp"

#include <algorithm>
#include <cstdlib>

namespace ormolu {

// The place is the one the tokeniser has reached, so just behind the token complained of.
void TreeReader::Fail(const std::string& message) const {
  throw XTokeniser(message, parser.GetFilePosition(), parser.GetFileLine(), parser.GetFileColumn());
}

bool TreeReader::Read(Tree* t) {
  tree = t;
  tree->MakeRoot();
  Next();
  if (token_ == Tokeniser::EMPTY) return false;
  // For (a,b); the parenthesis leads from GETNAME to NEXTMOVE, which makes a child and reads a.
  // The comma makes a sibling for b, the closing parenthesis returns to the parent, and the
  // semicolon passes through FINISHCHILDREN to NEXTMOVE, which accepts the tree.
  for (state_ = GETNAME; state_ != ACCEPTED;) {
    switch (state_) {
      case GETNAME:
        ReadLeaf();
        break;
      case GETINTERNODE:
        if (token_ != Tokeniser::RPAR && token_ != Tokeniser::COMMA && token_ != Tokeniser::COLON) {
          Fail("Syntax error [GETINTERNODE]: expecting one of \":,)\", got " + parser.GetToken() +
               " instead");
        }
        state_ = NEXTMOVE;
        break;
      case NEXTMOVE:
        ReadNextMove();
        break;
      case FINISHCHILDREN:
        ReadAfterChildren();
        break;
      case ACCEPTED:
        break;
    }
  }
  doAdjust();
  return true;
}

void TreeReader::ReadLeaf() {
  if (IsName()) {
    tree->MakeCurNodeALeaf();
    tree->GetCurNode()->SetLabel(parser.GetToken());
    Next();
    state_ = GETINTERNODE;
  } else if (token_ == Tokeniser::LPAR) {
    // The parenthesis stays unread, since NEXTMOVE makes the child for it.
    state_ = NEXTMOVE;
  } else {
    Fail("Syntax error [GETNAME]: expecting a \"(\" or leaf name, got \"" + parser.GetToken() +
         "\" instead");
  }
}

void TreeReader::ReadNextMove() {
  if (token_ == Tokeniser::LPAR && !tree->GetCurNode()->IsLeaf()) {
    tree->MakeChild();
    token_ = GetTaxonName();
    state_ = GETNAME;
  } else if (token_ == Tokeniser::COMMA) {
    if (AtRoot()) Fail("Tree description unbalanced, this \")\" has no matching \"(\"");
    TakeSibling();
  } else if (token_ == Tokeniser::RPAR) {
    if (AtRoot()) Fail("Tree description unbalanced (an extra \")\")");
    CloseParenthesis();
  } else if (token_ == Tokeniser::SEMICOLON) {
    if (!AtRoot()) Fail("Tree description ended prematurely (stack not empty)");
    state_ = ACCEPTED;
  } else if (token_ == Tokeniser::COLON) {
    // The state stays the same, and the token behind the number is judged next.
    LabelEdge();
  } else {
    Fail("Syntax error [NEXTMOVE]: expecting one of \":,();\", got " + parser.GetToken() +
         " instead");
  }
}

// A label or a length leaves the state as it is, so both may follow one parenthesis, as in
// )95:0.1.
void TreeReader::ReadAfterChildren() {
  if (IsName()) {
    tree->GetCurNode()->SetLabel(parser.GetToken());
    tree->SetInternalLabels(true);
    Next();
  } else if (token_ == Tokeniser::RPAR) {
    if (AtRoot()) Fail("Tree description unbalanced, this \")\" has no matching \"(\"");
    CloseParenthesis();
  } else if (token_ == Tokeniser::COMMA) {
    if (AtRoot()) Fail("Tree description unbalanced, missing a \"(\"");
    TakeSibling();
  } else if (token_ == Tokeniser::SEMICOLON) {
    // Left unread for NEXTMOVE, which checks that the parentheses are balanced.
    state_ = NEXTMOVE;
  } else if (token_ == Tokeniser::COLON) {
    LabelEdge();
  } else if (AtRoot()) {
    Fail("Tree description unbalanced");
  } else {
    Fail("Syntax error [FINISHCHILDREN]: expecting one of \":,();\" or internal label, got " +
         parser.GetToken() + " instead");
  }
}

void TreeReader::TakeSibling() {
  tree->MakeSibling();
  token_ = GetTaxonName();
  state_ = GETNAME;
}

// What follows may be an inner label such as 95/99, which GetNextToken would split at the slash.
void TreeReader::CloseParenthesis() {
  tree->FinishChildren();
  token_ = parser.GetNextLabelToken();
  state_ = FINISHCHILDREN;
}

// The whole token must be a number, so 0.1x fails. Negative lengths become 0. text refers to the
// parser's own token, so the next one may be read only after the length is stored.
void TreeReader::LabelEdge() {
  Next();
  if (token_ == Tokeniser::MINUS) parser.GetNegativeNumber();
  const std::string& text = parser.GetToken();
  char* end = nullptr;
  const double length = std::strtod(text.c_str(), &end);
  if (text.empty() || end != text.c_str() + text.size()) {
    Fail("The token " + text + " is not a valid number");
  }
  tree->GetCurNode()->SetEdgeLength(static_cast<float>(std::max(length, 0.0)));
  tree->SetEdgeLengths(true);
  Next();
}

}  // namespace ormolu
