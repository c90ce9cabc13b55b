/*
 * Fills the settings of a run from the menu or from the command line. kOptions is the centre: each
 * row ties a name or a letter to a function that checks the argument and writes it into the
 * settings through Reading. Read_Command_Line goes over the arguments twice, first only to look
 * for --quiet, then to apply the options in the order given, so a later one can override an
 * earlier one. What depends on several options waits for SettleOptions, and Finish_Settings comes
 * last.
 */
#include "sorrel/options/command_line.hpp"

#include <algorithm>
#include <array>
#include <cctype>
#include <cstdlib>
#include <optional>
#include <string>
#include <vector>

#include <getopt.h>

#include "common/format.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/options/answers.hpp"
#include "sorrel/options/help_page.hpp"
#include "sorrel/options/menu.hpp"
#include "sorrel/options/model_choice.hpp"
#include "sorrel/options/output_files.hpp"
#include "sorrel/options/settings_report.hpp"

namespace sorrel {
namespace {

using common::Format;

// What the options have said so far. The last three settle once all of them are read.
struct Reading {
  Run_Options& run;
  Subst_Model& model;
  Optim_Settings& optim;
  std::optional<Alphabet_Code> alphabet;  // of -d
  bool countedFreqs = false;              // -f e
  bool otherFreqs = false;                // -f m: maximum likelihood, or the protein model's own
};
using Text = const std::string&;

// One row of kOptions. apply gets an empty text when the option has no argument.
struct Option {
  const char* name;  // null: there is only the letter
  char letter;       // 0: there is only the name
  bool hasArgument;
  void (*apply)(Reading& reading, Text argument);
};

// Relies on Refuse not returning, since the value is read right after it. The message is built by
// the caller even when the value is there.
template <class Value>
Value OrRefuse(const std::optional<Value>& value, const std::string& message) {
  if (!value) Refuse(message);
  return *value;
}

// Only the front of the text has to be a number: "12abc" passes as 12.
int ToInt(Text text) {
  return OrRefuse(LeadingInt(text), Format("\n. Err: '%s' is not an integer.\n", text.c_str()));
}

double ToNumber(Text text) {
  return OrRefuse(LeadingNumber(text), Format("\n. Err: '%s' is not a number.\n", text.c_str()));
}

// The settings stay as they are.
void WarnOfUnknown(char letter, Text text) {
  Sorrel_Printf("\n. WARNING: the option '-%c' doesn't know '%s' and is ignored\n", letter,
                text.c_str());
}

bool StartsWithLetter(Text text) {
  // The cast is needed because isalpha is undefined for negative values, which a plain char can
  // have.
  return !text.empty() && std::isalpha(static_cast<unsigned char>(text[0])) != 0;
}

bool AsksForEstimate(Text text) {
  return text == "e" || text == "E" || text == "estimated" || text == "ESTIMATED";
}

// Takes every -m argument that doesn't begin with a letter, an empty one included, so the length
// has to be checked before the text is translated. A custom model always has its rates optimised.
void ReadCustomModel(Reading& reading, Text digits) {
  Subst_Model& model = reading.model;
  if (digits.size() != 6) Warn_And_Exit("\n. The string should be of length 6.\n");
  model.custom_string = digits;
  Translate_Custom_Mod_String(model);
  ChooseModel(model, kCustom, "custom");
  reading.optim.opt_rates = reading.optim.opt_free_param = true;
}

void ReadModel(Reading& reading, Text text) {
  if (!StartsWithLetter(text)) return ReadCustomModel(reading, text);
  // The match is exact, so upper and lower case count.
  const auto* const model = std::ranges::find(kNamedModels, text, &NamedModel::argument);
  if (model == kNamedModels.end()) return WarnOfUnknown('m', text);
  ChooseModel(reading.model, model->code,
              model->code == kRateFile ? model->menuName : model->argument);
}

// The choice of search also sets what goes with it. NNI turns random starts off, so a --rand_start
// has to come after it to count. The other two derive tips_as_doubles from spr_int_tips;
// --steph_spr sets both fields to match, so its place before or after -s makes no difference
// there.
void ReadSearch(Reading& reading, Text text) {
  Optim_Settings& optim = reading.optim;
  if (text == "nni" || text == "NNI") {
    optim.topo_search = kSearchNNI;
    optim.rand_start = false;
    return;
  }
  if (text == "spr" || text == "SPR") {
    optim.topo_search = kSearchSPR;
  } else if (text == "best" || text == "BEST") {
    optim.topo_search = kSearchBest;
  } else {
    return WarnOfUnknown('s', text);
  }
  optim.tips_as_doubles = !optim.spr_int_tips;
}

void ReadDataType(Reading& reading, Text text) {
  if (text != "nt" && text != "aa") {
    Refuse("\n. Unknown argument to -d option: please use `nt' for DNA or `aa' for Amino-Acids\n");
  }
  // Applied at once for the options that follow, and remembered because a later -m can change the
  // alphabet.
  reading.alphabet = text == "aa" ? kAminoAcids : kNucleotides;
  ChooseAlphabet(reading.model, *reading.alphabet);
}

void ReadDataSets(Reading& reading, Text text) {
  reading.run.n_data_sets =
      OrRefuse(PositiveInt(text), "\n. The number of alignments must be a positive integer\n");
}

// Checks the length and the existence of the file before anything is stored. SettleOptions later
// takes fp_seq as the sign that a file was named.
void ReadInput(Reading& reading, Text name) {
  constexpr std::size_t kMaxLength = 484;
  if (name.size() > kMaxLength) Refuse("\n. The file name'" + name + "' is too long.\n");
  if (!Filexists(name)) Refuse("\n. The file '" + name + "' does not exist.\n");
  reading.run.seq_file_name = name;
  reading.run.fp_seq = Openfile(reading.run.seq_file_name, kOpenToRead);
}

void ReadInputTree(Reading& reading, Text name) {
  constexpr std::size_t kMaxLength = 489;
  if (name.size() > kMaxLength) Refuse("\n. The file name'" + name + "' is too long.\n");
  if (!Filexists(name)) Refuse("\n. The file '" + name + "' doesn't exist.\n");
  reading.run.user_tree_file_name = name;
  // An open tree file makes SettleOptions start from it.
  reading.run.fp_user_tree = Openfile(reading.run.user_tree_file_name, kOpenToRead);
}

// One number chooses between two tests by its sign. 100 asks for 100 bootstrap rounds and sets
// alrt_kind to 0; -2 sets alrt_kind to 2 and n_boot to 0; 0 turns both off. The lower limit keeps
// the cast to Support_Test_Kind below kSupportTestCount.
void ReadBranchTest(Reading& reading, Text text) {
  Run_Options& run = reading.run;
  const std::optional<int> number = LeadingInt(text);
  if (!number || *number <= -kSupportTestCount) {
    Refuse(
        Format("\n. Branch test value must be a positive integer for bootstrap, or between -1 and "
               "-%d for aLRT branch test\n",
               kSupportTestCount - 1));
  }
  run.alrt_kind = static_cast<Support_Test_Kind>(std::max(0, -*number));
  run.model->n_boot = std::max(0, *number);
  if (*number <= 0) return;
  run.print_boot_trees = true;
  if (run.n_data_sets > 1) {
    Refuse("\n. Bootstrap option is not allowed with multiple data sets\n");
  }
}

// Goes by the model chosen when -t is read, so -m has to come first. For the three models named
// below the argument is dropped without a check.
void ReadKappa(Reading& reading, Text text) {
  const Model_Code code = reading.model.model_code;
  Optim_Settings& optim = reading.optim;
  if (code == kJC69 || code == kF81 || code == kGTR) return;
  if (AsksForEstimate(text)) {
    // The value from which the estimate starts.
    reading.model.kappa = 4.0;
    optim.opt_free_param = optim.opt_kappa = true;
    // TN93 has a second parameter to estimate; a fixed ratio turns both estimates off.
    if (code == kTN93) optim.opt_lambda = true;
    return;
  }
  reading.model.kappa =
      OrRefuse(PositiveNumber(text), "\n. The ts/tv ratio must be a positive number\n");
  optim.opt_kappa = optim.opt_lambda = false;
}

void ReadRateClasses(Reading& reading, Text text) {
  reading.model.n_rate_classes = OrRefuse(
      PositiveInt(text),
      "\n. Unknown argument to -c option: the number of rate categories must be a positive "
      "integer\n");
  // With a single class the rates don't vary between sites, so there is no shape to estimate.
  if (reading.model.n_rate_classes == 1) reading.optim.opt_alpha = false;
}

// An estimate needs the invariable class switched on, whatever the proportion is so far. A fixed
// proportion switches it on only when it is above kSmallestPositive: 0.2 does, 0 doesn't.
void ReadInvariable(Reading& reading, Text text) {
  Subst_Model& model = reading.model;
  reading.optim.opt_pinvar = AsksForEstimate(text);
  if (reading.optim.opt_pinvar) {
    reading.optim.opt_free_param = model.invar = true;
    return;
  }
  const std::optional<double> proportion = Proportion(text);
  if (!proportion) {
    RefuseInLine("\n. The proportion of invariable site must be a number between 0.0 and 1.0\n");
  }
  // Read without another check, so RefuseInLine must not return.
  model.pinvar = *proportion;
  model.invar = model.pinvar > kSmallestPositive;
}

// A fixed shape leaves opt_free_param alone, since another option may have turned it on.
void ReadAlpha(Reading& reading, Text text) {
  reading.optim.opt_alpha = AsksForEstimate(text);
  if (reading.optim.opt_alpha) {
    reading.optim.opt_free_param = true;
    return;
  }
  reading.model.alpha = OrRefuse(GammaShape(text), "\n. Alpha must be > 1.E-10.\n");
}

// "fA fC fG fT", scaled to a sum of 1.
std::optional<std::array<double, 4>> FourFrequencies(Text text) {
  // Each strtod goes on where the last one stopped, which also skips the blanks between the
  // numbers. "1 1 2 4" has the sum 8 and gives 0.125, 0.125, 0.25 and 0.5.
  std::array<double, 4> values{};
  const char* rest = text.c_str();
  double sum = 0.0;
  for (double& value : values) {
    char* end = nullptr;
    value = std::strtod(rest, &end);
    if (end == rest || value < 0.0) return std::nullopt;
    rest = end;
    sum += value;
  }
  // Only blanks and tabs may follow the fourth number, so a fifth one is an error.
  if (std::string(rest).find_first_not_of(" \t") != std::string::npos) return std::nullopt;
  for (double& value : values) {
    value /= sum;
    // Written with a negation so that NaN fails too: "0 0 0 0" divides 0 by 0, and every
    // comparison with the result is false.
    if (!(value >= 0.0 && value <= 1.0)) return std::nullopt;
  }
  return values;
}

void RequireFreeFrequencies(const Subst_Model& model) {
  if (HasEqualFrequencies(model)) Refuse("\n. Invalid model settings (option '-f').\n");
}

// Letters are only noted here, because which of them asks for an estimate depends on the alphabet,
// and that is certain only at the end. Numbers are stored at once and cancel an earlier "e" or
// "m". An empty text counts as numbers and ends the program.
void ReadFrequencies(Reading& reading, Text text) {
  if (text == "e" || text == "m") {
    RequireFreeFrequencies(reading.model);
    reading.countedFreqs = text == "e";
    reading.otherFreqs = text == "m";
  } else if (!StartsWithLetter(text)) {
    const auto frequencies = FourFrequencies(text);
    if (!frequencies) Warn_And_Exit("\n. Invalid base frequencies.\n");
    reading.model.user_freqs = *frequencies;
    reading.optim.user_freqs_given = true;
    reading.countedFreqs = reading.otherFreqs = false;
  } else {
    WarnOfUnknown('f', text);
  }
}

void ReadOptimised(Reading& reading, Text text) {
  Optim_Settings& optim = reading.optim;
  if (text == "t") {
    Warn_And_Exit("\n. You can't optimize the topology without adjusting branch length too...\n");
  }
  // Searching the topology implies the lengths: "tl" sets both, "l" only the lengths, and "r" or
  // "none" neither.
  const bool topology = text == "tlr" || text == "tl";
  const bool lengths = topology || text == "lr" || text == "l";
  if (!lengths && text != "r" && text != "none" && text != "n") {
    Refuse("\n. The optimization parameter must be 'tlr' or 'tl' or 'lr' or 'l' or 'r' or ''.");
  }
  optim.opt_topo = topology;
  optim.opt_bl = lengths;
  if (text == "r") optim.opt_free_param = true;
}

void ReadRandomStarts(Reading& reading, Text text) {
  const std::optional<int> starts = PositiveInt(text);
  if (!starts) Exit("\n. Nunmber of random starting trees must be > 0.\n\n");
  // Giving a number is enough; --rand_start isn't needed as well.
  reading.optim.rand_start = true;
  reading.optim.n_rand_starts = *starts;
}

void ReadBranchRateClasses(Reading& reading, Text text) {
  reading.model.n_br_rate_classes =
      OrRefuse(PositiveInt(text), "\n. The number of classes must be an integer greater than 0.\n");
}

// The minimum itself is accepted. name only serves the message.
double Tolerance(Text text, double minimum, const char* name) {
  const std::optional<double> tolerance = LeadingNumber(text);
  if (!tolerance || *tolerance < minimum) {
    Refuse(Format("\n. %s must be a double greater than 0.\n", name));
  }
  return *tolerance;
}

// Without any tolerance, the searches would take rounding errors for faults.
void ReadLocalTolerance(Reading& reading, Text text) {
  reading.optim.min_diff_lk_local = Tolerance(text, kSmallestPositive, "Min_diff_lk_local");
}

void ReadGlobalTolerance(Reading& reading, Text text) {
  reading.optim.min_diff_lk_global = Tolerance(text, 0.0, "Min_diff_lk_global");
}

void ReadMoveTolerance(Reading& reading, Text text) {
  reading.optim.min_diff_lk_move = Tolerance(text, 0.0, "Min_diff_lk_move");
}

void ReadRunName(Reading& reading, Text text) {
  reading.run.run_id = true;
  reading.run.run_id_string =
      OrRefuse(RunName(text), "\n. Err: a run ID has at most 99 characters.\n");
}

// For options that are accepted but change nothing. Their rows still say whether an argument
// follows, or getopt_long would take it for something else.
void Ignore(Reading& /*reading*/, Text /*argument*/) {}

// The place of a row is also the code that getopt_long returns for its name, so codes share one
// range with the letters. The table must stay at 63 rows or fewer: row 63 would have the code of
// '?', which reports an error, and still longer tables would reach the letters. Rows can change
// places freely, since the codes are worked out from the table.
constexpr auto kOptions = std::to_array<Option>({
    {"n_rgrft", 0, true, [](Reading& to, Text text) { to.optim.n_rgrft = ToInt(text); }},
    {"n_globl", 0, true, [](Reading& to, Text text) { to.optim.n_globl = ToInt(text); }},
    {"max_dist", 0, true, [](Reading& to, Text text) { to.optim.max_dist = ToInt(text); }},
    {"n_optim", 0, true, [](Reading& to, Text text) { to.optim.n_optim = ToInt(text); }},
    {"n_best", 0, true, [](Reading& to, Text text) { to.optim.n_best = ToInt(text); }},
    {"model", 'm', true, ReadModel},
    {"search", 's', true, ReadSearch},
    {"datatype", 'd', true, ReadDataType},
    {"multiple", 'n', true, ReadDataSets},
    {"input", 'i', true, ReadInput},
    {"bootstrap", 'b', true, ReadBranchTest},
    {"ts/tv", 't', true, ReadKappa},
    {"nclasses", 'c', true, ReadRateClasses},
    {"pinv", 'v', true, ReadInvariable},
    {"alpha", 'a', true, ReadAlpha},
    {"inputtree", 'u', true, ReadInputTree},
    {"min_diff_lk_local", 0, true, ReadLocalTolerance},
    {"min_diff_lk_global", 0, true, ReadGlobalTolerance},
    {"steph_spr", 0, false,
     [](Reading& to, Text) {
       // Keeps the rule of ReadSearch that one field is the opposite of the other.
       to.optim.spr_int_tips = false;
       to.optim.tips_as_doubles = true;
     }},
    {"brent_it_max", 0, true, [](Reading& to, Text text) { to.optim.brent_it_max = ToInt(text); }},
    {"rand_start", 0, false, [](Reading& to, Text) { to.optim.rand_start = true; }},
    {"n_rand_starts", 0, true, ReadRandomStarts},
    {"sequential", 'q', false, [](Reading& to, Text) { to.run.interleaved = false; }},
    {"inside_opt", 0, false, [](Reading& to, Text) { to.optim.inside_opt = true; }},
    {"p_moves", 0, true, [](Reading& to, Text text) { to.optim.p_moves = ToNumber(text); }},
    {"fast_nni", 0, false, [](Reading& to, Text) { to.optim.fast_nni = true; }},
    {"g_pars", 0, false, [](Reading& to, Text) { to.optim.g_pars = true; }},
    {"r_seed", 0, true, [](Reading& to, Text text) { to.run.r_seed = ToInt(text); }},
    {"collapse_boot", 0, true,
     [](Reading& to, Text text) { to.run.collapse_boot = ToInt(text) != 0; }},
    {"random_boot", 0, true, [](Reading& to, Text text) { to.run.random_boot = ToInt(text) != 0; }},
    {"print_trace", 0, false, [](Reading& to, Text) { to.run.print_trace = true; }},
    {"print_site_lnl", 0, false, [](Reading& to, Text) { to.run.print_site_lnl = true; }},
    {"cov", 0, false, Ignore},
    {"cov_delta", 0, true, Ignore},
    {"cov_alpha", 0, true, Ignore},
    {"cov_ncats", 0, true, Ignore},
    {"ps", 0, false, Ignore},
    {"cov_free", 0, false, Ignore},
    {"no_gap", 0, false, [](Reading& to, Text) { to.run.no_gap = true; }},
    {"n_rr_branch", 0, true, ReadBranchRateClasses},
    {"append", 0, false,
     [](Reading& to, Text) { to.run.tree_open_mode = to.run.stats_open_mode = kOpenToAppend; }},
    {"no_five_branch", 0, false, [](Reading& to, Text) { to.optim.five_branch = false; }},
    {"pars_thresh", 0, true, [](Reading& to, Text text) { to.optim.pars_thresh = ToInt(text); }},
    {"min_diff_lk_move", 0, true, ReadMoveTolerance},
    {"hybrid", 0, false, [](Reading& to, Text) { to.optim.hybrid = false; }},
    {"use_median", 0, false, [](Reading& to, Text) { to.model.use_median = true; }},
    {"run_id", 0, true, ReadRunName},
    {"pars", 'p', false, [](Reading& to, Text) { to.run.start_tree = kStartParsimony; }},
    {"quiet", 0, false, [](Reading& to, Text) { to.run.quiet = true; }},
    {nullptr, 'f', true, ReadFrequencies},
    {nullptr, 'o', true, ReadOptimised},
});

// For getopt_long. Letters without a row in kOptions show how the program is used.
std::string OptionLetters() {
  std::string letters;
  for (const Option& option : kOptions) {
    if (option.letter == 0) continue;
    letters += option.letter;
    // The colon tells getopt_long that an argument follows: -m gives "m:", -q only "q".
    if (option.hasArgument) letters += ':';
  }
  return letters + "hezk:x:g:l:";
}

// A name's code is the place of its option in kOptions.
std::vector<option> LongOptions() {
  std::vector<option> names;
  for (int i = 0; i < static_cast<int>(kOptions.size()); ++i) {
    const Option& known = kOptions[i];
    // The null pointer makes getopt_long return the code instead of storing it. Options with only
    // a letter are left out, but still count in i, so the codes keep pointing at the right rows.
    if (known.name != nullptr) names.push_back({known.name, known.hasArgument ? 1 : 0, nullptr, i});
  }
  // getopt_long needs a row of zeros to know where the list ends.
  names.push_back({});
  return names;
}

// Small codes are places in the table and come from names; larger ones are letters. Gives null for
// a letter that OptionLetters adds without a row.
const Option* FindOption(int code) {
  if (code < static_cast<int>(kOptions.size())) return &kOptions[code];
  const auto* const found =
      std::find_if(kOptions.begin(), kOptions.end(),
                   [code](const Option& known) { return known.letter == code; });
  return found == kOptions.end() ? nullptr : found;
}

// Looks at all options, since one before --quiet can be wrong.
bool IsQuiet(int argc, char** argv, const char* letters, const std::vector<option>& names) {
  // The option has to stay in kOptions: without it the search would run on to the closing row,
  // whose name is null.
  const auto quiet = std::ranges::find(names, std::string_view("quiet"), &option::name);
  optind = 0;  // starts over
  opterr = 0;  // the second reading reports what is wrong
  int code = 0;
  do {
    // Errors return '?', which doesn't stop the loop; it ends at --quiet or after the last option.
    code = getopt_long(argc, argv, letters, names.data(), nullptr);
  } while (code != -1 && code != quiet->val);
  opterr = 1;
  return code == quiet->val;
}

[[noreturn]] void RefuseUnknownOption() {
  Refuse(std::isprint(optopt) != 0 ? Format("\n. Unknown option `-%c'.\n", optopt)
                                   : Format("\n. Unknown option character `\\x%x'.\n", optopt));
}

// The same letter means different things: for proteins "e" turns opt_freqs on, for nucleotides "m"
// does. The other letter leaves it off. Because it goes by the model's alphabet, SettleOptions has
// to restore that first. The settings can be written although reading is const, as its members are
// references.
void SettleFrequencies(const Reading& reading) {
  const bool isProtein = reading.model.alphabet == kAminoAcids;
  reading.optim.opt_freqs = isProtein ? reading.countedFreqs : reading.otherFreqs;
  // Checked again, since a -m after the -f may have chosen a model with equal frequencies.
  if (reading.optim.opt_freqs) RequireFreeFrequencies(reading.model);
  if (reading.optim.user_freqs_given && reading.model.model_code != kCustom) {
    Sorrel_Printf(
        "\n. WARNING: only a custom model takes the frequencies of the option '-f'; they are "
        "ignored\n");
  }
}

// Runs once, after the last option, so its choices don't depend on the order on the command line.
void SettleOptions(Reading& reading) {
  Run_Options& run = reading.run;
  if (!run.fp_seq) Refuse("\n. Err: no sequence file. Please name it with the option '-i'.\n");
  // A later -m has changed the alphabet as well, but -d says what the data are.
  if (reading.alphabet) reading.model.alphabet = *reading.alphabet;
  // A tree file wins over --pars, wherever either stands.
  if (run.fp_user_tree) run.start_tree = kStartUserTree;
  SettleFrequencies(reading);
}

}  // namespace

// Without arguments the menu asks for the settings; a single argument, whatever it is, shows the
// usage; more are read as options. Both the menu and the options start from the defaults of
// Make_Input, and the result is printed before the caller gets it.
std::unique_ptr<Run_Options> Get_Input(int argc, char** argv) {
  std::unique_ptr<Run_Options> options = Make_Input();
  Sorrel_Printf("\n");
  if (argc <= 1) {
    Launch_Interface(*options);
  } else if (argc == 2) {
    Usage();
  } else {
    Read_Command_Line(*options, argc, argv);
  }
  Print_Settings(*options);
  return options;
}

void Read_Command_Line(Run_Options& options, int argc, char** argv) {
  const std::string letters = OptionLetters();
  const std::vector<option> names = LongOptions();
  // Has to be set before the second pass, whose options can already warn or refuse.
  console.isAttended = !IsQuiet(argc, argv, letters.c_str(), names);
  // The references lead into options, so what the options write is there at once. The alphabet
  // starts empty, which means that no -d was given.
  Reading reading{options, *options.model, options.model->optim, {}};
  optind = 0;  // starts over
  for (;;) {
    const int code = getopt_long(argc, argv, letters.c_str(), names.data(), nullptr);
    if (code == -1) break;
    // Must come before FindOption, which knows nothing of errors.
    if (code == '?') RefuseUnknownOption();
    const Option* const known = FindOption(code);
    // Usage must not return, since the next line uses known.
    if (known == nullptr) Usage();
    // optarg is null for an option without an argument, and a std::string can't be made from null.
    known->apply(reading, optarg == nullptr ? "" : optarg);
  }
  // Settles first, so that Finish_Settings sees the final alphabet, starting tree and frequencies.
  SettleOptions(reading);
  Finish_Settings(options);
}

}  // namespace sorrel
