/*
 * Prints the parameters of the current model and the trees of the chains. ShowParameters starts
 * with a table of parameters by division, then prints a block for each parameter, put together
 * from functions that return text; an empty string leaves a piece out, label included. Moves and
 * start values are described per chain: a comparison tells which chains agree, and ChainsToShow
 * picks those to list. The data come from globals such as params, moves and links, so DoShowParams
 * has the analysis ready before they are read.
 */
#include "kestrel/model_commands/parameter_display.hpp"

#include <algorithm>
#include <cmath>
#include <span>
#include <string>
#include <vector>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model/clock_rate_start.hpp"
#include "kestrel/model/parameter_types.hpp"
#include "kestrel/model_commands/display_lines.hpp"
#include "kestrel/model_commands/prior_lines.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/m10_sub_values.hpp"
#include "kestrel/records/move_records.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/trees/tree_comparison.hpp"
#include "kestrel/trees/tree_drawing.hpp"

namespace kestrel {
namespace {

using common::Format;

// Serves two purposes: the tolerance when values of two chains are compared, and the limit up to
// which a proposal probability counts as unused.
constexpr KesFlt kSameValue = 1e-6;
constexpr int kTextColumn = 25;
// An exclusive limit: an item is added to a line only if it ends at column 100 or before.
constexpr int kLineWidth = 101;

bool AreSame(KesFlt a, KesFlt b) { return AreDoublesEqual(a, b, kSameValue); }

// The table of parameters by division.

void ShowActiveParams() {
  const int numDivisions = characters.numCurrentDivisions;
  // 15 columns for the label and 3 for each division, as in the rows below: 18 for one division,
  // 27 for four.
  const std::string rule(numDivisions == 1 ? 18 : 15 + 3 * numDivisions, '-');
  PrintMessage("Active parameters: \n\n");
  if (numDivisions == 1) {
    PrintMessage("   Parameters\n");
  } else {
    PrintMessage("                    Partition(s)\n");
    std::string numbers;
    for (int division = 1; division <= numDivisions; ++division) {
      numbers += Format(" %2d", division);
    }
    PrintMessage("   Parameters     %s\n", numbers.c_str());
  }
  PrintMessage("   %s\n", rule.c_str());
  for (int type = 0; type < kParamTypes; ++type) {
    const std::vector<int>& row = links.activeParams[type];
    // -1 marks a division without a parameter of this type; a type that no division has gets no
    // row.
    if (std::ranges::all_of(row, [](int number) { return number == -1; })) continue;
    std::string numbers;
    for (const int number : row) numbers += number == -1 ? "  ." : Format(" %2d", number);
    PrintMessage("   %-15s%s\n", LabelOf(type), numbers.c_str());
  }
  PrintMessage("   %s\n\n", rule.c_str());
  if (numDivisions == 1) return;
  PrintMessage(
      "   Parameters can be linked or unlinked across partitions using 'link' and 'unlink'\n\n");
}

std::string Divisions(const Param& param) {
  std::vector<int> divisions = param.relParts;
  std::ranges::sort(divisions);
  const int count = static_cast<int>(divisions.size());
  if (count > 2 && count == characters.numCurrentDivisions) {
    return Line("            Partitions = ", "All");
  }
  std::string list;
  for (int i = 0; i < count; ++i) {
    // Divisions 0, 2 and 3 of five become "1, 3, and 4", while a pair gets a plain " and ".
    if (i > 0) list += count == 2 ? " and " : i + 1 < count ? ", " : ", and ";
    list += std::to_string(divisions[i] + 1);
  }
  return Line(count == 1 ? "            Partition  = " : "            Partitions = ", list);
}

// A text that goes on in the next line when it gets too wide.
class WrappedText {
 public:
  // Doesn't wrap by itself: callers compare Column() with the line width first. The width may
  // differ from the text's length.
  void Add(const std::string& text, int width) {
    text_ += text;
    column_ += width;
  }
  void Add(const std::string& text) { Add(text, static_cast<int>(text.size())); }
  int Column() const { return column_; }
  void Wrap(const std::string& end = "") {
    text_ += end + "\n" + Indentation();
    column_ = kStart;
  }
  const std::string& Text() const { return text_; }

