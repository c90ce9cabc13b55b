/*
 * Reads calibrations of the form "name = prior(numbers)" token by token and stores each as the age
 * prior of a taxon or a hard constraint. parser.expecting is the state of the reading:
 * DoCalibrateParm branches on the kind of the current token, and the step it calls sets what may
 * come next. StartCalibration clears the old prior and starts a new definition, TakePrior and
 * TakeNumber fill it, and the closing bracket makes Complete copy it to its place. DoCalibrate
 * then sets up the analysis again if a division depends on calibrated ages.
 */
#include "kestrel/data/calibrate_command.hpp"

#include <algorithm>

#include "common/format.hpp"
#include "common/parse_number.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

constexpr KesFlt kSmallestLambda = 1e-6F;
constexpr KesFlt kLargestLambda = 100'000.0;

// The calibration that is being read. It takes effect when it is complete.
struct CalibrationDefinition {
  // Points into taxa.tipCalibration or constraints.nodeCalibration, so it holds only while that
  // table keeps its storage. StartCalibration sets it anew for each name.
  Calibration* calibrationPtr = nullptr;
  std::string nodeName;
  bool isTaxon = NO;
  Calibration calibration;
};
// NOLINTNEXTLINE(cppcoreguidelines-avoid-non-const-global-variables)
CalibrationDefinition definition;

// The ages of clock trees follow the calibrations.
bool IsCalibrated() {
  // Both settings have to be found in the same division.
  return std::ranges::any_of(modelParams, [](const ModelParams& division) {
    return division.brlensPr == "Clock" && division.nodeAgePr == "Calibrated";
  });
}

Status StartCalibration(const std::string& name) {
  int constraint = 0;
  // The index means something only after a hit, so the type is looked up second. A negative or
  // partial constraint counts as not found, and a taxon may share its name.
  const bool isConstraint =
      CheckString(constraints.constraintNames, name, constraint) == NO_ERROR &&
      constraints.definedConstraintsType[constraint] == HARD_CONSTRAINT;
  int taxon = 0;
  const bool isTaxon = CheckString(taxa.taxaNames, name, taxon) == NO_ERROR;
  if (isConstraint && isTaxon) {
    return Refuse("Both a taxon and a constraint named %s encountered -- please rename one\n",
                  name.c_str());
  }
  if (!isConstraint && !isTaxon) {
    return Refuse(
        "No taxon or hard constraint named %s found. Note that only hard constraint can be "
        "calibrated.\n",
        name.c_str());
  }
  Calibration& present =
      isTaxon ? taxa.tipCalibration[taxon] : constraints.nodeCalibration[constraint];
  if (present.prior != CALIB_UNCONSTRAINED) {
    PrintMessage("Resetting previous calibration for %s\n", name.c_str());
  }
  // The old prior goes before the new one is read. A calibration refused further on therefore
  // leaves the node unconstrained instead of with its former age.
  present = defaultCalibration;
  // An analysis that was set up with the old age no longer counts as set up, even if a later token
  // is refused.
  if (IsCalibrated()) analysis.setUpAnalysisSuccess = NO;
  definition = {&present, name, isTaxon, {}};
  parser.expecting = Expecting(TOKEN_EQUALS);
  return NO_ERROR;
}

Status TakePrior(const std::string& tkn) {
  Calibration& calibration = definition.calibration;
  // The full keyword is written to the name, so "fix" becomes "Fixed" and the comparisons below
  // can be exact.
  if (IsArgValid(tkn, calibration.name) != NO_ERROR) {
    return Refuse("Invalid calibration prior argument \n");
  }
  parser.expecting = Expecting(TOKEN_LEFTPAREN);
  if (calibration.name == "Uniform") {
    calibration.prior = CALIB_UNIFORM;
  } else if (calibration.name == "Offsetexponential") {
    calibration.prior = CALIB_OFFSETEXPONENTIAL;
  } else if (calibration.name == "Fixed") {
    calibration.prior = CALIB_FIXED;
  } else {
    // A valid keyword without numbers ends the calibration here. Nothing needs storing, since
    // StartCalibration has already put the default in place.
    parser.expecting = Expecting(TOKEN_SEMICOLON) | Expecting(TOKEN_PARAMETER);
  }
  return NO_ERROR;
}

