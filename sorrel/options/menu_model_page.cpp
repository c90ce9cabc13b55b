/*
 * Builds the menu page for the substitution model and carries out what its letters ask for.
 * Launch_Interface_Model turns the present settings into lines of letter, label, value and change
 * function; RunMenuPage then shows them and calls the function whose letter was typed. Those
 * functions write straight into options.model and its optim flags, so the page must be built anew
 * before a change can be seen. Which lines appear depends on the alphabet, the model code and the
 * number of rate classes, and a few unlisted letters still answer.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "common/format.hpp"
#include "sorrel/models/model_setup.hpp"
#include "sorrel/options/answers.hpp"
#include "sorrel/options/menu.hpp"
#include "sorrel/options/menu_page.hpp"
#include "sorrel/options/model_choice.hpp"

namespace sorrel {
namespace {

using common::Format;

// The number appears only while the parameter is fixed, with two decimals: a p-invar of 0 gives
// "fixed (p-invar = 0.00)".
std::string EstimatedOr(bool estimated, const char* name, double value) {
  return estimated ? "estimated" : Format("fixed (%s = %3.2f)", name, value);
}

// Steps to the next entry of kNamedModels with the same alphabet, going from the end of the table
// back to its start. From HKY85, four steps pass F84, TN93 and GTR to reach custom; the fifth
// skips the amino-acid models and comes to JC69. The present code must be in the table, because
// the search result is advanced without looking whether it was found.
void ChangeModel(Run_Options& options) {
  Subst_Model& model = *options.model;
  const auto* next = std::ranges::find(kNamedModels, model.model_code, &NamedModel::code);
  do {
    if (++next == kNamedModels.end()) next = kNamedModels.begin();
  } while (AlphabetOf(next->code) != model.alphabet);
  ChooseModel(model, next->code, next->menuName);
}

// Models with equal frequencies come here too, through a hidden F. For them the run ends, so the
// flag is never turned on for frequencies that can't vary.
void ChangeFrequencies(Run_Options& options) {
  const Subst_Model& model = *options.model;
  if (HasEqualFrequencies(model)) {
    Warn_And_Exit("\n. 'F' is not a valid choice with these model settings.\n");
  }
  options.model->optim.opt_freqs = !model.optim.opt_freqs;
}

// Refuses zero and anything below 0.0001, so the sum by which NormaliseFrequencies divides is
// above zero.
std::optional<double> BaseFrequency(const std::string& text) {
  constexpr double kSmallest = 1e-4;
  const std::optional<double> frequency = LeadingNumber(text);
  return frequency && *frequency >= kSmallest ? frequency : std::nullopt;
}

// Only the proportions of the four answers count: 1, 2, 3 and 4 become 0.1, 0.2, 0.3 and 0.4. The
// division is done in any case, but the user hears of it only if the sum was off by 1e-12 or more,
// so that mere rounding raises no notice.
void NormaliseFrequencies(std::array<double, 4>& freqs) {
  constexpr double kRounding = 1e-12;
  const double sum = freqs[0] + freqs[1] + freqs[2] + freqs[3];
  for (double& frequency : freqs) frequency /= sum;
  if (std::abs(sum - 1.0) < kRounding) return;
  Sorrel_Printf("\n. The nucleotide frequencies have to be normalised in order to sum to 1.0.\n");
  Sorrel_Printf("\n. The frequencies are now : f(A)=%f, f(C)=%f, f(G)=%f, f(T)=%f.\n", freqs[0],
                freqs[1], freqs[2], freqs[3]);
  // Showing the next page clears the screen, so the notice has to wait for a typed line.
  Sorrel_Printf("\n. Enter any key to continue.\n");
  AskKey();
}

// E is a switch: when the user's frequencies are already on, it turns them off and asks nothing.
// Turning them on ends the run if the frequencies are being optimised, as the two settings exclude
// each other.
void ChangeUserFrequencies(Run_Options& options) {
  Subst_Model& model = *options.model;
  bool& given = model.optim.user_freqs_given;
  given = !given;
  if (!given) return;
  if (model.optim.opt_freqs) {
    Warn_And_Exit("\n. 'E' is not a valid option with these model settings.\n");
  }
  Sorrel_Printf("\n. Set nucleotide frequencies \n");
  constexpr std::array<const char*, 4> kQuestions = {". f(A)> ", ". f(C)> ", ". f(G)> ",
                                                     ". f(T)> "};
  for (int base = 0; base < 4; ++base) {
    model.user_freqs[base] =
        AskValue(kQuestions[base], BaseFrequency,
                 "\n. The value of this parameter must be a positive number\n",
                 "\n. Err : the value of this parameter must be a positive number\n");
  }
  NormaliseFrequencies(model.user_freqs);
}

// Returns exactly six digits, one for each pair of bases. The two kinds of mistake are counted
// apart: the tenth answer of a wrong length ends the run, or the eleventh with a character that
// isn't a digit.
std::string AskCustomModel() {
  const char* question = "\n. Enter a new custom model > ";
  int wrongLengths = 0;
  int wrongCharacters = 0;
  for (;;) {
    Sorrel_Printf("%s", question);
    std::string digits = Getstring_Stdin();
    if (digits.size() != 6) {
      Sorrel_Printf("\n. The string should be of length 6\n");
      if (++wrongLengths == kMaxWrongAnswers) Exit("");
    } else if (digits.find_first_not_of("0123456789") != std::string::npos) {
      if (wrongCharacters++ == kMaxWrongAnswers) Exit("\n. Err : this string is not valid !\n");
      Sorrel_Printf("\n. This string is not valid\n");
      question = "\n. Enter a new model > ";
    } else {
      return digits;
    }
  }
}

// The exchangeabilities that share a rate parameter.
std::string RateLabel(const Subst_Model& model, int parameter) {
  // The pairs stand in the order of rate_map. If that map is 0, 1, 0, 0, 2, 0, parameter 0 is
  // labelled "A<->C = A<->T = C<->G = G<->T" and parameter 2 just "C<->T".
  constexpr std::array<const char*, 6> kPairs = {"A<->C", "A<->G", "A<->T",
                                                 "C<->G", "C<->T", "G<->T"};
  std::string label;
  for (int pair = 0; pair < 6; ++pair) {
    if (model.rate_map[pair] == parameter)
      label += (label.empty() ? "" : " = ") + std::string(kPairs[pair]);
  }
  return label;
}

// Asks once for each distinct rate, not for each pair. An empty line keeps the present value, zero
// is accepted, and a negative number is asked for again.
void AskRates(Subst_Model& model) {
  Sorrel_Printf("\n. Set the relative rate values\n");
  for (int parameter = 0; parameter < model.n_diff_rates; ++parameter) {
    double& rate = model.gtr_rates_unscaled[parameter];
    const auto newRate = [rate](const std::string& text) -> std::optional<double> {
      const std::optional<double> value = text.empty() ? rate : LeadingNumber(text);
      return value && *value >= 0.0 ? value : std::nullopt;
    };
    const std::string question =
        Format("\n. [%s]  (current=%.2f) > ", RateLabel(model, parameter).c_str(), rate);
    rate = AskValue(question.c_str(), newRate,
                    "\n. The value of this parameter must be a positive number\n",
                    "\n. Err : the value of this parameter must be a positive number\n");
  }
}

// The string is translated between the two dialogues because AskRates reads the number of rates
// and the map of pairs that belong to it. Optimising the rates is turned on here; O can turn it
// off afterwards.
void ChangeCustomModel(Run_Options& options) {
  Subst_Model& model = *options.model;
  model.optim.opt_rates = true;
  model.custom_string = AskCustomModel();
  Translate_Custom_Mod_String(model);
  AskRates(model);
}

// The suggested answer is the opposite of the present setting, so an empty line switches it.
// Choosing to optimise puts the ratio back to 4.0, whatever was fixed before.
void ChangeKappa(Run_Options& options) {
  Subst_Model& model = *options.model;
  Optim_Settings& optim = model.optim;
  optim.opt_kappa = AskYesOrNo("\n. Optimise ts/tv ratio ? ", !optim.opt_kappa);
  // Follows opt_kappa under TN93 and is cleared under the other models.
  optim.opt_lambda = optim.opt_kappa && model.model_code == kTN93;
  model.kappa = optim.opt_kappa
                    ? 4.0
                    : AskValue("\n. Enter your value of the ts/tv ratio > ", PositiveNumber,
                               "\n. The ratio must be a positive number",
                               "\n. Err : the ts/tv ratio must be a positive number\n");
}

// Stands in for ChangeKappa where the model has no such ratio, so that T ends the run there
// instead of being ignored.
void RefuseKappa(Run_Options& /*options*/) {
  Refuse("\n. 'K' is not a valid choice for this model\n");
}

