/*
 * Reads the options of the commands for chain settings, one token per call, and stores them mainly
 * in chainParams. DoMcmcParm clears optionValue at the name of an option; Temp and Reweight then
 * read their lists themselves, while the others take a single value, whose kind ValueTypes finds
 * and which SetValue stores by way of four tables. Between the calls, parser.expecting holds what
 * may come next and optionValue what has been read. DoMcmcp ends the command and passes changed
 * run numbers and file names on.
 */
#include "kestrel/mcmc/run_options.hpp"

#include <algorithm>
#include <array>
#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/language/value_options.hpp"
#include "kestrel/model/chain_counts.hpp"
#include "kestrel/model_commands/option_walk.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/samples/output_files.hpp"

namespace kestrel {
namespace {

using P = ChainParams;

// The limit is the largest 32-bit int, as the counts are stored in int fields.
constexpr const char* kCountWanted = "a whole number up to 2147483647";

// Options with a whole number.
struct CountOption {
  std::string_view name;
  // Names the member of chainParams that the row sets, so that SetCount serves the whole table
  // without a branch per option.
  int P::*field;
  const char* shown;  // "Setting <shown> to <number>"
  int least = 0;
  const char* refusal = "";  // below it
  // Makes ValueTypes ask for a whole word instead of a number, for values that may carry a sign.
  bool isSigned = NO;
};
// Burnin and Nperts keep the default limit, so 0 is allowed. Burninss has the smallest int as its
// limit, so no number is too low for it and its empty refusal is never shown.
constexpr auto kCounts = std::to_array<CountOption>({
    {"Ngen", &P::numGen, "number of generations", 1, "Too few generations"},
    {"Samplefreq", &P::sampleFreq, "sample frequency", 1, "Sampling chain too infrequently"},
    {"Printfreq", &P::printFreq, "print frequency", 1, "Printing to screen too infrequently"},
    {"Printmax", &P::printMax, "maximum number of chains to print to screen", 1,
     "You need to print at least one chain"},
    {"Swapfreq", &P::swapFreq, "swap frequency", 1, "Swapping states too infrequently"},
    {"Nswaps", &P::numSwaps, "number of swaps per swapping cycle", 1,
     "There must be at least one swap per swapping cycle"},
    {"Diagnfreq", &P::diagnFreq, "diagnosing frequency", 1,
     "Diagnosing MCMC behavior too infrequently"},
    {"Checkfreq", &P::checkFreq, "check-pointing frequency", 100,
     "Check-pointing frequency must be at least 100"},
    {"Burnin", &P::burnin, "chain burn-in"},
    {"Nperts", &P::numStartPerts, "number of perturbations to start tree"},
    {"Tunefreq", &P::tuneFreq, "autotuning frequency", 10,
     "Autotuning frequency must be at least 10"},
    {"Burninss", &P::burninSS, "burnin for stepping-stone sampling",
     std::numeric_limits<int>::min(), "", YES},
    {"Nsteps", &P::numStepsSS, "number of steps in stepping-stone sampling", 1,
     "There must be at least one step"},
});

// Stores the number after both tests, so a refused value leaves the old setting: Checkfreq=50 is
// below 100 and changes nothing.
Status SetCount(const CountOption& option, const std::string& text) {
  const std::optional<int> number = WholeNumber(text, kCountWanted);
  if (!number) return ERROR;
  if (*number < option.least) return Refuse("%s\n", option.refusal);
  chainParams.*option.field = *number;
  PrintMessage("Setting %s to %d\n", option.shown, *number);
  return NO_ERROR;
}

// Options with a proportion.
struct ProportionOption {
  std::string_view name;
  KesFlt P::*field;
  const char* shown;  // null when nothing confirms the setting
  // Both limits are themselves allowed: Burninfrac=0.5 passes and 0.51 is too high.
  KesFlt least;
  KesFlt most;
  const char* tooLow;
  const char* tooHigh;
};
// Stopval has no text for a confirmation. The two decimals that SetProportion prints would show
// 0.001 as 0.00.
constexpr auto kProportions = std::to_array<ProportionOption>({
    {"Minpartfreq", &P::minPartFreq, "minimum partition frequency", 0.01, 0.8,
     "Minimum partition frequency too low (< 0.01)",
     "Minimum partition frequency too high (> 0.8)"},
    {"Burninfrac", &P::burninFrac, "burnin fraction", 0.01, 0.5, "Burnin fraction too low (< 0.01)",
     "Burnin fraction too high (> 0.50)"},
    {"Stopval", &P::stopVal, nullptr, 0.000001, 0.2, "Stop value too low (< 0.000001)",
     "Stop value too high (> 0.20)"},
});

Status SetProportion(const ProportionOption& option, const std::string& text) {
  const std::optional<KesFlt> number = RealNumber(text);
  if (!number) return ERROR;
  if (*number < option.least) return Refuse("%s\n", option.tooLow);
  if (*number > option.most) return Refuse("%s\n", option.tooHigh);
  chainParams.*option.field = *number;
  if (option.shown != nullptr) PrintMessage("Setting %s to %.2f\n", option.shown, *number);
  return NO_ERROR;
}

// Options with Yes or No.
struct FlagOption {
  std::string_view name;
  bool P::*field;
  FlagMessages messages;
};
// In each row the message for Yes stands before the one for No.
constexpr auto kFlags = std::to_array<FlagOption>({
    {"Printall", &P::printAll, "Printall", "Printing all chains to screen",
     "Printing only cold chains to screen"},
    {"Allchains", &P::allChains, "Allchains", "Calculating MCMC diagnostics for all chains",
     "Calculating MCMC diagnostics only for cold chain(s)"},
    {"Allcomps", &P::allComps, "Allcomps",
     "Calculating MCMC diagnostics for all pairwise run comparisons",
     "Only calculating overall MCMC diagnostics"},
    {"Mcmcdiagn", &P::mcmcDiagn, "mcmc diagnostics",
     "Setting calculation of MCMC diagnostics ('Mcmcdiagn') to yes",
     "Setting calculation of MCMC diagnostics ('Mcmcdiagn') to no"},
    {"Savetrees", &P::saveTrees, "Savetrees",
     "Saving trees for MCMC diagnostics in memory (if needed)",
     "Not saving trees for MCMC diagnostics in memory"},
    {"Checkpoint", &P::checkPoint, "'Checkpoint' (check-pointing)",
     "Setting check-pointing ('Checkpoint') to yes", "Setting check-pointing ('Checkpoint') to no"},
    {"Relburnin", &P::relBurnin, "Relburnin",
     "Using relative burnin (a fraction of samples discarded).",
     "Using absolute burnin (a fixed number of samples discarded)."},
    {"Stoprule", &P::stopRule, "Stoprule", "Using stopping rule.", "Not using stopping rule."},
    {"Redirect", &P::redirect, "redirecting output", "Setting program to redirect output",
     "Setting program not to redirect output"},
    {"Data", &P::runWithData, "Data", "Running with data (standard analysis)",
     "Running without data (WARNING: use this only for checking priors!)"},
    {"Ordertaxa", &P::orderTaxa, "ordertaxa", "Setting ordertaxa to yes",
     "Setting ordertaxa to no"},
    {"Append", &P::append, "append", "Setting append to yes", "Setting append to no"},
    {"Autotune", &P::autotune, "Autotune", "Setting Autotune to yes", "Setting Autotune to no"},
    {"Swapadjacent", &P::swapAdjacentOnly, "Swapadjacent",
     "Setting program to attempt swaps only between chains of adjacent temperatures",
     "Setting program to attempt all possible swaps between chains"},
    {"FromPrior", &P::startFromPriorSS, "FromPrior paramiter", "Setting FromPrior=Yes",
     "Setting FromPrior=No"},
});

// The number of runs or of chains, which the current analysis follows.
struct ChainCount {
  int P::*field;
  const char* shown;
  int most;
  // Gets the present number and the wanted one, and may fail.
  Status (*change)(int from, int to);
};
constexpr ChainCount kNruns = {&P::numRuns, "run", kMostRuns, ChangeNumRuns};
constexpr ChainCount kNchains = {&P::numChains, "chain", kMostChains, ChangeNumChains};

// Both limits are tested before option.change touches the current analysis, and the new number is
// confirmed only when that has succeeded.
Status SetChainCount(const ChainCount& option, const std::string& text) {
  const std::optional<int> number = WholeNumber(text, kCountWanted);
  if (!number) return ERROR;
  if (*number < 1) return Refuse("Too few %ss (minimum of 1 %s)\n", option.shown, option.shown);
  if (*number > option.most) {
    return Refuse("Too many %ss (maximum of %d %ss)\n", option.shown, option.most, option.shown);
  }
  if (option.change(chainParams.*option.field, *number) != NO_ERROR) return ERROR;
  PrintMessage("Setting number of %ss to %d\n", option.shown, *number);
  return NO_ERROR;
}

Status SetNumRuns(const std::string& text) {
  if (SetChainCount(kNruns, text) != NO_ERROR) return ERROR;
  // Makes DoMcmcp set the file names again at the end of the command, as a new Filename does.
  chainParams.fileNameChanged = YES;
  return NO_ERROR;
}

Status SetFileName(const std::string& text) {
  // Tested first, so a name that is too long replaces neither the old one nor sets the flag.
  if (CheckNameLength(text, "chain file name") != NO_ERROR) return ERROR;
  chainParams.chainFileName = text;
  chainParams.fileNameChanged = YES;
  return NO_ERROR;
}

Status SetRunIdSeed(const std::string& text) {
  const std::optional<int> number = WholeNumber(text, kCountWanted);
  if (!number) return ERROR;
  // Goes into settings and not into chainParams like the other values here.
  settings.runIDSeed = ToSeed(*number);
  PrintMessage("Setting run ID [stamp] seed to %d [for GRID use]\n", *number);
  return NO_ERROR;
}

Status SetAlpha(const std::string& text) {
  const std::optional<KesFlt> number = RealNumber(text);
  if (!number) return ERROR;
  // Written as a negation so that a NaN, for which every comparison is false, is refused along
  // with 0 and negative numbers.
  if (!(*number > 0.0)) return Refuse("Alpha must be greater than 0\n");
  chainParams.alphaSS = *number;
  PrintMessage("Setting alpha in stepping-stone sampling to %f\n", *number);
  return NO_ERROR;
}

Status SetDiagnStat(const std::string& text) {
  std::string value;
  if (IsArgValid(text, value) != NO_ERROR) return ERROR;
  // IsArgValid has already turned away unknown words and put the accepted one into value, so
  // whatever isn't Maxstddev means the average.
  chainParams.diagnStat = value == "Maxstddev" ? MAXSTDDEV : AVGSTDDEV;
  return NO_ERROR;
}

Status SetStartChoice(std::string P::*field, const char* option, const std::string& text) {
  std::string value;
  if (IsArgValid(text, value) != NO_ERROR) return Refuse("Invalid '%s' argument\n", option);
  // The parser still knows this word, so it gets past IsArgValid and is turned away here, before
  // anything is stored.
  if (value == "User") {
    return Refuse(
        "The 'user' setting of 'Starttree' is deprecated. Set starting trees using 'Startvals' "
        "instead.\n");
  }
  chainParams.*field = value;
  PrintMessage("Setting '%s' to \"%s\"\n", option, value.c_str());
  return NO_ERROR;
}

Status SetSaveBrlens(const std::string& text) {
  const std::optional<std::string> value = Keyword(text, "savebrlens");
  if (!value) return ERROR;
  // Nothing is stored for either answer. "No" brings a warning but still succeeds, so older
  // command files run on.
  if (*value == "No") {
    PrintMessage(
        "WARNING: Ignoring savebrlens setting; since version 3.2, branch lengths are always "
        "saved\n");
  }
  return NO_ERROR;
}

// Options with a single value of another kind.
constexpr auto kOthers = std::to_array<ValueOption>({
    {"Nruns", kNumberValue, SetNumRuns},
    {"Nchains", kNumberValue,
     [](const std::string& text) { return SetChainCount(kNchains, text); }},
    {"Filename", kWholeWord, SetFileName},
    {"Runidseed", kWholeWord, SetRunIdSeed},
    {"Alpha", kNumberValue, SetAlpha},
    {"Diagnstat", kWordValue, SetDiagnStat},
    {"Starttree", kWordValue,
     [](const std::string& text) { return SetStartChoice(&P::startTree, "Starttree", text); }},
    {"Startparams", kWordValue,
     [](const std::string& text) { return SetStartChoice(&P::startParams, "Startparams", text); }},
    {"Savebrlens", kWordValue, SetSaveBrlens},
});

// One number, or a list such as "(1.0,0.5)".
Status TakeTemp(const std::string& tkn) {
  // Collects the list over several calls, as each call sees one token. DoMcmcParm empties it at
  // the name of the option.
  std::vector<KesFlt>& numbers = optionValue.numbers;
  if (tkn == "=") {
    parser.expecting = kNumberValue | Expecting(TOKEN_LEFTPAREN);
  } else if (tkn == "(" || tkn == ",") {
    // Marks that a list is open. The branch for numbers needs this to tell "(0.5" from a plain
    // "0.5", since the token is the same.
    optionValue.keyword = "List";
    parser.expecting = kNumberValue;
  } else if (tkn == ")") {
    // The list takes effect at its closing parenthesis. For "(1.0,0.5)" userTemps becomes {1.0,
    // 0.5}; a list that breaks off earlier leaves the former temperatures.
    chainParams.userDefinedTemps = YES;
    chainParams.userTemps = numbers;
    parser.expecting = kAfterOption;
    PrintMessage("Setting user-defined temperatures\n");
  } else {
    const std::optional<KesFlt> number = RealNumber(tkn);
    if (!number) return ERROR;
    numbers.push_back(*number);
    // Right for a list; a single number replaces it below by what follows a finished option.
    parser.expecting = Expecting(TOKEN_COMMA) | Expecting(TOKEN_RIGHTPAREN);
    if (numbers.size() > kMostChains) {
      return Refuse("Too many user-defined temperatures (%d maximum)\n", kMostChains);
    }
    // Within a list the number just waits for the closing parenthesis. Otherwise it is the heating
    // parameter and switches off a list given before.
    if (!optionValue.keyword.empty()) return NO_ERROR;
    chainParams.userDefinedTemps = NO;
    chainParams.chainTemp = *number;
    parser.expecting = kAfterOption;
    PrintMessage("Setting heating parameter to %f\n", *number);
  }
  return NO_ERROR;
}

// What is wrong with the percentages and the increment read so far.
const char* ReweightRefusal(std::span<const KesFlt> numbers) {
  // Needs at least one number. Testing the last is enough, because the ones before it passed when
  // they were read, and how many there are tells which one it is.
  const KesFlt last = numbers.back();
  if (numbers.size() == 3) {
    return last > 0.0 && last <= 1.0 ? nullptr
                                     : "The reweighting increment must be between 0 and 1";
  }
  if (last < 0.0 || last > 100.0) return "The reweighting parameter must be between 0 and 100";
  // For "(60,50)" the second number is in range by itself, but the sum of 110 is refused.
  if (numbers.size() == 2 && numbers[0] + numbers[1] > 100.0)
    return "The sum of the reweighting parameters cannot exceed 100 %";
  return nullptr;
}

Status StoreReweight() {
  std::array<KesFlt, 3>& scheme = chainParams.weightScheme;
  // A decrease of 100 passes the range test, which allows both ends, and is caught here once the
  // list is complete.
  if (optionValue.numbers[0] >= 100.0) return Refuse("Cannot decrease weight of all characters\n");
  // With two numbers the third element isn't overwritten and keeps the default increment that the
  // opening parenthesis restored.
  std::ranges::copy(optionValue.numbers, scheme.begin());
  parser.expecting = kAfterOption;
  PrintMessage("Setting reweighting parameter to (%1.2f v, %1.2f ^) increment = %1.2f\n", scheme[0],
               scheme[1], scheme[2]);
  return NO_ERROR;
}

// "(decrease,increase)" or "(decrease,increase,increment)". Without a whole list, no character is
// reweighted.
Status TakeReweight(const std::string& tkn) {
  std::vector<KesFlt>& numbers = optionValue.numbers;
  if (tkn == "=") {
    parser.expecting = Expecting(TOKEN_LEFTPAREN);
    return NO_ERROR;
  }
  if (tkn == "(" || tkn == ",") {
    // Drops the earlier scheme as soon as a list opens, so a refused list leaves the defaults and
    // not the old values.
    if (tkn == "(") chainParams.weightScheme = ChainParams().weightScheme;
    parser.expecting = kNumberValue;
    return NO_ERROR;
  }
  if (tkn == ")") return StoreReweight();
  const std::optional<KesFlt> number = RealNumber(tkn);
  if (!number) return ERROR;
  numbers.push_back(*number);
  if (const char* refusal = ReweightRefusal(numbers)) return Refuse("%s\n", refusal);
  constexpr std::array<int, 3> kFollows = {Expecting(TOKEN_COMMA),
                                           Expecting(TOKEN_COMMA) | Expecting(TOKEN_RIGHTPAREN),
                                           Expecting(TOKEN_RIGHTPAREN)};
  // After the first number a comma must follow, after the second a comma or the end, after the
  // third the end. No fourth number is expected, so the index stays within the array.
  parser.expecting = kFollows[numbers.size() - 1];
  return NO_ERROR;
}

// Options that only say where their setting has gone, and those that are known but take no value.
Status RefuseOption(std::string_view name) {
  if (name == "Startingtrees") {
    return Refuse(
        "Parameter 'Startingtrees' is deprecated. Use the 'Starttree' parameter or the 'Startvals' "
        "command instead.\n");
  }
  // The name is a view, which need not end in a zero character, so a string is made of it for the
  // %s. The second message comes through Refuse, which also supplies the result.
  if (name == "Seed" || name == "Swapseed") {
    PrintMessage(
        "Error: Setting \"%s\" in mcmc command is depricated. Use \"set\" command instead.\n",
        std::string(name).c_str());
    return Refuse("For more information type \"help set\";\n");
  }
  return ERROR;
}

// What may follow the '=' of an option with a single value; none for the other options.
std::optional<int> ValueTypes(std::string_view name) {
  // Looks through the same four tables as SetValue, so a name that gets a type here also finds its
  // way to being stored there.
  if (const auto* option = FindOption(kCounts, name))
    return option->isSigned ? kWholeWord : kNumberValue;
  if (FindOption(kProportions, name)) return kNumberValue;
  if (FindOption(kFlags, name)) return kWordValue;
  if (const auto* option = FindOption(kOthers, name)) return option->valueTypes;
  return std::nullopt;
}

Status SetValue(std::string_view name, const std::string& text) {
  if (const auto* option = FindOption(kCounts, name)) return SetCount(*option, text);
  if (const auto* option = FindOption(kProportions, name)) return SetProportion(*option, text);
  if (const auto* option = FindOption(kFlags, name)) {
    return StoreFlag(chainParams.*option->field, text, option->messages);
  }
  // Requires that the name is in one of the tables, as the pointer isn't tested. DoMcmcParm makes
  // sure of that through ValueTypes, and the two functions at the end pass names from kFlags and
  // kProportions.
  return FindOption(kOthers, name)->store(text);
}

}  // namespace

// Called once per token, so "Ngen=1000" takes three calls: the name, the equals sign and the
// number. The parser's expectation at the start of a call tells which of them it is.
Status DoMcmcParm(std::string_view parmName, const std::string& tkn) {
  if (!characters.defMatrix) return Refuse("A character matrix must be defined first\n");
  if (parser.expecting == Expecting(TOKEN_PARAMETER)) {
    // Clears what the option before has left, above all the numbers and the mark of an open list,
    // on which TakeTemp and TakeReweight rely.
    optionValue = {};
    parser.expecting = Expecting(TOKEN_EQUALS);
    return NO_ERROR;
  }
  // These two are in none of the tables, so they must be handled before ValueTypes, whose empty
  // result leads to a refusal.
  if (parmName == "Temp") return TakeTemp(tkn);
  if (parmName == "Reweight") return TakeReweight(tkn);
  const std::optional<int> types = ValueTypes(parmName);
  if (!types) return RefuseOption(parmName);
  // Before the value is reached there is nothing to store, and the call just succeeds.
  return StepToValue(*types) ? SetValue(parmName, tkn) : NO_ERROR;
}

// Uses the same tables and the same chainParams, so an option set through one command also holds
// for the other.
Status DoSsParm(std::string_view parmName, const std::string& tkn) {
  return DoMcmcParm(parmName, tkn);
}

Status DoMcmcp() {
  if (!characters.defMatrix) return Refuse("A character matrix must be defined first\n");
  // Keeps the two summaries at the number of runs that the chains will have.
  sumpParams.numRuns = sumtParams.numRuns = chainParams.numRuns;
  // Done once at the end of the command, when both Nruns and Filename have their final values,
  // whatever their order was.
  if (chainParams.fileNameChanged) SetFileNames();
  chainParams.fileNameChanged = NO;
  PrintMessage("Successfully set chain parameters\n");
  return NO_ERROR;
}

Status DoSsp() { return NO_ERROR; }

// This and the next function take a bare value without the token steps, and apply the same limits
// and messages as the options of the same name.
Status StoreRelburnin(const std::string& text) { return SetValue("Relburnin", text); }

Status StoreBurninfrac(const std::string& text) { return SetValue("Burninfrac", text); }

}  // namespace kestrel
