#pragma once

#include <array>
#include <string>

#include "sorrel/records/settings.hpp"

namespace sorrel {

struct NamedModel {
  Model_Code code;
  const char* argument;  // of -m; empty for kCustom, whose digits stand there
  const char* menuName;
};
// The menu goes through those of an alphabet in this order.
inline constexpr auto kNamedModels = std::to_array<NamedModel>({
    {kJC69, "JC69", "JC69"},    {kK80, "K80", "K80"},
    {kF81, "F81", "F81"},       {kHKY85, "HKY85", "HKY85"},
    {kF84, "F84", "F84"},       {kTN93, "TN93", "TN93"},
    {kGTR, "GTR", "GTR"},       {kCustom, "", "custom"},
    {kWAG, "WAG", "WAG"},       {kDayhoff, "Dayhoff", "Dayhoff"},
    {kJTT, "JTT", "JTT"},       {kBlosum62, "Blosum62", "Blossum62"},
    {kMtREV, "MtREV", "MtREV"}, {kRtREV, "RtREV", "RtREV"},
    {kCpREV, "CpREV", "CpREV"}, {kDCMut, "DCMut", "DCMut"},
    {kVT, "VT", "VT"},          {kMtMam, "MtMam", "MtMam"},
    {kMtArt, "MtArt", "MtART"}, {kHIVw, "HIVw", "HIVw"},
    {kHIVb, "HIVb", "HIVb"},    {kRateFile, "custom", "Read from file"},
    {kLG, "LG", "LG"},
});

// The ratio of transitions to transversions is a parameter of the model.
bool HasKappa(const Subst_Model& model);

bool EstimatesParameters(const Optim_Settings& optim);

// Takes the model, the alphabet that goes with it, and what is usually estimated under it.
void ChooseModel(Subst_Model& model, Model_Code code, const std::string& name);

// Takes the alphabet, and its usual model unless the present one fits.
void ChooseAlphabet(Subst_Model& model, Alphabet_Code alphabet);

// Estimates no parameter that the model doesn't have.
void DropForeignParameters(Subst_Model& model);

}  // namespace sorrel