void ChangeInvariable(Run_Options& options) {
  Subst_Model& model = *options.model;
  Optim_Settings& optim = model.optim;
  optim.opt_pinvar = AskYesOrNo("\n. Optimise p-invar ? ", !optim.opt_pinvar);
  model.pinvar =
      optim.opt_pinvar
          ? 0.2
          : AskValue("\n. Enter your value of p-invar > ", Proportion,
                     "\n. The proportion must be a positive number between 0.0 and 1.0\n",
                     "\n. Err : the proportion of invariable sites must be a positive "
                     "number between 0.0 and 1.0");
  // Follows the value and not the flag: a fixed 0.5 turns invariable sites on, a fixed 0 turns
  // them off.
  model.invar = model.pinvar > kSmallestPositive;
}

// Unlike the ts/tv ratio and p-invar, alpha keeps its number when it goes back to being estimated.
void ChangeAlpha(Run_Options& options) {
  Subst_Model& model = *options.model;
  bool& estimated = model.optim.opt_alpha;
  estimated = AskYesOrNo("\n. Optimise alpha ? ", !estimated);
  if (estimated) return;
  model.alpha = AskValue("\n. Enter your value of alpha > ", GammaShape,
                         "\n. Alpha must be 1.E-10\n", "\n. Err : alpha must be > 1.E-10\n");
}

