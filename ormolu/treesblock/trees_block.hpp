#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include <ncl/nxsblock.h>
#include <ncl/nxsreader.h>
#include <ncl/nxstaxablock.h>
#include <ncl/nxstoken.h>

namespace ormolu {

// The TREES block of a NEXUS file. A further one in the same file replaces its trees.
class TreesBlock : public NexusBlock {
 public:
  explicit TreesBlock(const TaxaBlock& tb);

  // Throws XNexus where the block is damaged.
  void Read(NexusToken& token) override;
  void Reset() override;

  // Trees count from 0.
  int GetNumTrees() const { return static_cast<int>(trees_.size()); }
  int GetNumDefaultTree() const { return defaultTree; }
  const std::string& GetTreeName(int i) const { return At(i).name; }
  // As it stands in the file, comments included, without the semicolon.
  const std::string& GetTreeDescription(int i) const { return At(i).description; }
  float GetTreeWeight(int i) const { return At(i).weight; }
  bool IsRootedTree(int i) const { return At(i).rooted; }
  bool IsDefaultTree(int i) const { return i == defaultTree; }

  bool HasTranslationTable() const { return !translateList.empty(); }
  // Empty when the table hasn't got the label.
  std::string GetTranslatedLabel(const std::string& label) const;

 private:
  struct NamedTree {
    std::string name;
    std::string description;
    bool rooted = false;
    float weight = 1;
  };

  const NamedTree& At(int i) const { return trees_.at(static_cast<std::size_t>(i)); }
  void ReadTranslation(NexusToken& token);
  void ReadPair(NexusToken& token);
  void ReadTree(NexusToken& token);
  void ReadCommandComment(const std::string& comment, NamedTree& tree, const NexusToken& token);
  void SkipOtherCommand(NexusToken& token);
  void ReadSemicolon(NexusToken& token, const std::string& place);
  // What should stand in place of the token.
  [[noreturn]] void Expected(const std::string& what, const NexusToken& token,
                             const std::string& ending = " instead");
  [[noreturn]] void Fail(const std::string& message, const NexusToken& token);

  const TaxaBlock& taxa;
  std::vector<NamedTree> trees_;
  int defaultTree = 0;
  std::unordered_map<std::string, std::string> translateList;
};

}  // namespace ormolu
