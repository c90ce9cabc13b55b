/*
 * Asks through WantTo and records a yes in two global settings; a no leaves both unchanged.
 */
#include "kestrel/samples/overwrite_permission.hpp"

#include "kestrel/base/printing.hpp"

namespace kestrel {

bool MayReplaceResults() {
  const bool mayReplace = WantTo("Do you want to overwrite these results");
  KestrelPrint("\n");
  if (mayReplace) settings.noWarn = settings.autoOverwrite = YES;
  return mayReplace;
}

}  // namespace kestrel