 private:
  static std::string Indentation() { return settings.spacer + std::string(kTextColumn, ' '); }

  // Must stay declared before column_, which starts from it: members are initialised in the order
  // of their declaration.
  const int kStart = static_cast<int>(Indentation().size());
  std::string text_;
  int column_ = kStart;
};

std::string SubParams(const Param& param) {
  const std::vector<Param*>& subParams = param.subParams;
  if (subParams.empty()) return "";
  WrappedText list;
  list.Add(subParams[0]->name);
  for (std::size_t i = 1; i < subParams.size(); ++i) {
    const std::string& name = subParams[i]->name;
    const int length = static_cast<int>(name.size());
    const bool isLast = i + 1 == subParams.size();
    const std::string separator = isLast ? " and " : ", ";
    const int column = list.Column() + static_cast<int>(separator.size());
    if (column + length < kLineWidth) {
      list.Add(separator);
    } else if (!isLast || column < kLineWidth) {
      // The separator ends the full line and the name starts the next. For the last name this
      // needs room for " and ": from column 95 it ends at 100 and stays, from 97 it would end at
      // 102, so "and" moves down with the name.
      list.Wrap(separator);
    } else {
      list.Wrap();
      list.Add("and ");
    }
    list.Add(name);
  }
  return Line(subParams.size() == 1 ? "            Subparam.  = " : "            Subparams  = ",
              list.Text());
}

// The proposals for a parameter.

std::vector<const McmcMove*> MovesOf(const Param& param) {
  std::vector<const McmcMove*> own;
  for (const std::unique_ptr<McmcMove>& move : moves) {
    if (move->parm == &param) own.push_back(move.get());
  }
  return own;
}

// Adds an item to a list, in the next line if this one is full.
void AddItem(const std::string& item, int width, WrappedText& list) {
  if (!list.Text().empty()) {
    if (list.Column() + 2 + width < kLineWidth) {
      list.Add(", ");
    } else {
      list.Wrap(", ");
    }
  }
  list.Add(item, width);
}

std::string UsedMoves(const Param& param, int chain) {
  WrappedText list;
  for (const McmcMove* move : MovesOf(param)) {
    const KesFlt probability = move->chains[chain].relProposalProb;
    if (probability <= kSameValue) continue;
    // Must follow the check above, as log10 of zero is minus infinity and has no int value. The 12
    // covers the fixed characters and a one-digit probability with a column to spare; 15.0 adds
    // int(1.17) = 1 for its second digit.
    const int width =
        12 + static_cast<int>(move->name.size()) + static_cast<int>(std::log10(probability));
    AddItem(Format("%s <prob %.1f>", move->name.c_str(), probability), width, list);
  }
  if (!list.Text().empty()) return list.Text();
  if (param.paramType != PARAM_BRLENS) return "WARNING! No moves -- param. fixed to startvals";
  // For branch lengths without moves of their own, the reader is sent to the first parameter with
  // the same tree index. The search can't fail, because param is itself an element of params.
  const auto topology = std::ranges::find(params, param.treeIndex, &Param::treeIndex);
  return "For moves, see param. '" + topology->name + "'";
}

std::string MoveLines(const Param& param) {
  const std::vector<const McmcMove*> own = MovesOf(param);
  const SameChains same = [&own](int a, int b) {
    // Two chains agree if each move has the same probability in both. For a parameter without
    // moves all chains agree.
    return std::ranges::all_of(own, [a, b](const McmcMove* move) {
      return AreSame(move->chains[a].relProposalProb, move->chains[b].relProposalProb);
    });
  };
  std::string text;
  for (const auto& [chain, name] : ChainsToShow(same)) {
    text += Line(text.empty() ? "            Moves      = " : "",
                 UsedMoves(param, chain) + (name.empty() ? "" : " " + name));
  }
  return text;
}

std::string UnusedMoves(const Param& param) {
  WrappedText list;
  for (const McmcMove* move : MovesOf(param)) {
    const bool isUsed = std::ranges::any_of(
        move->chains, [](const ChainMove& chain) { return chain.relProposalProb > kSameValue; });
    const std::string name = move->moveType->abbreviation;
    if (!isUsed) AddItem(name, static_cast<int>(name.size()), list);
  }
  return list.Text().empty() ? "" : Line("            Not used   = ", list.Text());
}

// The start values.

std::string StartLines(const std::vector<ShownChain>& chains,
                       const std::function<std::string(int)>& describe) {
  std::string text;
  // Later lines get an empty label, so only the first carries the heading. A chain with an empty
  // name adds nothing after its description.
  for (const auto& [chain, name] : chains) {
    text += Line(text.empty() ? "            Startvals  = " : "",
                 describe(chain) + (name.empty() ? "" : "  " + name));
  }
  return text;
}

bool HasTree(const Param& param) {
  return param.paramType == PARAM_TOPOLOGY || param.paramType == PARAM_BRLENS ||
         param.paramType == PARAM_SPECIESTREE;
}

std::string StartTrees(const Param& param) {
  const SameChains same = [&param](int a, int b) {
    const auto areSame = param.paramType == PARAM_TOPOLOGY ? AreTopologiesSame : AreTreesSame;
    return areSame(GetTree(param, a, 0), GetTree(param, b, 0));
  };
  return StartLines(ChainsToShow(same, Merging::kRuns),
                    [&param](int chain) { return "tree '" + GetTree(param, chain, 0).name + "'"; });
}

bool HasOmegaClasses(const Param& param) {
  // Relies on the order of the ids: those from kOmegaNy98 on have classes, and those from
  // kOmegaM10 on are read as M10.
  return param.paramType == PARAM_OMEGA && param.paramId >= kOmegaNy98;
}

// Without what follows from them. Classes of omegas come with the shapes of their distributions and
// the frequencies.
std::vector<KesFlt> ShownNumbers(const Param& param, int chain) {
  const std::span<const KesFlt> values = GetParamVals(param, chain, 0);
  const std::span<const KesFlt> subValues = GetParamSubVals(param, chain, 0);
  std::vector<KesFlt> numbers(values.begin(), values.end());
  const auto add = [&numbers](std::span<const KesFlt> more) {
    numbers.insert(numbers.end(), more.begin(), more.end());
  };
  // For data other than STANDARD the frequencies are in the sub values, so these replace the
  // values and aren't added to them.
  if (param.paramType == PARAM_STATEFREQ && SettingsOf(param).dataType != STANDARD) {
    numbers.clear();
    add(subValues);
  } else if (HasOmegaClasses(param) && param.paramId >= kOmegaM10) {
    const M10SubValues m10(subValues);
    add(m10.shapes);
    add(m10.freqs);
  } else if (HasOmegaClasses(param)) {
    // Only ids below kOmegaM10 get here, because the branch above is tried first. span::first
    // needs at least three sub values.
    add(subValues.first(3));
  }
  return numbers;
}

std::string StartValues(const Param& param) {
  const SameChains same = [&param](int a, int b) {
    return std::ranges::equal(ShownNumbers(param, a), ShownNumbers(param, b), AreSame);
  };
  const bool isOmega = HasOmegaClasses(param);
  const auto chains = ChainsToShow(same, isOmega ? Merging::kNothing : Merging::kRunsAndChains);
  return StartLines(chains, [&param, isOmega](int chain) {
    const std::vector<KesFlt> numbers = ShownNumbers(param, chain);
    // One column further than the label is wide, to stand under the first number after the
    // bracket.
    const std::string indentation = settings.spacer + std::string(kTextColumn + 1, ' ');
    std::string text;
    for (std::size_t i = 0; i < numbers.size(); ++i) {
      if (i > 0) text += ",";
      // Breaks before the 11th number, the 21st and so on, so 20 frequencies take two lines. Omega
      // classes stay on one line.
      if (i > 0 && i % 10 == 0 && !isOmega) text += "\n" + indentation;
      text += Format("%.3f", numbers[i]);
    }
    return "(" + text + ")";
  });
}

void CheckClockRates() {
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
    if (UpdateClockRate(chain, -1.0) == NO_ERROR) continue;
    // Chains are numbered across the runs: with 4 chains a run, chain 6 is reported as run 1,
    // chain 2, both counted from 0.
    KestrelPrint(
        "%s            Warning: There is no appropriate clock rate that would satisfy all "
        "calibrated trees for run:%d chain%d. Some of calibration, trees or clockprior needs to be "
        "changed. ",
        settings.spacer, chain / chainParams.numChains, chain % chainParams.numChains);
  }
}

std::string DescribeStart(const Param& param) {
  if (HasTree(param)) return StartTrees(param);
  // A parameter that isn't printed gets no start values, apart from the population size.
  if (!param.printParam && param.paramType != PARAM_POPSIZE) return "";
  return StartValues(param);
}

std::string Describe(const Param& param) {
  std::string text = Line("            Type       = ", param.paramTypeName);
  // The omegas of M10 have a longer story.
  const bool isStory = param.paramType == PARAM_OMEGA && param.paramId >= kOmegaM10;
  std::string label = isStory ? "" : "            Prior      = ";
  for (const std::string& line : PriorLines(param)) {
    text += Line(label, line);
    label.clear();
  }
  if (characters.numCurrentDivisions > 1) text += Divisions(param);
  return text + SubParams(param);
}

}  // namespace

