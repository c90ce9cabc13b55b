/*
 * Turns the state of a chain into the header and rows of a table of samples. InitPrintParams
 * builds groups of columns, each with fixed names and a function that makes the texts for a given
 * state. SampleHeader joins the names and SampleRow calls the functions, both in the order of the
 * groups, so they must be given the same ones. The functions refer to the entries of params and to
 * the division engines, which must therefore outlive the groups and stay in place.
 */
#include "kestrel/samples/sample_columns.hpp"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numeric>
#include <string_view>

#include "common/format.hpp"
#include "kestrel/base/growth_functions.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/likelihood/division_engine.hpp"
#include "kestrel/model/parameter_table.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/records/m10_sub_values.hpp"
#include "kestrel/trees/binary_tree.hpp"

namespace kestrel {
namespace {

using Texts = std::vector<std::string>;

template <class Values>
Texts TextsOf(const Values& values) {
  Texts texts;
  for (const KesFlt value : values) texts.push_back(KsPrintNum(value));
  return texts;
}

void Append(Texts& texts, const Texts& more) {
  texts.insert(texts.end(), more.begin(), more.end());
}

// Works on a copy, since the values may be a view of the chain's state, which printing must not
// change.
std::vector<KesFlt> DividedBy(std::span<const KesFlt> values, KesFlt divisor) {
  std::vector<KesFlt> quotients(values.begin(), values.end());
  for (KesFlt& value : quotients) value /= divisor;
  return quotients;
}

KesFlt Sum(std::span<const KesFlt> values) {
  return std::accumulate(values.begin(), values.end(), KesFlt{0.0});
}

// Gives either the ratio itself or the two shares that add up to 1: a kappa of 4 becomes 0.8 and
// 0.2.
Texts TratioTexts(const Param& param, const ChainState& state) {
  const KesFlt kappa = state.Values(param)[0];
  if (SettingsOf(param).tratioFormat == "Ratio") return {KsPrintNum(kappa)};
  return TextsOf(std::array{kappa / (1.0 + kappa), 1.0 / (1.0 + kappa)});
}

Texts RevMatTexts(const Param& param, const ChainState& state) {
  const bool isRatio = SettingsOf(param).revmatFormat == "Ratio";
  const std::span<const KesFlt> rates = state.Values(param);
  // As ratios the rates are relative to the last one, which is then 1; otherwise dividing by 1.0
  // leaves them as they are.
  Texts texts = TextsOf(DividedBy(rates, isRatio ? rates.back() : 1.0));
  if (param.paramId == kRevmatMixed) {
    // The fixed extent requires exactly six values. Two more columns are derived from them.
    const std::span<const int, 6> groups(state.IntValues(param));
    texts.push_back(std::to_string(FromGrowthFxnToIndex(groups)));
    texts.push_back(std::to_string(GetKFromGrowthFxn(groups)));
  }
  return texts;
}

Texts OmegaTexts(const Param& param, const ChainState& state) {
  Texts texts = TextsOf(state.Values(param));
  // Both tests are open upwards, so the one for M10 has to come first, or its ids could end in the
  // branch for Ny98.
  if (param.paramId >= kOmegaM10) {
    const M10SubValues m10(state.SubValues(param));
    Append(texts, TextsOf(m10.shapes));
    Append(texts, TextsOf(m10.freqs));
  } else if (param.paramId >= kOmegaNy98) {
    // Just the first three are printed, and there must be at least that many.
    Append(texts, TextsOf(state.SubValues(param).first(3)));
  }
  return texts;
}

Texts StateFreqTexts(const Param& param, const ChainState& state) {
  if (SettingsOf(param).dataType != STANDARD) return TextsOf(state.SubValues(param));
  Texts texts = TextsOf(state.Values(param));
  // For STANDARD data the frequencies of all entries lie in one array; each entry knows where its
  // part begins and how many states it has.
  for (const MultistateFreqs& freqs : param.sympi) {
    Append(texts, TextsOf(state.StdStateFreqs(param).subspan(freqs.offset, freqs.numStates)));
  }
  return texts;
}

Texts RateMultTexts(const Param& param, const ChainState& state) {
  const std::span<const KesFlt> rates = state.Values(param);
  const std::string& format = SettingsOf(param).ratemultFormat;
  // Rates 2 and 6 become 1 and 3 as "Ratio", 0.25 and 0.75 as "Dirichlet", and stay 2 and 6 in any
  // other format.
  if (format == "Ratio") return TextsOf(DividedBy(rates, rates[0]));
  if (format == "Dirichlet") return TextsOf(DividedBy(rates, Sum(rates)));
  return TextsOf(rates);
}

Texts ParamTexts(const Param& param, const ChainState& state) {
  switch (param.paramType) {
    case PARAM_TRATIO:
      return TratioTexts(param, state);
    case PARAM_REVMAT:
      return RevMatTexts(param, state);
    case PARAM_OMEGA:
      return OmegaTexts(param, state);
    case PARAM_STATEFREQ:
      return StateFreqTexts(param, state);
    case PARAM_RATEMULT:
      return RateMultTexts(param, state);
    case PARAM_AAMODEL:
      // Held as a floating-point value but printed as a whole number.
      return {std::to_string(static_cast<int>(state.Values(param)[0]))};
    default:
      return TextsOf(state.Values(param));
  }
}

SampleColumns TreeSize(const Param& brlens) {
  const std::string suffix = FillRelPartsString(brlens);
  // Asked just once, when the columns are set up, because the names can't change from row to row.
  // A rooted tree gets two columns, its depth before its length, and later states must have the
  // same kind of tree.
  if (!CurrentState(0).Tree(brlens).isRooted) {
    return {{"TL" + suffix}, [&brlens](const ChainState& state) {
              return TextsOf(std::array{TreeLen(state.Tree(brlens))});
            }};
  }
  return {{"TH" + suffix, "TL" + suffix}, [&brlens](const ChainState& state) {
            const BinaryTree& tree = state.Tree(brlens);
            return TextsOf(std::array{tree.root->left->nodeDepth, TreeLen(tree)});
          }};
}

// Adds up the events of the single branches. The sum is a whole number and needs no KsPrintNum.
SampleColumns NumberOfEvents(const Param& cppEvents) {
  return {{"n_CPP" + FillRelPartsString(cppEvents)}, [&cppEvents](const ChainState& state) {
            std::size_t count = 0;
            for (const BranchEvents& events : state.Events(cppEvents)) count += events.size();
            return Texts{std::to_string(count)};
          }};
}

// An engine without anything for this report gives no names; SampleRow then passes over the group
// without calling its function.
SampleColumns SiteValues(DivisionEngine& engine, SiteReport report) {
  return {engine.ReportNames(report), [&engine, report](const ChainState& state) {
            std::vector<KesFlt> values;
            engine.AddReportValues(report, state, values);
            return TextsOf(values);
          }};
}

// The lowest double, rounded for printing, is one that the readers of the file don't know.
constexpr KesFlt kLowestLnL = -1e308;

// Looks at the text because the groups hand over nothing else. "-inf" is found as well.
bool IsFinite(std::string_view number) {
  return number.find("nan") == std::string_view::npos &&
         number.find("inf") == std::string_view::npos;
}

}  // namespace

// Branch lengths are left out because InitPrintParams gives them columns for the size of the tree
// instead.
bool HasColumns(const Param& param) {
  return param.printParam && param.paramType != PARAM_TOPOLOGY && param.paramType != PARAM_BRLENS &&
         param.paramType != PARAM_SPECIESTREE;
}

std::vector<SampleColumns> InitPrintParams() {
  std::vector<SampleColumns> columns;
  // The order of these loops is the order of the columns in the file. Tree sizes and numbers of
  // events are added whatever printParam says.
  for (const Param& param : params) {
    if (param.paramType == PARAM_BRLENS) columns.push_back(TreeSize(param));
  }
  for (const Param& param : params) {
    if (param.paramType == PARAM_CPPEVENTS) columns.push_back(NumberOfEvents(param));
  }
  for (const Param& param : params) {
    if (!HasColumns(param)) continue;
    columns.push_back({param.paramHeader,
                       [&param](const ChainState& state) { return ParamTexts(param, state); }});
  }
  // The report is the outer loop, so the columns of one report stand together for all divisions.
  for (const SiteReport report : {SiteReport::kSiteRates, SiteReport::kPosSel,
                                  SiteReport::kSiteOmegas, SiteReport::kAncStates}) {
    for (const auto& engine : divisionEngines) columns.push_back(SiteValues(*engine, report));
  }
  return columns;
}

std::string SampleHeader(const std::vector<SampleColumns>& columns) {
  // These two names belong to the values that SampleRow writes itself, ahead of the groups.
  std::string text = "Gen\tLnL";
  for (const SampleColumns& group : columns) {
    for (const std::string& name : group.names) text += '\t' + name;
  }
  return text + '\n';
}

// Builds the row separately and adds it to text only once every value has passed, so after an
// error text is unchanged and has no partial row.
Status SampleRow(const std::vector<SampleColumns>& columns, int generation, const ChainState& state,
                 KesFlt lnL, std::string& text) {
  std::string row =
      common::Format("%d\t%s", generation, KsPrintNum(std::max(lnL, kLowestLnL)).c_str());
  // Tests lnL itself, since minus infinity has already been raised to -1e308 in the row and would
  // go unnoticed there.
  if (!std::isfinite(lnL)) return Refuse("The log likelihood is not a finite number\n");
  for (const SampleColumns& group : columns) {
    if (group.names.empty()) continue;
    const Texts values = group.values(state);
    // One text too few or too many would shift all later values under the wrong names.
    assert(values.size() == group.names.size());
    for (std::size_t i = 0; i < values.size(); ++i) {
      if (!IsFinite(values[i])) {
        return Refuse("The value of %s is not a finite number\n", group.names[i].c_str());
      }
      row += '\t' + values[i];
    }
  }
  text += row + '\n';
  return NO_ERROR;
}

// Prints each value as a pair, fetched with 0 and with 1 as the last argument, so that the two can
// be compared. The values come first, marked "hyper", then the sub values.
void PrintParamValues(const Param* param, int slot, const char* label) {
  if (param == nullptr) {
    PrintMessage("%s = NULL\n", label);
  } else {
    for (int i = 0; i < param->nValues; ++i) {
      PrintMessage("hyper [%s] = (%f %f)\n", label, GetParamVals(*param, slot, 0)[i],
                   GetParamVals(*param, slot, 1)[i]);
    }
    for (int i = 0; i < param->nSubValues; ++i) {
      PrintMessage("%s = (%f %f)\n", label, GetParamSubVals(*param, slot, 0)[i],
                   GetParamSubVals(*param, slot, 1)[i]);
    }
  }
  KestrelPrint("\n\n");
}

}  // namespace kestrel
