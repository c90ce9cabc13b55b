#pragma once

#include <string>

#include "kestrel/base/types.hpp"
#include "kestrel/records/poly_tree.hpp"

namespace kestrel {

// Reads comments of a tree description, such as "[&R]" or "[&B Igrbranchlens{all} 0.1]", token by
// token.
class TreeComment {
 public:
  enum class Place {
    kBeforeEquals,  // names the values that the nodes will have
    kBeforeTree,    // gives rooting and clock rate
    kAtNode,        // gives a value
    kElsewhere,
  };

  // Begins after the '['. Only samples may leave out where the rate changes are that they count.
  void Open(PolyTree& tree, Place place, int nodeIndex, bool isSample);
  Status Take(int tokenType, const std::string& token);  // ERROR after a message

  int Expected() const { return expected_; }  // mask of the token types that may follow
  bool IsOpen() const { return isOpen_; }
  // The last token has shown that the comment isn't for this program. It is no longer open, and its
  // rest has to be passed over.
  bool IsForeign() const { return isForeign_; }

 private:
  void TakeKeyword(const std::string& token);
  void TakeNamePart(int tokenType, const std::string& token);
  Status TakeNumber(const std::string& token);
  Status TakeNumEvents(const std::string& token);
  void TakeEventValue(KesFlt value);
  Status Declare();

  PolyTree* tree_ = nullptr;
  Place place_ = Place::kElsewhere;
  int nodeIndex_ = 0;
  bool isSample_ = NO;
  int expected_ = 0;
  bool isOpen_ = NO;
  bool isForeign_ = NO;
  std::string keyword_;
  std::string setName_;
  bool inBraces_ = NO;              // of the name
  BranchEvents* events_ = nullptr;  // of the node, once their number has been read
  int numEvents_ = 0;
  bool isRateDue_ = NO;  // the last event has its position only
};

}  // namespace kestrel
