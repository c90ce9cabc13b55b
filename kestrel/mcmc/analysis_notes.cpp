/*
 * Describes the analysis that is set up as a list of texts, each a name and a value.
 * DescribeAnalysis passes one Notes object through the functions that describe the run, then the
 * data and likelihood model of each division, then the parameters with their priors and reports.
 * They read the global records, such as modelSettings, modelParams, params, taxa and chainParams,
 * which must be complete by then. The texts are kept independent of details without effect:
 * excluded characters and deleted taxa are left out, and constraints and dates are sorted.
 */
#include "kestrel/mcmc/analysis_notes.hpp"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "common/format.hpp"
#include "common/parse_number.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/mcmc/step_schedule.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/model/user_tree_values.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"
#include "kestrel/records/priors.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/samples/sample_columns.hpp"
#include "kestrel/trees/polytomous_edits.hpp"

namespace kestrel {
namespace {

using common::Format;
using Texts = std::vector<std::string>;

// Tells contents apart that are too long to be kept.
class Digest {
 public:
  void Add(int value) {
    // The result depends on the order of the values. The cast keeps a negative value to 32 bits,
    // so -1 doesn't flip the upper half, and the product wraps around as unsigned numbers do. The
    // shift then brings the upper bits down, where the next value is mixed in.
    hash_ = (hash_ ^ static_cast<std::uint32_t>(value)) * 0x9E3779B97F4A7C15;
    hash_ ^= hash_ >> 32;
  }
  std::string Text() const { return Format("%016lx", hash_); }

 private:
  // Not 0, which adding zeros would leave at 0: one leading zero and five of them would then look
  // the same.
  std::uint64_t hash_ = 1;
};

class Notes {
 public:
  void Add(const std::string& name, const std::string& value) {
    constexpr std::size_t kLongest = 400;
    std::string text = value;
    if (text.size() > kLongest) {
      // The digest covers the whole text, so a difference behind the cut still shows. What is left
      // has 222 characters: 200 of the text, 5 for the dots and the opening parenthesis, 16 digits
      // and the closing parenthesis.
      Digest digest;
      for (const char c : text) digest.Add(c);
      text = text.substr(0, kLongest / 2) + "... (" + digest.Text() + ")";
    }
    // A bracket would end the comment that keeps the note.
    std::ranges::replace(text, '[', '(');
    std::ranges::replace(text, ']', ')');
    texts_.push_back(name + ": " + text);
  }
  void Add(const std::string& name, int value) { Add(name, std::to_string(value)); }
  const Texts& All() const { return texts_; }