Status CheckLambda(KesFlt lambda) {
  if (lambda <= kSmallestLambda) {
    return Refuse("Offset exponential lambda parameter must be larger than %lf\n", kSmallestLambda);
  }
  if (lambda >= kLargestLambda) {
    return Refuse("Offset exponential lambda parameter must be smaller than %lf\n", kLargestLambda);
  }
  return NO_ERROR;
}

// Numbers have no sign here. Those that haven't been read are -1.
Status TakeNumber(const std::string& tkn) {
  const std::optional<KesFlt> number = common::ParseNumber<KesFlt>(tkn);
  if (!number) return Refuse("Wrong number '%s'\n", tkn.c_str());
  Calibration& calibration = definition.calibration;
  // Right for the last number of a prior; the branch for a first number of two replaces it with a
  // comma.
  parser.expecting = Expecting(TOKEN_RIGHTPAREN);
  if (calibration.prior == CALIB_FIXED) {
    // For "uniform(1.5, 2)" the minimum is still -1 at the first number, so 1.5 falls through to
    // the last branch. At the second it is 1.5, so 2 is checked against it and becomes the
    // maximum.
    calibration.age = *number;
  } else if (calibration.prior == CALIB_UNIFORM && calibration.min >= 0.0) {
    if (*number <= calibration.min) {
      return Refuse("Maximum age must be larger than minimum age\n");
    }
    calibration.max = *number;
  } else if (calibration.prior == CALIB_OFFSETEXPONENTIAL && calibration.offset >= 0.0) {
    if (CheckLambda(*number) != NO_ERROR) return ERROR;
    calibration.lambda = *number;
  } else {
    (calibration.prior == CALIB_UNIFORM ? calibration.min : calibration.offset) = *number;
    parser.expecting = Expecting(TOKEN_COMMA);
  }
  // The name is for messages and rounds to two decimals: a lambda of 0.001 reads "0.00" there,
  // while the stored value keeps its precision.
  calibration.name += common::Format("%1.2lf", *number);
  return NO_ERROR;
}

void Complete() {
  *definition.calibrationPtr = definition.calibration;
  PrintMessage("Setting age of %s '%s' to %s\n", definition.isTaxon ? "taxon" : "constraint node",
               definition.nodeName.c_str(), definition.calibration.name.c_str());
  parser.expecting = Expecting(TOKEN_SEMICOLON) | Expecting(TOKEN_PARAMETER);
}

}  // namespace

Status DoCalibrateParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before you can calibrate nodes\n");
  }
  switch (parser.expecting) {
    case Expecting(TOKEN_PARAMETER):
      return StartCalibration(tkn);
    case Expecting(TOKEN_EQUALS):
      parser.expecting = Expecting(TOKEN_WORD);
      return NO_ERROR;
    case Expecting(TOKEN_WORD):
      return TakePrior(tkn);
    case Expecting(TOKEN_NUMBER):
      return TakeNumber(tkn);
    default:
      // Brackets and commas join the name as they come, so that it grows to "Uniform(1.50,2.00)".
      definition.calibration.name += tkn;
  }
  // Has to follow the appending above, because Complete copies and prints the name with its
  // closing bracket. The other two tokens that get here, '(' and ',', are followed by a number.
  if (parser.expecting == Expecting(TOKEN_RIGHTPAREN)) {
    Complete();
  } else {
    parser.expecting = Expecting(TOKEN_NUMBER);
  }
  return NO_ERROR;
}

Status DoCalibrate() { return IsCalibrated() ? SetUpAnalysis(settings.globalSeed) : NO_ERROR; }

}  // namespace kestrel
