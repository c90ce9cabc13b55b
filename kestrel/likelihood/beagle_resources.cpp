/*
 * Reports what hardware the BEAGLE library offers and checks or collects what the set command asks
 * of it. A resource is known by its position in the library's list, counted from 0, and the
 * printed numbers are the same ones that the list of GPU devices holds. Flags are bit masks,
 * turned into text through a single table.
 */
#include "kestrel/likelihood/beagle_resources.hpp"

#include <array>
#include <span>

#include <libhmsbeagle/beagle.h>

#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/likelihood/beagle_flags.hpp"

namespace kestrel {
namespace {

struct FlagName {
  long flag;
  const char* name;
};
// The order here is the order in the output, whatever the values of the bits. A set bit without a
// row is left out silently.
constexpr auto kFlagNames = std::to_array<FlagName>({
    {BEAGLE_FLAG_PROCESSOR_CPU, "PROCESSOR_CPU"},
    {BEAGLE_FLAG_PROCESSOR_GPU, "PROCESSOR_GPU"},
    {BEAGLE_FLAG_PROCESSOR_FPGA, "PROCESSOR_FPGA"},
    {BEAGLE_FLAG_PROCESSOR_CELL, "PROCESSOR_CELL"},
    {BEAGLE_FLAG_PRECISION_DOUBLE, "PRECISION_DOUBLE"},
    {BEAGLE_FLAG_PRECISION_SINGLE, "PRECISION_SINGLE"},
    {BEAGLE_FLAG_COMPUTATION_ASYNCH, "COMPUTATION_ASYNCH"},
    {BEAGLE_FLAG_COMPUTATION_SYNCH, "COMPUTATION_SYNCH"},
    {BEAGLE_FLAG_EIGEN_REAL, "EIGEN_REAL"},
    {BEAGLE_FLAG_EIGEN_COMPLEX, "EIGEN_COMPLEX"},
    {BEAGLE_FLAG_SCALING_MANUAL, "SCALING_MANUAL"},
    {BEAGLE_FLAG_SCALING_AUTO, "SCALING_AUTO"},
    {BEAGLE_FLAG_SCALING_ALWAYS, "SCALING_ALWAYS"},
    {BEAGLE_FLAG_SCALING_DYNAMIC, "SCALING_DYNAMIC"},
    {BEAGLE_FLAG_SCALERS_RAW, "SCALERS_RAW"},
    {BEAGLE_FLAG_SCALERS_LOG, "SCALERS_LOG"},
    {BEAGLE_FLAG_VECTOR_NONE, "VECTOR_NONE"},
    {BEAGLE_FLAG_VECTOR_SSE, "VECTOR_SSE"},
    {BEAGLE_FLAG_THREADING_NONE, "THREADING_NONE"},
    {BEAGLE_FLAG_THREADING_OPENMP, "THREADING_OPENMP"},
});

// A view of the library's own list, not a copy. Without a list it is empty, so callers can loop
// over it without a check.
std::span<const BeagleResource> Resources() {
  const BeagleResourceList* const resources = beagleGetResourceList();
  if (resources == nullptr) return {};
  return {resources->list, static_cast<std::size_t>(resources->length)};
}

void BeaglePrintResources() {
  PrintMessage("Available resources reported by beagle library:\n");
  int number = 0;
  for (const BeagleResource& resource : Resources()) {
    KestrelPrint("\tResource %i:\n\tName: %s\n", number, resource.name);
    // The test sees the number before it goes up: resource 0 gets no description, and the count
    // moves on either way.
    if (number++ > 0) KestrelPrint("\tDesc: %s\n", resource.description);
    KestrelPrint("\tFlags:%s\n\n", BeagleFlagNames(resource.supportFlags).c_str());
  }
}

}  // namespace

// No flags give an empty text, since each name brings its own leading space.
std::string BeagleFlagNames(long flags) {
  std::string names;
  int count = 0;
  for (const FlagName& row : kFlagNames) {
    if ((flags & row.flag) == 0) continue;
    // The break is put before a name rather than after one, so none is left at the end: eight
    // names take one break, before the fifth, and a ninth would bring the next.
    if (count > 0 && count % 4 == 0) names += std::string("\n") + settings.spacer + "            ";
    names += std::string(" ") + row.name;
    ++count;
  }
  return names;
}

Status DoShowBeagle() {
  BeaglePrintResources();
  return NO_ERROR;
}

// Replaces what the list held. The number goes up for resources that are no GPU as well: for a CPU
// followed by two GPUs the list becomes 1, 2.
void BeagleAddGPUDevicesToList(std::vector<int>& resources) {
  resources.clear();
  int number = 0;
  for (const BeagleResource& resource : Resources()) {
    if ((resource.supportFlags & BEAGLE_FLAG_PROCESSOR_GPU) != 0) resources.push_back(number);
    ++number;
  }
}

// Empties the list whole, without looking at what kind of device a number means.
void BeagleRemoveGPUDevicesFromList(std::vector<int>& resources) { resources.clear(); }

// Both limits concern the GPU, so flags without it pass at once. With SSE and OpenMP both set,
// only the first message appears.
bool BeagleCheckFlagCompatability(long flags) {
  if ((flags & BEAGLE_FLAG_PROCESSOR_GPU) == 0) return YES;
  if ((flags & BEAGLE_FLAG_VECTOR_SSE) != 0) {
    PrintMessage("Simultaneous use of GPU and SSE not available.\n");
    return NO;
  }
  if ((flags & BEAGLE_FLAG_THREADING_OPENMP) != 0) {
    PrintMessage("Simultaneous use of GPU and OpenMP not available.\n");
    return NO;
  }
  return YES;
}

void BeagleThreadsNotLinked() {
  PrintMessage("Pthreads library is not linked to this executable.\n");
}

}  // namespace kestrel
