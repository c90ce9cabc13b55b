/*
 * Writes trees as bracketed text, with branch lengths and bracketed comments as needed. Newick
 * does the walk for all the public functions; they differ in the `describe` function they pass,
 * which turns a node into the text behind it. Values are looked up by node index in the arrays of
 * a chain's state, so the tree's indices must match those arrays. For unrooted trees, some callers
 * also pass the root tip as a last basal branch.
 */
#include "kestrel/trees/newick_writer.hpp"

#include <vector>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/records/model_info.hpp"

namespace kestrel {
namespace {

using common::Format;

// The subtree of `top`. `describe` gives what follows a tip's number or a closing bracket;
// `lastBranch` stands before the outermost one.
template <class Describe>
std::string Newick(const TreeNode& top, const std::string& lastBranch, Describe describe) {
  std::string text;
  const TreeNode* node = &top;
  while (true) {
    // Goes down to the leftmost tip, with one opening bracket for each level. A loop instead of
    // recursion keeps the stack small for deep trees.
    for (; node->left != nullptr; node = node->left) text += '(';
    text += std::to_string(node->index + 1);
    text += describe(*node);
    // After a right child its ancestor is complete, so brackets close until the node is a left
    // child or the top. In ((3,1),4,2), tip 1 closes the inner clade; tip 4 reaches the top, where
    // ",2" goes in before the last bracket.
    while (node != &top && node == node->anc->right) {
      node = node->anc;
      if (node == &top) text += lastBranch;
      text += ')';
      text += describe(*node);
    }
    if (node == &top) return text;
    node = node->anc->right;
    text += ',';
  }
}

// The root's child has no branch of its own.
bool IsTop(const TreeNode& node) { return node.anc != nullptr && node.anc->anc == nullptr; }

std::string LengthText(KesFlt length) { return ':' + KsPrintNum(length); }

std::string ValueComment(char kind, const std::string& name, KesFlt value) {
  return Format("[&%c %s %s]", kind, name.c_str(), KsPrintNum(value).c_str());
}

std::string EventsComment(const std::string& name, const BranchEvents& events, bool printAll) {
  std::string text = Format("[&E %s %d", name.c_str(), static_cast<int>(events.size()));
  if (printAll && !events.empty()) {
    // Opens the list before the first event and becomes a comma after it, as in "[&E Cppevents 2:
    // (0.250 2.000,0.500 0.500)]".
    const char* separator = ": (";
    for (const CppEvent& event : events) {
      text += separator + KsPrintNum(event.position) + ' ' + KsPrintNum(event.rateMult);
      separator = ",";
    }
    text += ')';
  }
  return text + ']';
}

// The relaxed-clock values of a tree's branches in a state.
class ClockComments {
 public:
  // For other parameters, and for branch lengths without clocks, the list stays empty and both
  // functions below return empty text. The entries point into `param` and `state`, which have to
  // outlive this object.
  ClockComments(const Param& param, const ChainState& state) {
    if (param.paramType != PARAM_BRLENS) return;
    for (const Param* clock : param.subParams) {
      clocks_.push_back({&clock->name, clock->paramType == PARAM_CPPEVENTS, state.SubValues(*clock),
                         state.Events(*clock)});
    }
  }

  // For samples: the number of events, and always the value.
  std::string Summary(int index) const {
    std::string text;
    for (const Clock& clock : clocks_) {
      // `events` is read for clocks that have events and no others.
      if (clock.hasEvents) text += EventsComment(*clock.name, clock.events[index], NO);
      text += ValueComment('B', *clock.name, clock.values[index]);
    }
    return text;
  }

  // For checkpoints: events or the value.
  std::string All(int index, bool printAll) const {
    std::string text;
    for (const Clock& clock : clocks_) {
      text += clock.hasEvents ? EventsComment(*clock.name, clock.events[index], printAll)
                              : ValueComment('B', *clock.name, clock.values[index]);
    }
    return text;
  }