Status DoShowParams() {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before model parameters can be shown\n");
  }
  // Changed settings leave the analysis out of date, and params must match them before it is
  // listed.
  if (EnsureAnalysis() != NO_ERROR) return ERROR;
  ShowParameters(YES, YES, YES);
  return NO_ERROR;
}

void ShowParameters(bool showStartVals, bool showMoves, bool showNotUsed) {
  ShowActiveParams();
  for (const Param& param : params) {
    std::string text = Describe(param);
    // Topologies and branch lengths get their moves listed even when printParam is off.
    if (param.printParam || param.paramType == PARAM_TOPOLOGY || param.paramType == PARAM_BRLENS) {
      if (showMoves) text += MoveLines(param);
      if (showNotUsed) text += UnusedMoves(param);
    }
    PrintMessage("%4d --  Parameter  = %s\n%s", param.index + 1, param.name.c_str(), text.c_str());
    if (showStartVals) {
      if (param.paramType == PARAM_CLOCKRATE && param.printParam) CheckClockRates();
      // The text holds names, which could contain a '%', so it is passed as an argument and not as
      // the format.
      KestrelPrint("%s", DescribeStart(param).c_str());
    }
    KestrelPrint("\n");
  }
}

Status DoShowMcmcTrees() {
  // Without a matrix the setup is skipped and the command goes on, whereas DoShowParams refuses.
  if (characters.defMatrix && EnsureAnalysis() != NO_ERROR) return ERROR;
  for (int chain = 0; chain < chainStates.numGlobalChains; ++chain) {
    for (int i = 0; i < numTrees(); ++i) {
      const BinaryTree& tree = GetTreeFromIndex(i, chain, 0);
      KestrelPrint("\n   Tree '%s' [%s]:\n\n", tree.name.c_str(),
                   tree.isRooted ? "rooted" : "unrooted");
      ShowTree(tree);
      KestrelPrint("\n");
    }
  }
  return NO_ERROR;
}

}  // namespace kestrel
