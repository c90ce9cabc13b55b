#pragma once

#include <array>
#include <string_view>

namespace kestrel {

// Those before AAMODEL_EQ have a fixed rate matrix, and Aamodelpr Mixed samples them.
enum AaModel {
  AAMODEL_POISSON = 0,
  AAMODEL_JONES = 1,
  AAMODEL_DAYHOFF = 2,
  AAMODEL_MTREV = 3,
  AAMODEL_MTMAM = 4,
  AAMODEL_WAG = 5,
  AAMODEL_RTREV = 6,
  AAMODEL_CPREV = 7,
  AAMODEL_VT = 8,
  AAMODEL_BLOSUM = 9,
  AAMODEL_EQ = 10,
  AAMODEL_GTR = 11,
};
inline constexpr int kAaMatrices = AAMODEL_EQ;

// In the order of AaModel.
inline constexpr std::array<std::string_view, AAMODEL_GTR + 1> kAaModelNames = {
    "Poisson", "Jones", "Dayhoff", "Mtrev",  "Mtmam",   "Wag",
    "Rtrev",   "Cprev", "Vt",      "Blosum", "Equalin", "Gtr"};

}  // namespace kestrel
