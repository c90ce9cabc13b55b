#pragma once

#include <cassert>
#include <utility>
#include <vector>

namespace kestrel {

// Buffers for each slot and node, and one spare for each node that all slots share: chains try
// their proposals one at a time. Flip puts the spare in place of the current buffer, to be written;
// Undo exchanges exactly the flipped ones again, Accept leaves the former ones as spares.
template <class Buffer>
class FlipPool {
 public:
  FlipPool() = default;
  // make(slot, node) gives each buffer; the spares have slot number `slots`.
  template <class Make>
  FlipPool(int slots, int nodes, Make make) : slots_(slots), nodes_(nodes) {
    buffers_.reserve(static_cast<std::size_t>(slots + 1) * nodes);
    for (int slot = 0; slot <= slots; ++slot) {
      for (int node = 0; node < nodes; ++node) {
        place_.push_back(static_cast<int>(buffers_.size()));
        buffers_.push_back(make(slot, node));
      }
    }
    flipped_.resize(nodes);
  }

  Buffer& Current(int slot, int node) { return buffers_[Place(slot, node)]; }
  const Buffer& Current(int slot, int node) const { return buffers_[place_[slot * nodes_ + node]]; }
  // Between tries this is scratch; during a try, what the node had before its flip.
  Buffer& Spare(int node) { return buffers_[Place(slots_, node)]; }
  const Buffer& Previous(int slot, int node) {
    return flipped_[node] ? Spare(node) : Current(slot, node);
  }

  // A second flip in one try changes nothing: the buffer is simply written again.
  void Flip(int slot, int node) {
    assert(log_.empty() || slot == trying_);
    if (flipped_[node]) return;
    trying_ = slot;
    flipped_[node] = true;
    log_.push_back(node);
    std::swap(Place(slot, node), Place(slots_, node));
  }
  void Undo() {
    for (const int node : log_) std::swap(Place(trying_, node), Place(slots_, node));
    Accept();
  }
  void Accept() {
    for (const int node : log_) flipped_[node] = false;
    log_.clear();
  }

 private:
  int& Place(int slot, int node) { return place_[slot * nodes_ + node]; }

  int slots_ = 0;
  int nodes_ = 0;
  std::vector<Buffer> buffers_;
  std::vector<int> place_;  // [slot][node] index of the buffer
  std::vector<bool> flipped_;
  std::vector<int> log_;  // nodes flipped in this try
  int trying_ = 0;        // the slot whose try it is
};

}  // namespace kestrel
