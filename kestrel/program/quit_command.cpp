#include "kestrel/program/quit_command.hpp"

#include <tuple>

#include "kestrel/base/memory.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/program/log_command.hpp"
#include "kestrel/records/characters.hpp"

namespace kestrel {
namespace {

void WarnOfHeldMemory(int flag) {
  KestrelPrint("   WARNING: Memory (%d) has not been freed\n", flag);
  if (settings.mode == INTERACTIVE && !settings.quitOnError) WaitForReturn();
}

}  // namespace

Status DoQuit() {
  FreeModel();
  FreeMatrix();
  std::ignore = CloseLog();  // a failure shows in the program's status
  for (int flag = 0; flag < static_cast<int>(memAllocs.size()); ++flag) {
    if (memAllocs[flag]) WarnOfHeldMemory(flag);
  }
  KestrelPrint("   Quitting program\n\n");
  return QUIT_REQUESTED;
}

}  // namespace kestrel
