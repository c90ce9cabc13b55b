#pragma once

#include "kestrel/base/settings.hpp"

namespace kestrel {

// Asks whether the results of an earlier command may be replaced. After a yes nobody asks for each
// file.
bool MayReplaceResults();

// Such a permission ends with this object, unless it is kept.
class OverwritePermission {
 public:
  OverwritePermission() = default;
  ~OverwritePermission() {
    if (!isKept_) End();
  }
  OverwritePermission(const OverwritePermission&) = delete;
  OverwritePermission& operator=(const OverwritePermission&) = delete;
  void Keep() { isKept_ = YES; }
  void End() const {
    settings.noWarn = noWarn_;
    settings.autoOverwrite = autoOverwrite_;
  }

 private:
  bool noWarn_ = settings.noWarn;
  bool autoOverwrite_ = settings.autoOverwrite;
  bool isKept_ = NO;
};

}  // namespace kestrel