 private:
  struct Clock {
    const std::string* name;
    bool hasEvents;
    std::span<const KesFlt> values;
    std::span<const BranchEvents> events;
  };
  std::vector<Clock> clocks_;
};

// The population sizes of a species tree, when each branch has its own.
const Param* PopSizesOf(const Param& param) {
  if (param.paramType != PARAM_SPECIESTREE) return nullptr;
  const Param* popSize = modelSettings[param.relParts[0]].popSize;
  // A single value would be shared by the whole tree, so there is nothing to write per branch.
  return popSize != nullptr && popSize->nValues > 1 ? popSize : nullptr;
}

}  // namespace

std::string TreeText(const Param& param, const ChainState& state, const TreeNode* node,
                     bool showBrlens, bool isRooted) {
  const ClockComments clocks(param, state);
  const Param* popSize = PopSizesOf(param);
  const auto describe = [&](const TreeNode& p) {
    std::string text;
    // The top has no branch in the text, so it gets neither length nor clock values. It does get a
    // population size, which follows the last bracket.
    if (!IsTop(p)) {
      if (showBrlens) text += LengthText(p.length);
      text += clocks.Summary(p.index);
    }
    if (popSize != nullptr) {
      const KesFlt size = state.Values(*popSize)[p.index];
      text += ValueComment('N', popSize->name, size);
    }
    return text;
  };
  std::string rootTip;
  // The branch between the top and the root tip is stored with the top, so its length is written
  // behind the root tip. For a node further down the root tip is left out, as the text then covers
  // a part of the tree.
  if (!isRooted && IsTop(*node)) {
    rootTip = ',' + std::to_string(node->anc->index + 1);
    if (showBrlens) rootTip += LengthText(node->length);
  }
  return Newick(*node, rootTip, describe);
}

std::string EventTreeText(const TreeNode* node, const ChainState& state, const Param& param,
                          bool printAll) {
  const ClockComments clocks(param, state);
  // No last branch is passed, so an unrooted tree's root tip doesn't appear in this text.
  return Newick(*node, "", [&](const TreeNode& p) {
    return IsTop(p) ? "" : LengthText(p.length) + clocks.All(p.index, printAll);
  });
}

void WriteEventTree(const TreeNode* node, const ChainState& state, const Param& param) {
  const std::span<const KesFlt> lengths = state.SubValues(param);
  // Without values of its own, the parameter's branch values also serve for the ancestors.
  const std::span<const KesFlt> values = param.nValues > 0 ? state.Values(param) : lengths;
  const std::span<const BranchEvents> events = state.Events(param);
  const std::string text = Newick(*node, "", [&](const TreeNode& p) {
    if (IsTop(p)) return std::string();
    std::string description = LengthText(p.length);
    if (!events.empty()) description += EventsComment(param.name, events[p.index], YES);
    // The mean of the branch's own value and the one at its ancestor: 0 at a tip and 3 above it
    // give 1.5. The top has returned by now, so the ancestor is a node of the text.
    const KesFlt mean = (lengths[p.index] + values[p.anc->index]) / 2.0;
    return description + ValueComment('B', param.name, mean);
  });
  KestrelPrintf(stdout, "%s", text.c_str());
}

void WriteEvolTree(const TreeNode* node, const ChainState& state, const Param& param) {
  const std::span<const KesFlt> lengths = state.SubValues(param);
  // The lengths come from the parameter, not from the nodes, so the same tree can be written with
  // the branch lengths of a clock.
  const std::string text = Newick(
      *node, "", [&](const TreeNode& p) { return IsTop(p) ? "" : LengthText(lengths[p.index]); });
  KestrelPrintf(stdout, "%s", text.c_str());
}

void WriteTopologyToFile(std::FILE* file, const TreeNode* node, bool isRooted) {
  // The root tip is added just when the text starts at the root's child; a smaller subtree is
  // written without it.
  const bool addRoot = !isRooted && IsTop(*node);
  const std::string rootTip = addRoot ? ',' + std::to_string(node->anc->index + 1) : "";
  const std::string text = Newick(*node, rootTip, [](const TreeNode& /*p*/) { return ""; });
  KestrelPrintf(file, "%s", text.c_str());
}

}  // namespace kestrel
