/*
 * Lays out a tree's records in one array, tips first and then a ring of three for each inner node,
 * and hands each record its slice of the shared value arrays. Records point into these arrays, so
 * resizing them later would leave the pointers dangling. CopyTree relies on the same layout: it
 * moves a pointer to the copy by keeping its offset.
 */
#include <algorithm>
#include <cassert>
#include <cstddef>
#include <cstdint>

#include "tarpan/records/tree_records.hpp"

namespace tarpan {
namespace {

// A 32-bit generator of its own, so that tips have the same hash values in every run. They decide
// the order in which splits are listed.
class TipHashes {
 public:
  std::int32_t Next() {
    x_ += 545925293U;
    y_ ^= y_ << 13;
    y_ ^= y_ >> 17;
    y_ ^= y_ << 5;
    // Both terms stay below 2^31, so the sum with its carry fits into 32 bits and bit 31 is the
    // next carry.
    const std::uint32_t sum = z_ + w_ + carry_;
    z_ = w_;
    carry_ = sum >> 31;
    w_ = sum & 0x7fffffffU;
    return static_cast<std::int32_t>(x_ + y_ + w_);
  }

 private:
  std::uint32_t x_ = 123456789U, y_ = 362436069U, z_ = 21288629U, w_ = 14921776U, carry_ = 0U;
};

inline constexpr std::size_t kPresenceWords = NUM_BRANCHES / MASK_LENGTH;

void AttachStorage(treeInstance& tr) {
  treeInstance::NodeStorage& storage = tr.storage;
  const std::size_t count = storage.nodes.size();
  const auto sets = static_cast<std::size_t>(tr.numBranches);
  storage.z.assign(count * sets, defaultz);
  if (tr.multiGene) {
    storage.backs.assign(count * sets, nullptr);
    storage.xs.assign(count * sets, 0);
    storage.isPresent.assign(count * kPresenceWords, 0);
  }
  // Addresses are taken only now, since the assignments above can move the arrays.
  for (std::size_t i = 0; i < count; ++i) {
    treeNode& node = storage.nodes[i];
    node.z = &storage.z[i * sets];
    if (!tr.multiGene) continue;
    node.backs = &storage.backs[i * sets];
    node.xs = &storage.xs[i * sets];
    node.isPresent = &storage.isPresent[i * kPresenceWords];
  }
}

}  // namespace

void buildNodeRecords(treeInstance& tr) {
  const auto tips = static_cast<std::size_t>(tr.mxtips);
  // Five tips give 5 + 3 * 4 = 17 records, for inner nodes 6 to 9: one more than an unrooted
  // binary tree needs.
  tr.storage.nodes.assign(tips + 3 * (tips - 1), {});
  AttachStorage(tr);
  tr.nodep.assign(2 * tips, nullptr);

  // A second tree built in the same run continues the sequence, so its tips get other values than
  // the first tree's.
  static TipHashes hashes;  // NOLINT: its state lasts for the whole run
  treeNode* node = tr.storage.nodes.data();
  for (int i = 1; i <= tr.mxtips; ++i, ++node) {
    node->number = i;
    node->next = node;
    node->tipHash = hashes.Next();
    tr.nodep[static_cast<std::size_t>(i)] = node;
  }
  for (int i = tr.mxtips + 1; i < 2 * tr.mxtips; ++i, node += 3) {
    for (int k = 0; k < 3; ++k) {
      node[k].number = i;
      // The ring runs 0, 2, 1 and back to 0.
      node[k].next = node + (k + 2) % 3;
    }
    // One record of each ring must hold the flag from the start, as getxnode and getxsnode assert.
    node[0].x = true;
    if (tr.multiGene) std::fill_n(node[0].xs, tr.numBranches, std::uint8_t{1});
  }
  ListInnerNodes(tr);

  tr.start = nullptr;
  tr.ntips = 0;
  tr.likelihood = unlikely;
  const int descriptors = tr.multiGene ? tr.numBranches : 1;
  tr.td.assign(static_cast<std::size_t>(descriptors),
               traversalDescriptor(tr.mxtips, tr.numBranches));
}

void ListInnerNodes(treeInstance& tr) {
  // Tips fill the first mxtips records, so with five tips node 6 is listed by record 7 and node 7
  // by record 10.
  treeNode* lastOfRing = tr.storage.nodes.data() + tr.mxtips + 2;
  for (int i = tr.mxtips + 1; i < 2 * tr.mxtips; ++i, lastOfRing += 3) {
    tr.nodep[static_cast<std::size_t>(i)] = lastOfRing;
  }
}

treeInstance CopyTree(const treeInstance& from, JobRunner& threads) {
  // The backs, xs and isPresent pointers of such trees are not translated below and would still
  // lead into the source.
  assert(!from.multiGene);
  treeInstance copy(threads);
  static_cast<treeData&>(copy) = from;
  // The copied pointers still lead into the source's arrays until this moves them; null stays
  // null.
  const auto translate = [&](nodeptr& p) {
    if (p != nullptr) p = copy.storage.nodes.data() + (p - from.storage.nodes.data());
  };
  for (treeNode& node : copy.storage.nodes) {
    translate(node.next);
    translate(node.back);
    node.z = copy.storage.z.data() + (node.z - from.storage.z.data());
    node.bInf = nullptr;
  }
  for (nodeptr& p : copy.nodep) translate(p);
  for (nodeptr* const p : {&copy.start, &copy.leftRootNode, &copy.rightRootNode}) translate(*p);
  return copy;
}

}  // namespace tarpan
