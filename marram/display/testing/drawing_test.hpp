#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

#include "common/testing/x_server.hpp"
#include "marram/display/trace_window.hpp"
#include "marram/display/x11_drawing.hpp"

namespace marram {

// A black window of 100 x 100 pixels that shows the world from 0 to 200.
class DrawingTest : public testing::Test {
 protected:
  static constexpr unsigned long kRed = 0xff0000, kBlack = 0;

  DrawingTest() : user_(server_.Name()) {
    settings_.DISPLAY = server_.Name();
    window_ = std::make_unique<TraceWindow>(chromatogram_, settings_, 100);
    EXPECT_TRUE(window_->Open("drawing", 0, 0, 200, 200, 100, 100));
    XSync(window_->view.display, 0);
    EXPECT_TRUE(user_.FindWindow("drawing"));
    setcolor(window_->view, Color(window_->view, "red"));
  }
  // The colours of some pixels: 'r' for red, '.' for black, '?' for others.
  std::string Look(const std::vector<std::pair<int, int>>& pixels) {
    XSync(window_->view.display, 0);
    std::string seen;
    for (const auto& [x, y] : pixels) {
      const unsigned long color = user_.ColorAt(x, y);
      seen += color == kRed ? 'r' : color == kBlack ? '.' : '?';
    }
    return seen;
  }
  common::XServer server_;
  common::XUser user_;
  Chromatogram chromatogram_;
  Settings settings_;
  std::unique_ptr<TraceWindow> window_;
};

}  // namespace marram