 private:
  Texts texts_;
};

std::string Joined(const Texts& texts, const char* separator = " ") {
  std::string joined;
  for (const std::string& text : texts) joined += (joined.empty() ? "" : separator) + text;
  // An empty list has to say so, since the note would otherwise end after its name.
  return joined.empty() ? "none" : joined;
}

// In full: settings may differ in digits that no display shows. Only what a default loses in single
// precision is no difference to the same number from the user.
std::string Number(KesFlt number) {
  // A default of 0.1 in single precision is 0.100000001490116 here; its brief form 0.1 reads back
  // as the same float, so 0.1 is written. A third doesn't equal the float read from 0.333333 and
  // gets all fifteen digits.
  const std::string brief = Format("%g", number);
  return common::ParseNumber<float>(brief) == number ? brief : Format("%.15g", number);
}

std::string Call(std::string_view name, std::span<const KesFlt> numbers) {
  Texts texts;
  for (const KesFlt number : numbers) texts.push_back(Number(number));
  // Without numbers the name stands alone, with no parentheses and without the word that Joined
  // has for an empty list.
  return std::string(name) + (texts.empty() ? "" : "(" + Joined(texts, ",") + ")");
}

std::string PriorText(const ModelParams& settings, const PriorRow& row, int mostNumbers = 200) {
  const Prior prior = PriorOf(settings, row);
  // The limit may exceed what the prior has, and a span can't give more than its size.
  const std::size_t used = std::min<std::size_t>(mostNumbers, prior.numbers.size());
  return Call(prior.form->distribution->keyword, prior.numbers.first(used));
}

// The data.

std::vector<int> IncludedCharacters(const ModelInfo& model) {
  // In the order of the data matrix. The digest and the places in the notes both depend on it.
  std::vector<int> included;
  for (int c = 0; c < characters.numChar; ++c) {
    const bool isExcluded = characters.charInfo[c].isExcluded;
    if (!isExcluded && characters.DivisionOf(c) == model.division) included.push_back(c);
  }
  return included;
}

std::string CharactersOf(const ModelInfo& model) {
  const std::vector<int> included = IncludedCharacters(model);
  Digest digest;
  // RNA counts as DNA: the same entries under either type give the same digest.
  digest.Add(model.dataType == RNA ? DNA : model.dataType);
  for (const int c : included) {
    // Two characters with the same entries still differ if they allow different numbers of states,
    // so these numbers go in ahead of the entries.
    if (model.dataType == STANDARD) digest.Add(characters.charInfo[c].numStates);
  }
  for (int taxon = 0; taxon < taxa.numTaxa; ++taxon) {
    if (taxa.taxaInfo[taxon].isDeleted) continue;
    // Taxon by taxon, so a change in the order of the taxa changes the digest.
    for (const int c : included) digest.Add(characters.Entry(taxon, c));
  }
  return Format("%zu with content %s", included.size(), digest.Text().c_str());
}

// Texts for some of a division's characters. Their places count from 1, without those left out.
template <class Describe>
std::string ForCharacters(const ModelInfo& model, Describe describe) {
  // The callback runs once for each included character, in order, even where its text turns out
  // empty. Pairs and DataBreaks rely on this, since they carry state from one call to the next.
  Texts texts;
  int place = 0;
  for (const int c : IncludedCharacters(model)) {
    const std::string text = describe(c, ++place);
    if (!text.empty()) texts.push_back(text);
  }
  return Joined(texts);
}

std::string CharacterTypes(const ModelInfo& model) {
  // Indexed by the ordering of a character. The first name is empty, so such characters leave no
  // entry; others read like 3=Ordered.
  static constexpr std::array<const char*, 4> kNames = {"", "Ordered", "Dollo", "Irreversible"};
  return ForCharacters(model, [](int c, int place) {
    const char* const name = kNames[characters.charInfo[c].ordering];
    return *name == '\0' ? "" : std::to_string(place) + "=" + name;
  });
}

std::string Pairs(const ModelInfo& model) {
  // Holds the place of the first character seen with each expandedId. Places start at 1, so 0
  // means that none has come yet. If the characters at places 3 and 9 share an id, the first call
  // stores 3 and the second one writes 3:9.
  std::vector<int> partner(characters.numChar + 1);
  return ForCharacters(model, [&partner](int c, int place) {
    int& first = partner[characters.charInfo[c].expandedId];
    if (first != 0) return Format("%d:%d", first, place);
    first = place;
    return std::string();
  });
}

// A break counts wherever it lies between two characters.
std::string DataBreaks(const ModelInfo& model) {
  int last = 0;
  return ForCharacters(model, [&last](int c, int place) {
    const auto from = characters.charInfo.begin();
    // The range runs from the previous included character up to the one before this, so breaks
    // after excluded characters count too. With 0 and 4 included and a break after 2, the second
    // character finds it and writes 1, the place ahead of the break. A break before the first
    // included character separates nothing.
    const bool isBroken =
        std::any_of(from + last, from + c, [](const CharInfo& info) { return info.breakAfter; });
    last = c;
    return isBroken && place > 1 ? std::to_string(place - 1) : "";
  });
}

void DescribeData(const ModelInfo& model, const std::string& suffix, Notes& notes) {
  notes.Add("characters" + suffix, CharactersOf(model));
  if (model.dataType == STANDARD) notes.Add("ctype" + suffix, CharacterTypes(model));
  if (model.nucModelId == NUCMODEL_DOUBLET) notes.Add("pairs" + suffix, Pairs(model));
  if (model.correlation != nullptr) notes.Add("databreaks" + suffix, DataBreaks(model));
}

// The likelihood model.

struct DivisionSetting {
  // A row names a text member of the settings and the condition under which it matters. Where it
  // doesn't, no note is written, so a change to an idle setting doesn't show.
  const char* name;
  std::string ModelParams::*value;
  bool (*hasEffect)(const ModelParams& settings, const ModelInfo& model);
};
// Asks for the data type of the model. Some rows of the table below go by that of the settings
// instead.
bool IsNucleotideModel(const ModelInfo& model) {
  return model.dataType == DNA || model.dataType == RNA;
}
// The notes come out in the order of the rows. Several conditions exclude parsimony, which
// parsModelId marks.
constexpr auto kDivisionSettings = std::to_array<DivisionSetting>({
    {"parsmodel", &ModelParams::parsModel,
     [](const ModelParams&, const ModelInfo&) { return true; }},
    {"nucmodel", &ModelParams::nucModel,
     [](const ModelParams& s, const ModelInfo&) { return s.dataType == DNA || s.dataType == RNA; }},
    {"nst", &ModelParams::nst,
     [](const ModelParams&, const ModelInfo& m) { return !m.parsModelId && IsNucleotideModel(m); }},
    {"code", &ModelParams::geneticCode,
     [](const ModelParams& s, const ModelInfo&) {
       return s.nucModel == "Codon" || s.nucModel == "Protein";
     }},
    {"omegavar", &ModelParams::omegaVar,
     [](const ModelParams&, const ModelInfo& m) { return m.omega != nullptr; }},
    {"rates", &ModelParams::ratesModel,
     [](const ModelParams&, const ModelInfo& m) { return !m.parsModelId && m.omega == nullptr; }},
    {"covarion", &ModelParams::covarionModel,
     [](const ModelParams&, const ModelInfo& m) {
       return !m.parsModelId &&
              (m.dataType == PROTEIN || (IsNucleotideModel(m) && m.nucModelId == NUCMODEL_4BY4));
     }},
    {"coding", &ModelParams::coding,
     [](const ModelParams& s, const ModelInfo& m) {
       return !m.parsModelId && (s.dataType == RESTRICTION || s.dataType == STANDARD);
     }},
    {"ploidy", &ModelParams::ploidy,
     [](const ModelParams&, const ModelInfo& m) { return m.popSize != nullptr; }},
});

void DescribeLikelihood(const ModelParams& settings, const ModelInfo& model,
                        const std::string& suffix, Notes& notes) {
  for (const DivisionSetting& setting : kDivisionSettings) {
    if (setting.hasEffect(settings, model))
      notes.Add(setting.name + suffix, settings.*setting.value);
  }
  notes.Add("ngammacat" + suffix, model.numGammaCats);
  // Beta categories spread the state frequencies of binary characters, so their number matters
  // only where the division has such characters.
  const bool hasBeta =
      model.dataType == STANDARD && model.stateFreq != nullptr && model.stateFreq->hasBinaryStd;
  if (hasBeta) notes.Add("nbetacat" + suffix, model.numBetaCats);
  if (model.dataType == PROTEIN && !model.parsModelId) {
    // A fixed model is told by its name, a mixed one by the prior probabilities of the models.
    notes.Add("aamodelpr" + suffix, settings.aaModelPr == "Fixed"
                                        ? settings.aaModel
                                        : Call("Mixed", settings.aaModelPrProbs));
  }
}

// Trees.

// The included taxa in the set.
std::string TaxaIn(std::span<const BitsLong> set) {
  // Names rather than numbers, in the order of the taxa. A set whose taxa are all deleted reads as
  // none.
  Texts names;
  for (int i = 0; i < taxa.numTaxa; ++i) {
    if (!taxa.taxaInfo[i].isDeleted && IsBitSet(i, set)) names.push_back(taxa.taxaNames[i]);
  }
  return Joined(names);
}

// The constraint's own name is left out: it may be renamed without a change in the text. Only a
// partial one has a second set of taxa.
std::string ConstraintText(int i) {
  const std::string ofTaxa = TaxaIn(constraints.definedConstraint[i]);
  switch (constraints.definedConstraintsType[i]) {
    case PARTIAL_CONSTRAINT:
      return "partial(" + ofTaxa + " : " + TaxaIn(constraints.definedConstraintTwo[i]) + ")";
    case NEGATIVE_CONSTRAINT:
      return "negative(" + ofTaxa + ")";
    default:
      return "hard(" + ofTaxa + ")";
  }
}

std::string ActiveConstraints(const ModelParams& settings) {
  Texts texts;
  for (int i = 0; i < constraints.numDefinedConstraints(); ++i) {
    if (settings.activeConstraints[i]) texts.push_back(ConstraintText(i));
  }
  // Defining the same constraints in another order makes no difference.
  std::ranges::sort(texts);
  return Joined(texts);
}

// Takes the calibrations that set a date; the default branch would turn an unconstrained one into
// an exponential. Dates sorts those out beforehand.
std::string CalibrationText(const Calibration& calibration) {
  switch (calibration.prior) {
    case CALIB_FIXED:
      return Call("Fixed", std::array{calibration.age});
    case CALIB_UNIFORM:
      return Call("Uniform", std::array{calibration.min, calibration.max});
    default:
      return Call("Offsetexponential", std::array{calibration.offset, calibration.lambda});
  }
}

std::string Dates(const ModelParams& settings) {
  Texts texts;
  const auto add = [&texts](const std::string& dated, const Calibration& calibration) {
    if (calibration.prior == CALIB_UNCONSTRAINED) return;
    texts.push_back(dated + "=" + CalibrationText(calibration));
  };
  // A date belongs to a constraint by its taxa, as in hard(A B)=Uniform(1,2), and an inactive
  // constraint brings none.
  for (int i = 0; i < constraints.numDefinedConstraints(); ++i) {
    if (settings.activeConstraints[i]) add(ConstraintText(i), constraints.nodeCalibration[i]);
  }
  for (int i = 0; i < taxa.numTaxa; ++i) {
    if (!taxa.taxaInfo[i].isDeleted) add(taxa.taxaNames[i], taxa.tipCalibration[i]);
  }
  std::ranges::sort(texts);
  return Joined(texts);
}

// The same text for the same tree, however the user's file draws it.
std::string UserTreeText(int index, bool withLengths) {
  const PolyTreePtr tree = PrunedUserTree(index);
  if (tree == nullptr) return "none";
  // An unrooted tree can be drawn from any of its nodes. Moving the root to a fixed place and then
  // ordering the tips leaves one drawing for it.
  if (!tree->isRooted && MovePolyCalculationRoot(*tree, 0) != NO_ERROR) return "none";
  OrderTips(*tree);
  Texts texts(tree->nodes.size());
  // Children come before their parent in this order, so their texts are ready when the parent
  // joins them. Tips A, B and C may grow into (B,C) first and then into (A,(B,C)).
  for (const PolyNode* node : tree->allDownPass) {
    std::string& text = texts[node->memIndex];
    text = node->left == nullptr ? node->label : "(";
    for (const PolyNode* child = node->left; child != nullptr; child = child->sib) {
      text += texts[child->memIndex] + (child->sib == nullptr ? ")" : ",");
    }
    // The root has no branch above it, hence no length.
    if (withLengths && node != tree->root) text += "=" + Number(node->length);
  }
  return texts[tree->root->memIndex];
}

std::string TopologyText(const ModelParams& settings) {
  if (settings.topologyPr == "Constraints") return "Constraints " + ActiveConstraints(settings);
  if (settings.topologyPr != "Fixed") return settings.topologyPr;
  // Lengths are left to the note on branch lengths, so that trees with the same branching agree
  // here.
  return "Fixed " + UserTreeText(settings.topologyFix, NO);
}

void DescribeClockTree(const ModelParams& settings, const Param& brlens, const std::string& suffix,
                       Notes& notes) {
  const BinaryTree& tree = GetTree(brlens, 0, 0);
  const bool isCalibrated = settings.nodeAgePr == "Calibrated";
  notes.Add("nodeagepr" + suffix, isCalibrated ? "Calibrated " + Dates(settings) : "Unconstrained");
  // The prior of the tree's age is noted for the uniform clock alone, and not where the tree
  // already has a date for this node.
  if (settings.clockPrior == "Uniform" && !tree.root->left->isDated) {
    notes.Add("treeagepr" + suffix, PriorText(settings, kTreeAgePr));
  }
  if (settings.clockPrior == "Birthdeath") {
    notes.Add("sampleprob" + suffix, Number(settings.sampleProb));
    notes.Add("samplestrat" + suffix, settings.sampleStrat);
  }
}

std::string BrlensText(const ModelParams& settings) {
  const bool isClock = settings.brlensPr == "Clock";
  std::string kind = isClock ? "Clock:" + settings.clockPrior : settings.brlensPr;
  if (kind == "Unconstrained") return kind + ":" + PriorText(settings, kUnconstrainedPr);
  // Catches both Fixed and Clock:Fixed, which take their lengths from a tree of the user.
  if (!kind.ends_with("Fixed")) return kind;
  return kind + " " + UserTreeText(settings.brlensFix, YES);
}

std::string SpeciesOfTaxa() {
  Texts texts;
  for (int i = 0; i < taxa.numTaxa; ++i) {
    if (taxa.taxaInfo[i].isDeleted) continue;
    // The species appears by name, so its number within the partition doesn't matter.
    texts.push_back(taxa.taxaNames[i] + "=" +
                    taxa.speciesNameSets[taxa.speciespartitionNum].names[taxa.SpeciesOf(i)]);
  }
  return Joined(texts);
}

// The priors.

std::string StateFreqText(const Param& param) {
  const ModelParams& settings = SettingsOf(param);
  switch (param.paramId) {
    case kStateFreqDirichlet:
    case kStateFreqUser:
      // Keeps to the first nStates numbers, even if the prior holds more.
      return PriorText(settings, kStateFreqPr, settings.nStates);
    case kStateFreqEmpirical:
      return "Fixed(Empirical)";
    case kStateFreqEqual:
      return "Fixed(Equal)";
    default:
      return "Fixed";  // those of the amino-acid model
  }
}

std::string MultiplierText(const Param& param) {
  std::vector<KesFlt> numbers;
  for (const int division : param.relParts) numbers.push_back(modelParams[division].ratePrDir);
  // A single multiplier has nothing to vary against, so it is fixed whatever ratePr says.
  // Otherwise the numbers follow the order of the divisions that share the parameter.
  return param.nValues > 1 ? Call(SettingsOf(param).ratePr, numbers) : "Fixed";
}

// What the parameter takes from the settings of its divisions.
void DescribePrior(const Param& param, const std::string& suffix, Notes& notes) {
  const ModelParams& settings = SettingsOf(param);
  // Cases that return have said all there is. Those that break, like the clock rate after its
  // extra note, go on to the rows of priors at the end, as do state frequencies of standard data.
  switch (param.paramType) {
    case PARAM_STATEFREQ:
      if (settings.dataType != STANDARD)
        return notes.Add("statefreqpr" + suffix, StateFreqText(param));
      break;
    case PARAM_RATEMULT:
      return notes.Add("ratepr" + suffix, MultiplierText(param));
    case PARAM_TOPOLOGY:
      return notes.Add("topologypr" + suffix, TopologyText(settings));
    case PARAM_BRLENS:
      notes.Add("brlenspr" + suffix, BrlensText(settings));
      if (settings.brlensPr == "Clock") DescribeClockTree(settings, param, suffix, notes);
      return;
    case PARAM_CLOCKRATE:
      notes.Add("clockvarpr" + suffix, settings.clockVarPr);
      break;
    case PARAM_SPECIESTREE:
      notes.Add("popvarpr" + suffix, settings.popVarPr);
      return notes.Add("speciespartition" + suffix, SpeciesOfTaxa());
    default:
      break;
  }
  for (const PriorRow* row : PriorRowsOf(param)) {
    if (row->name.empty()) continue;  // no option sets it
    notes.Add(Lowered(std::string(row->name)) + suffix, PriorText(settings, *row));
  }
}

bool IsSampled(const Param& param) {
  const ModelParams& settings = SettingsOf(param);
  // Topology, branch lengths and population size are judged by their priors or ids, and four types
  // count as sampled without a condition. For the rest, printParam decides.
  switch (param.paramType) {
    case PARAM_TOPOLOGY:
      return settings.topologyPr != "Fixed";
    case PARAM_BRLENS:
      return param.paramId != kBrlensFixed && param.paramId != kBrlensClockFixed;
    case PARAM_POPSIZE:
      return !PriorOf(param).Is(kFixed);
    case PARAM_CPPEVENTS:
    case PARAM_TK02BRANCHRATES:
    case PARAM_IGRBRANCHLENS:
    case PARAM_SPECIESTREE:
      return true;
    default:
      return param.printParam;
  }
}

// Their names tell which divisions share them.
std::string SampledParameters() {
  Texts names;
  for (const Param& param : params) {
    if (IsSampled(param)) names.push_back(param.name);
  }
  return Joined(names);
}

// What stands in the files.

void DescribeReports(const Param& param, const std::string& suffix, Notes& notes) {
  const ModelParams& settings = SettingsOf(param);
  // A format changes only what the columns hold, so a parameter without columns needs no note on
  // it.
  if (!HasColumns(param)) return;
  if (param.paramType == PARAM_TRATIO) notes.Add("report tratio" + suffix, settings.tratioFormat);
  if (param.paramType == PARAM_REVMAT) notes.Add("report revmat" + suffix, settings.revmatFormat);
  if (param.paramType == PARAM_RATEMULT) {
    notes.Add("report ratemult" + suffix, settings.ratemultFormat);
  }
}

std::string TreeReports() {
  Texts texts;
  for (const Param* tree : PrintedTrees()) {
    texts.emplace_back(tree->paramType == PARAM_TOPOLOGY ? "Topology" : "Brlens");
  }
  return Joined(texts);
}

// What the command samples.

void DescribeRun(Notes& notes) {
  notes.Add("mcmc nruns", chainParams.numRuns);
  notes.Add("mcmc data", chainParams.runWithData ? "Yes" : "No");
  // The notes below concern stepping-stone sampling and are left out of an ordinary run.
  if (!chainParams.isSS) return;
  const StepSchedule schedule = MakeSchedule();
  notes.Add("ss nsteps", chainParams.numStepsSS);
  notes.Add("ss alpha", Number(chainParams.alphaSS));
  notes.Add("ss fromprior", chainParams.startFromPriorSS ? "Yes" : "No");
  notes.Add("ss samplefreq", chainParams.sampleFreq);
  notes.Add(kFirstStepNote, schedule.initial);
  notes.Add("number of generations in a step (ngen)", schedule.length);
  // The note holds the resulting number, so a fraction and a count that come to the same burn-in
  // agree.
  notes.Add("number of generations that each step discards (burninfrac, burnin)", schedule.burnin);
}

}  // namespace

std::vector<std::string> DescribeAnalysis() {
  Notes notes;
  DescribeRun(notes);
  // Divisions count from 0 inside the program and from 1 in the notes: 0 gives "in division 1".
  const auto suffix = [](int division) { return Format(" in division %d", division + 1); };
  for (const ModelInfo& model : modelSettings) {
    DescribeData(model, suffix(model.division), notes);
    DescribeLikelihood(modelParams[model.division], model, suffix(model.division), notes);
  }
  // By division: the names of parameters change with the divisions that share them.
  for (const Param& param : params) {
    // A parameter that divisions 1 and 3 share is described twice, with the same values under both
    // suffixes.
    for (const int division : param.relParts) {
      DescribePrior(param, suffix(division), notes);
      DescribeReports(param, suffix(division), notes);
    }
  }
  notes.Add("sampled parameters", SampledParameters());
  notes.Add("report tree", TreeReports());
  return notes.All();
}

}  // namespace kestrel
