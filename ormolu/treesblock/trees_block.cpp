/*
 * Reads the TREES block of a NEXUS file into a list of trees and a table of label translations.
 * Read takes one command after another, and the methods for the commands stop at the semicolon, so
 * that the loop goes on with the next command. A tree is put together from its name, its command
 * comments, the part in parentheses and the text behind that, and is stored only once its
 * semicolon has been seen. Failed checks end in Fail, which throws with the position of the token.
 */
#include "ormolu/treesblock/trees_block.hpp"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <cstring>

namespace ormolu {
namespace {

// AtEOF can already hold while the last word is still to be handled, so the token must be empty as
// well.
bool AtEnd(NexusToken& token) { return token.GetTokenReference().empty() && token.AtEOF(); }

// A comment such as [&R], or everything between two parentheses.
void ReadCommentOrDescription(NexusToken& token) {
  // Labile flags last for a single GetNextToken, so they are set again before each call.
  token.SetLabileFlagBit(NexusToken::saveCommandComments);
  token.SetLabileFlagBit(NexusToken::parentheticalToken);
  token.GetNextToken();
}

// A label as a token of its own, whether it stood in quotes or not.
std::string AsLabel(std::string label) {
  // Homo sapiens becomes Homo_sapiens, while x-1 is put in quotes. For an empty label, label[0] is
  // the null character, so that is quoted too.
  const bool standsBare = std::isalnum(static_cast<unsigned char>(label[0])) != 0 &&
                          std::ranges::all_of(label, [](unsigned char c) {
                            return std::isalnum(c) != 0 || c == ' ' || c == '.';
                          });
  if (!standsBare) return NexusToken::GetQuoted(label);
  std::ranges::replace(label, ' ', '_');
  return label;
}

// The label and the length of the root, which stand behind its parenthesis.
std::string ReadToSemicolon(NexusToken& token) {
  std::string text;
  bool isLength = false;
  while (true) {
    // Asked before the token is read, because its text no longer shows the quotes. A quoted ';' or
    // ',' is a label, not punctuation.
    const bool isQuoted = token.PeekAtNextChar() == '\'';
    token.SetLabileFlagBit(NexusToken::hyphenNotPunctuation);
    token.GetNextToken();
    const std::string& word = token.GetTokenReference();
    if ((word == ";" && !isQuoted) || AtEnd(token)) return text;
    const bool isPunctuation =
        !isQuoted && word.size() == 1 && std::strchr("(),:", word[0]) != nullptr;
    text += isPunctuation || isLength ? word : AsLabel(word);
    // Stays set until the next punctuation of the tree, so a length that arrives in several
    // tokens, such as 1e+5, is copied piece by piece and not taken for labels.
    isLength = isPunctuation ? word == ":" : isLength;
  }
}

// "0.25" or "1/4".
float WeightIn(const std::string& text) {
  const std::size_t slash = text.find('/');
  // For "1/4" this takes "1", and the last line divides by 4 to give 0.25. Without a slash the
  // substring is the whole text.
  const float weight = std::strtof(text.substr(0, slash).c_str(), nullptr);
  if (slash == std::string::npos) return weight;
  return weight / std::strtof(text.substr(slash + 1).c_str(), nullptr);
}

}  // namespace

// Only a reference to the taxa is kept, so they must outlive the block.
TreesBlock::TreesBlock(const TaxaBlock& tb) : taxa(tb) { id = "TREES"; }

void TreesBlock::Reset() {
  NexusBlock::Reset();
  isEmpty = true;
  trees_.clear();
  translateList.clear();
}

std::string TreesBlock::GetTranslatedLabel(const std::string& label) const {
  const auto entry = translateList.find(label);
  return entry == translateList.end() ? "" : entry->second;
}

void TreesBlock::Read(NexusToken& token) {
  token.SetEOFAllowed(true);  // the end of the file has messages of its own here
  isEmpty = false;
  ReadSemicolon(token, "after TREES block name");
  while (true) {
    token.GetNextToken();
    if (token.Equals("TRANSLATE")) {
      ReadTranslation(token);
    } else if (token.Equals("TREE")) {
      ReadTree(token);
    } else if (token.Equals("END")) {
      return ReadSemicolon(token, "to terminate the END command");
    } else if (token.Equals("ENDBLOCK")) {
      return ReadSemicolon(token, "to terminate the ENDBLOCK command");
    } else if (!token.Equals(";")) {
      // An empty token at the end of the file matches no command and lands here too, where
      // SkipOtherCommand throws, so the loop can't run on forever.
      SkipOtherCommand(token);
    }
  }
}

void TreesBlock::ReadTranslation(NexusToken& token) {
  const unsigned taxonCount = taxa.GetNumTaxonLabels();
  // Starts at 1 to leave out the last pair, which needs a semicolon behind it: 3 taxa give two
  // pairs with commas and one more below. With 0 taxa the loop is skipped, and the one at the end
  // reads pairs up to the semicolon.
  for (unsigned pair = 1; pair < taxonCount; ++pair) {
    ReadPair(token);
    if (!token.Equals(",")) {
      Expected("',' to terminate each number/name pair in TRANSLATE command", token,
               " instead\nPerhaps there are fewer taxa in the tree file than in the stored data.");
    }
  }
  ReadPair(token);
  if (taxonCount > 0 && !token.Equals(";")) {
    Expected("';' to terminate the TRANSLATE command", token);
  }
  while (!token.Equals(";")) {
    if (!token.Equals(",")) Expected("',' or ';' in TRANSLATE command", token, " instead.");
    ReadPair(token);
  }
}

// Ends at the token behind the pair.
void TreesBlock::ReadPair(NexusToken& token) {
  token.GetNextToken();
  // Copied, because the next GetNextToken overwrites the token. A key that comes again replaces
  // its earlier entry.
  const std::string key = token.GetTokenReference();
  token.GetNextToken();
  translateList[key] = token.GetTokenReference();
  token.GetNextToken();
}

void TreesBlock::ReadTree(NexusToken& token) {
  NamedTree tree;
  token.GetNextToken();
  tree.name = token.GetTokenReference();
  token.GetNextToken();
  if (tree.name == "*" && !token.Equals("=")) {  // a mark in front of the name
    // The index this tree will get, since it is added to the list only at the end.
    defaultTree = GetNumTrees();
    tree.name = token.GetTokenReference();
    token.GetNextToken();
  }
  if (!token.Equals("=")) Expected("'=' after tree name in TREE command", token);

  for (ReadCommentOrDescription(token); token.GetTokenReference().starts_with('&');
       ReadCommentOrDescription(token)) {
    ReadCommandComment(token.GetTokenReference(), tree, token);
  }
  // A description has at least its two parentheses, so a shorter token, such as ';' or the empty
  // one at the end of the file, can't be one.
  if (token.GetTokenLength() < 2) {
    Expected("command comment or tree description in TREE command", token);
  }
  tree.description = token.GetTokenReference();
  tree.description += ReadToSemicolon(token);
  if (!token.Equals(";")) Expected("';' to terminate the TREE command", token);
  trees_.push_back(std::move(tree));
}

void TreesBlock::ReadCommandComment(const std::string& comment, NamedTree& tree,
                                    const NexusToken& token) {
  if (comment.find('=') != std::string::npos) return;  // a value that another program keeps there
  // The comment begins with '&', and the letter behind it decides. A lone '&' gives a blank and so
  // ends in Fail.
  const char command = comment.size() > 1 ? comment[1] : ' ';
  if (command == 'R' || command == 'r') {
    tree.rooted = true;
  } else if (command == 'U' || command == 'u') {
    tree.rooted = false;
  } else if (command == 'W' || command == 'w') {
    // Behind "&W" stands " 1/2", for instance; strtof skips the blank.
    tree.weight = WeightIn(comment.substr(2));
  } else {
    Fail("[" + comment + "] is not a valid command comment in a TREE command", token);
  }
}

void TreesBlock::SkipOtherCommand(NexusToken& token) {
  while (!token.Equals(";")) {
    if (AtEnd(token)) Fail("Unexpected end of file encountered", token);
    token.GetNextToken();
  }
}

void TreesBlock::ReadSemicolon(NexusToken& token, const std::string& place) {
  token.GetNextToken();
  if (!token.Equals(";")) Expected("';' " + place, token);
}

void TreesBlock::Expected(const std::string& what, const NexusToken& token,
                          const std::string& ending) {
  Fail("Expecting " + what + ", but found " + token.GetTokenReference() + ending, token);
}

void TreesBlock::Fail(const std::string& message, const NexusToken& token) {
  errormsg.assign(message);
  throw XNexus(errormsg, token.GetFilePosition(), token.GetFileLine(), token.GetFileColumn());
}

}  // namespace ormolu
