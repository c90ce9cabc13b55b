/*
 * Makes a polytomous tree binary by putting new nodes above random pairs of children until the
 * tree has its full number of nodes. Constraints still undecided are kept in a list that only
 * shrinks: CheckNodes first drops those settled by the given nodes, then each join drops those
 * settled by its new node. Every join renews the passes, from which the next polytomy is picked.
 */
#include "kestrel/trees/random_resolution.hpp"

#include <algorithm>
#include <vector>

#include "kestrel/trees/polytomous_edits.hpp"
#include "kestrel/trees/polytomous_tree.hpp"
#include "kestrel/trees/tree_constraints.hpp"

namespace kestrel {
namespace {

class Resolution {
 public:
  Resolution(const BinaryTree* tree, PolyTree& poly, Seed& seed, bool isRooted)
      : poly_(poly), seed_(seed), isRooted_(isRooted) {
    GetPolyDownPass(poly);
    for (PolyNode* node : poly.intDownPass) node->x = static_cast<int>(Candidates(*node).size());
    if (tree == nullptr) return;
    active_ = OtherConstraints(*tree);
    // Splits serve only to test constraints, so without any the space isn't made.
    if (!active_.empty()) AllocatePolyTreePartitions(poly);
  }

  // Drops the constraints that the nodes decide. ERROR when one of them is broken.
  Status CheckNodes() {
    for (PolyNode* node : poly_.intDownPass) {
      if (active_.empty()) break;
      // The result is a position in active_, negative when nothing is broken. The given nodes stay
      // in every resolution, so a constraint broken here can't be mended by joining.
      const int violated = ViolatedConstraint(node->split, active_, isRooted_);
      if (violated >= 0) return RefuseIncompatible(node->lockId, active_[violated]);
      PruneActiveConstraints(node->split, active_, isRooted_);
    }
    return NO_ERROR;
  }

  ResolveResult Run() {
    const int numTips = poly_.nNodes - poly_.nIntNodes;
    // Each join adds one node. Six tips need 11 nodes when rooted and 10 when not, so a star of 7
    // nodes takes four joins or three.
    const int resolved = 2 * numTips - 2 + (isRooted_ ? 1 : 0);
    std::vector<PolyNode*> unused = UnusedNodes();
    for (auto next = unused.begin(); poly_.nNodes < resolved; ++next) {
      PolyNode* polytomy = FirstPolytomy();
      if (polytomy == nullptr || next == unused.end()) return kResolveFailed;
      PolyNode* first = nullptr;
      PolyNode* second = nullptr;
      if (!DrawPair(*polytomy, first, second)) return kDeadEnd;
      Join(*polytomy, *first, *second, **next);
    }
    return kResolved;
  }

 private:
  std::vector<PolyNode*> UnusedNodes() {
    // Nodes in use need not be the first ones of the vector, so they are marked by their place.
    std::vector<bool> used(poly_.nodes.size());
    for (const PolyNode* node : poly_.allDownPass) used[node->memIndex] = true;
    std::vector<PolyNode*> unused;
    for (PolyNode& node : poly_.nodes) {
      if (!used[node.memIndex]) unused.push_back(&node);
    }
    return unused;
  }

  // The children that may be joined; a node keeps their number in x. The last one of an unrooted
  // tree's root is the outgroup.
  std::vector<PolyNode*> Candidates(const PolyNode& node) const {
    std::vector<PolyNode*> children;
    for (PolyNode* child = node.left; child != nullptr; child = child->sib) {
      children.push_back(child);
    }
    // Leaving the outgroup out keeps it a child of the root. The root then counts as resolved with
    // three children, as its x is 2.
    if (!isRooted_ && &node == poly_.root) children.pop_back();
    return children;
  }

  PolyNode* FirstPolytomy() const {
    const auto found =
        std::ranges::find_if(poly_.intDownPass, [](const PolyNode* node) { return node->x > 2; });
    return found == poly_.intDownPass.end() ? nullptr : *found;
  }

  // Draws the first node until another one may be joined with it.
  bool DrawPair(const PolyNode& polytomy, PolyNode*& first, PolyNode*& second) {
    std::vector<PolyNode*> candidates = Candidates(polytomy);
    int allowed = 0;
    while (allowed == 0) {
      const int drawn = RandomIndex(static_cast<int>(candidates.size()), seed_);
      first = candidates[drawn];
      // The drawn node isn't put back, even when nothing may be joined with it, so the loop ends
      // once the candidates run out.
      candidates[drawn] = candidates.back();
      candidates.pop_back();
      if (candidates.empty()) return NO;
      allowed = ConstraintAllowedSet(*first, candidates, active_, isRooted_);
    }
    // Draws among the first `allowed` entries only, so ConstraintAllowedSet has to leave the
    // permitted nodes at the front.
    second = candidates[RandomIndex(allowed, seed_)];
    return YES;
  }

  // Puts `node` between the polytomy and the two, as its first child.
  void Join(PolyNode& polytomy, PolyNode& first, PolyNode& second, PolyNode& node) {
    // ResetPolyNode drops the span, so it is saved and put back.
    const std::span<BitsLong> split = node.split;
    ResetPolyNode(node);
    node.split = split;
    node.index = node.memIndex;
    node.x = 2;
    // Two children leave and the new node takes their place.
    --polytomy.x;
    node.anc = &polytomy;
    // The other children are chained behind the new node in their old order, which keeps the
    // outgroup last.
    PolyNode** link = &node.sib;
    for (PolyNode* child = polytomy.left; child != nullptr; child = child->sib) {
      if (child == &first || child == &second) continue;
      *link = child;
      link = &child->sib;
    }
    *link = nullptr;
    polytomy.left = &node;
    // The two are linked only now, because the loop above still had to follow their old sib links.
    node.left = &first;
    first.sib = &second;
    second.sib = nullptr;
    first.anc = second.anc = &node;
    ++poly_.nNodes;
    ++poly_.nIntNodes;
    GetPolyDownPass(poly_);
    if (active_.empty()) return;
    // The splits of the other nodes don't change, since the polytomy keeps the same tips.
    for (std::size_t i = 0; i < split.size(); ++i) split[i] = first.split[i] | second.split[i];
    PruneActiveConstraints(split, active_, isRooted_);
  }

  PolyTree& poly_;
  Seed& seed_;
  bool isRooted_;
  std::vector<int> active_;  // constraints that the nodes so far leave open
};

}  // namespace

ResolveResult RandResolve(const BinaryTree* tree, PolyTree& poly, Seed& seed, bool isRooted) {
  Resolution resolution(tree, poly, seed, isRooted);
  if (resolution.CheckNodes() != NO_ERROR) return kResolveFailed;
  const ResolveResult result = resolution.Run();
  FreePolyTreePartitions(poly);
  // The new nodes carry their memIndex as index until here, which may leave gaps in the numbers.
  if (result == kResolved) ResetIntNodeIndices(poly);
  return result;
}

}  // namespace kestrel