// An answer of 1 takes the C, A and G lines off the next page.
void ChangeRateClasses(Run_Options& options) {
  options.model->n_rate_classes =
      AskValue("\n. Enter your number of categories > ", PositiveInt,
               "\n. The number of categories must be a positive integer\n",
               "\n. Err : the number of categories must be a positive integer\n");
}

// For amino acids opt_freqs chooses between empirical frequencies and those of the model; on the
// nucleotide page the same flag means optimisation.
std::vector<MenuLine> ProteinLines(const Subst_Model& model) {
  return {
      {'M', "................ Model of amino-acids substitution", model.model_name, ChangeModel},
      {'F', ". Amino acid frequencies (empirical/model defined)",
       model.optim.opt_freqs ? "empirical" : "model", ChangeFrequencies}};
}

std::vector<MenuLine> NucleotideLines(const Subst_Model& model) {
  const Optim_Settings& optim = model.optim;
  std::vector<MenuLine> lines = {
      {'M', "................. Model of nucleotide substitution", model.model_name, ChangeModel}};
  // Relies on the order of Model_Code: the codes before kF81 get no F line.
  if (model.model_code >= kF81) {
    lines.push_back({'F', "................. Optimise equilibrium frequencies",
                     YesOrNo(optim.opt_freqs), ChangeFrequencies});
  }
  if (model.model_code == kCustom) {
    if (!optim.opt_freqs) {
      lines.push_back({'E', "......... Equilibrium frequencies (empirical/user)",
                       optim.user_freqs_given ? "user defined" : "empirical",
                       ChangeUserFrequencies});
    }
    lines.push_back({'K', "............................. Current custom model", model.custom_string,
                     ChangeCustomModel});
    lines.push_back(
        {'O', "................ Optimise relative rate parameters", YesOrNo(optim.opt_rates),
         [](Run_Options& run) { run.model->optim.opt_rates = !run.model->optim.opt_rates; }});
  }
  if (HasKappa(model)) {
    lines.push_back({'T', ".................... Ts/tv ratio (fixed/estimated)",
                     EstimatedOr(optim.opt_kappa, "ts/tv", model.kappa), ChangeKappa});
  }
  return lines;
}

std::vector<MenuLine> RateVariationLines(const Subst_Model& model) {
  const Optim_Settings& optim = model.optim;
  std::vector<MenuLine> lines = {
      {'V', ". Proportion of invariable sites (fixed/estimated)",
       EstimatedOr(optim.opt_pinvar, "p-invar", model.pinvar), ChangeInvariable},
      {'R', "....... One category of substitution rate (yes/no)", YesOrNo(model.n_rate_classes < 2),
       [](Run_Options& run) {
         // The earlier number isn't remembered: 6 classes become 1, and the next R gives 4.
         run.model->n_rate_classes = run.model->n_rate_classes == 1 ? 4 : 1;
       }}};
  if (model.n_rate_classes < 2) return lines;
  lines.push_back({'C', "........... Number of substitution rate categories",
                   Format("%d", model.n_rate_classes), ChangeRateClasses});
  lines.push_back({'A', "... Gamma distribution parameter (fixed/estimated)",
                   EstimatedOr(optim.opt_alpha, "alpha", model.alpha), ChangeAlpha});
  lines.push_back({'G', ".........'Middle' of each rate class (mean/median)",
                   model.use_median ? "median" : "mean",
                   [](Run_Options& run) { run.model->use_median = !run.model->use_median; }});
  return lines;
}

}  // namespace

void Launch_Interface_Model(Run_Options& options) {
  const Subst_Model& model = *options.model;
  const bool isLaterSet = options.curr_data_set != 0;
  // For a later data set both '+' and '-' lead to the input page, so the search page can't be
  // reached from here.
  MenuPage page{"Substitution Model", kInputPage, isLaterSet ? kInputPage : kSearchPage};
  page.lines = model.alphabet == kAminoAcids ? ProteinLines(model) : NucleotideLines(model);
  const std::vector<MenuLine> rates = RateVariationLines(model);
  page.lines.insert(page.lines.end(), rates.begin(), rates.end());
  if (!HasKappa(model)) page.hidden.push_back({'T', "", "", RefuseKappa});
  if (HasEqualFrequencies(model)) page.hidden.push_back({'F', "", "", ChangeFrequencies});
  // E may now stand in both lists. RunMenuPage stops at the first match, so the switch is still
  // thrown only once.
  if (model.model_code == kCustom) page.hidden.push_back({'E', "", "", ChangeUserFrequencies});
  page.showsDataSet = true;
  RunMenuPage(page, options);
}

}  // namespace sorrel
