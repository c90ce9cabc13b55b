#pragma once

#include <span>
#include <string>
#include <vector>

#include "kestrel/base/types.hpp"
#include "kestrel/model_commands/chain_settings.hpp"
#include "kestrel/records/params.hpp"

namespace kestrel {

// The numbers with which startvals sets a parameter. They come in blocks, of which the later ones
// may be left out: its values, then groups of rates, frequencies of classes, or frequencies of
// standard characters.
class StartNumbers {
 public:
  explicit StartNumbers(const Param& param);

  bool TakesAny() const { return !blocks_.empty(); }
  Status Take(const std::string& tkn, bool isNegative);  // ERROR after a message
  // Sets copy 0 of the chains, and what follows from the values. ERROR after a message.
  Status Store(std::span<const int> chains);

 private:
  enum Row { kValues, kIntValues, kStdStateFreqs };
  struct Block {
    Row row = kValues;
    int from = 0;  // place in the parameter's part of the row; its sub-values follow its values
    int count = 0;
    Bounds bounds = {};
  };
  struct Shares {  // numbers that add up to 1
    int from = 0;
    int count = 0;
  };

  void TakeStateFreqs();
  void TakeOmegas();
  int CountUpTo(std::size_t block) const;  // numbers in the blocks before this one
  Bounds NextBounds(const Block& block) const;
  Status CheckCount() const;
  Status Rescale();
  void MatchGroups();
  Status SetClockRate(int chain) const;
  void Write(int chain) const;

  const Param* param_;
  std::vector<Block> blocks_;
  std::vector<Shares> shares_;
  std::vector<KesFlt> numbers_;
};

}  // namespace kestrel
