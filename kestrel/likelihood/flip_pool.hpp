#pragma once

#include <cassert>
#include <utility>
#include <vector>

namespace kestrel {

// Buffers for each chain and node, and one spare for each node that all chains share: chains try
// their proposals one at a time. Flip puts the spare in place of the current buffer, to be written;
// Undo exchanges exactly the flipped ones again, Accept leaves the former ones as spares.
template <class Buffer>
class FlipPool {
 public:
  FlipPool() = default;
  // make(slot, node) gives each buffer; the spares have slot `chains`.
  template <class Make>
  FlipPool(int chains, int nodes, Make make) : chains_(chains), nodes_(nodes) {
    buffers_.reserve(static_cast<std::size_t>(chains + 1) * nodes);
    for (int slot = 0; slot <= chains; ++slot) {
      for (int node = 0; node < nodes; ++node) {
        place_.push_back(static_cast<int>(buffers_.size()));
        buffers_.push_back(make(slot, node));
      }
    }
    flipped_.resize(nodes);
  }

  Buffer& Current(int chain, int node) { return buffers_[Place(chain, node)]; }
  const Buffer& Current(int chain, int node) const {
    return buffers_[place_[chain * nodes_ + node]];
  }
  // Between tries this is scratch; during a try, what the node had before its flip.
  Buffer& Spare(int node) { return buffers_[Place(chains_, node)]; }
  const Buffer& Previous(int chain, int node) {
    return flipped_[node] ? Spare(node) : Current(chain, node);
  }

  // A second flip in one try changes nothing: the buffer is simply written again.
  void Flip(int chain, int node) {
    assert(log_.empty() || chain == trying_);
    if (flipped_[node]) return;
    trying_ = chain;
    flipped_[node] = true;
    log_.push_back(node);
    std::swap(Place(chain, node), Place(chains_, node));
  }
  void Undo() {
    for (const int node : log_) std::swap(Place(trying_, node), Place(chains_, node));
    Accept();
  }
  void Accept() {
    for (const int node : log_) flipped_[node] = false;
    log_.clear();
  }

 private:
  int& Place(int slot, int node) { return place_[slot * nodes_ + node]; }

  int chains_ = 0;
  int nodes_ = 0;
  std::vector<Buffer> buffers_;
  std::vector<int> place_;  // [slot][node] index of the buffer
  std::vector<bool> flipped_;
  std::vector<int> log_;  // nodes flipped in this try
  int trying_ = 0;        // the chain whose try it is
};

}  // namespace kestrel
