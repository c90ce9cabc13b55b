#pragma once

#include <array>

namespace common {

// A model of amino-acid replacement. Amino acids are in the order A R N D C Q E G H I L K M F P S T
// W Y V.
struct ProteinModel {
  std::array<double, 190> exchangeabilities;  // below the diagonal, row by row; of any scale
  std::array<double, 20> frequencies;         // their sum is 1 up to rounding
};

// As published.
extern const ProteinModel kBlosum62Model;
extern const ProteinModel kCpRevModel;
extern const ProteinModel kDayhoffModel;
extern const ProteinModel kDcmutModel;
extern const ProteinModel kHivbModel;
extern const ProteinModel kHivwModel;
extern const ProteinModel kJttModel;
extern const ProteinModel kLgModel;
extern const ProteinModel kMtMamModel;
extern const ProteinModel kMtRevModel;
extern const ProteinModel kRtRevModel;
extern const ProteinModel kVtModel;
extern const ProteinModel kWagModel;

}  // namespace common
