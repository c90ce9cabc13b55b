/*
 * Tells the user through PrintMessage that memory ran out. It only prints: SafeMalloc and
 * SafeRealloc go on to hand their callers an empty vector or ERROR.
 */
#include "kestrel/base/memory.hpp"

#include "kestrel/base/printing.hpp"

namespace kestrel {

void ReportOutOfMemory() {
  PrintMessage("Out of memory. Most probable course for the problem is that Kestrel reached\n");
  PrintMessage("the limit of allowed memory for a process in your Operating System. Consult\n");
  PrintMessage("documentation of your OS how to extend the limit, or use 64 bit version OS \n");
  PrintMessage("and compile 64 bit version of Kestrel.                                     \n");
  PrintMessage("Segmentation fault may follow.                                             \n");
}

}  // namespace kestrel
