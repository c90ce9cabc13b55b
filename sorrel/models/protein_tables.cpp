/*
 * Supplies the built-in amino-acid models as full matrices. A model code selects a table, either a
 * shared one or the one defined here, and its packed lower triangle is then spread over both
 * halves of a 20 x 20 matrix. The tables are constants, so nothing is computed or kept between
 * calls.
 */
#include "sorrel/models/protein_tables.hpp"

#include <algorithm>

#include "common/models/protein_models.hpp"
#include "sorrel/base/console.hpp"

namespace sorrel {
namespace {

// Amino acids are in the order A R N D C Q E G H I L K M F P S T W Y V.
// clang-format off
constexpr common::ProteinModel kMtArtModel{{
    0.2,
    0.2, 0.2,
    0.6, 4.3, 500.2,
    253.5, 35.5, 98.2, 10.6,
    0.2, 154, 261.8, 0.2, 0.2,
    0.2, 0.2, 183, 861.8, 0.2, 261.6,
    199.8, 0.2, 120.5, 12.5, 80.5, 2.6, 43.9,
    0.2, 41.3, 179.5, 0.2, 12.4, 313.5, 15.2, 0.2,
    25.7, 1.8, 21.3, 6.6, 63, 10.5, 6.8, 2.7, 0.2,
    3.7, 1.8, 12.6, 1.2, 78.7, 16.3, 1.7, 1.4, 5.5, 514.5,
    0.2, 208.6, 467.3, 1.7, 0.2, 349.3, 106.3, 0.2, 0.2, 3.5, 3.8,
    120.6, 5.2, 78.8, 0.2, 312.3, 67.3, 0.2, 55.7, 0.2, 514.8, 885.5, 105.6,
    13.1, 4.7, 19.7, 0.2, 184.1, 0.2, 0.2, 0.8, 13.8, 117.9, 262.6, 10.7, 321.6,
    49.3, 0.2, 16.5, 0.2, 0.2, 39.3, 7.9, 0.2, 0.8, 0.2, 12.2, 16.8, 5.3, 14.6,
    673, 2.7, 398.4, 44.4, 664.2, 52.4, 31.5, 226, 10.6, 7.2, 8.2, 144.2, 111.7, 36.1, 86.5,
    243.9, 0.2, 165.9, 0.2, 182.8, 43.7, 43.4, 0.2, 18.6, 203.7, 47.8, 69.5, 288.6, 13.5, 46.8,
      660.4,
    0.2, 0.2, 7.7, 0.2, 21.6, 6.7, 11, 1.9, 0.2, 0.2, 21.1, 16, 70.7, 53.7, 0.2, 2.4, 0.2,
    1.2, 3.9, 251.2, 0.2, 72, 86.7, 7.7, 8.6, 191.4, 12.3, 19.8, 117.1, 70.9, 791.6, 18.4, 30.5,
      46, 37.7,
    339.9, 0.2, 22.6, 0.2, 350.4, 0.2, 13.6, 2.6, 0.2, 1854.5, 84.7, 26.1, 281.3, 51.9, 31.7, 60.6,
      544.1, 0.2, 1.6,
}, {
    0.054116, 0.018227, 0.039903, 0.02016, 0.009709, 0.018781, 0.024289, 0.068183, 0.024518,
      0.092639, 0.148658, 0.021718, 0.061453, 0.088668, 0.041826, 0.09103, 0.049194, 0.029786,
      0.039443, 0.057701,
}};
// clang-format on

const common::ProteinModel& FindModel(Model_Code code) {
  // Returns a reference to a constant that lives as long as the program, so callers may hold on to
  // it. A new amino-acid model needs a case here.
  switch (code) {
    case kWAG:
      return common::kWagModel;
    case kDayhoff:
      return common::kDayhoffModel;
    case kJTT:
      return common::kJttModel;
    case kBlosum62:
      return common::kBlosum62Model;
    case kMtREV:
      return common::kMtRevModel;
    case kRtREV:
      return common::kRtRevModel;
    case kCpREV:
      return common::kCpRevModel;
    case kDCMut:
      return common::kDcmutModel;
    case kVT:
      return common::kVtModel;
    case kMtMam:
      return common::kMtMamModel;
    case kMtArt:
      return kMtArtModel;
    case kHIVw:
      return common::kHivwModel;
    case kHIVb:
      return common::kHivbModel;
    case kLG:
      return common::kLgModel;
    default:
      // Reached by codes without a table, such as those of the nucleotide models.
      InternalError();
  }
}

}  // namespace

// `exchangeabilities` needs room for 400 values and `pi` for 20; neither size is checked.
void Init_Qmat(Model_Code code, std::span<double> exchangeabilities, std::span<double> pi) {
  const common::ProteinModel& model = FindModel(code);
  // Runs through the triangle row by row, so the entry for i and j is number i * (i - 1) / 2 + j.
  // For i = 3 and j = 1 that is 4, which is 4.3 in kMtArtModel and goes to places 61 and 23.
  int next = 0;
  for (int i = 1; i < 20; ++i) {
    for (int j = 0; j < i; ++j) {
      exchangeabilities[i * 20 + j] = exchangeabilities[j * 20 + i] =
          model.exchangeabilities[next++];
    }
  }
  // Copied without scaling, so rounding in a table remains: the frequencies of kMtArtModel add up
  // to 1.000002.
  std::copy(model.frequencies.begin(), model.frequencies.end(), pi.begin());
}

}  // namespace sorrel
