/*
 * Decides whether a run ends or goes on. RunEnd::Run either sets isOver because of the stop rule
 * or raises chainParams.numGen by the user's answer; RunGenerations reads both before each
 * generation. An answer of 0 leaves numGen as it is, and the loop ends by itself.
 */
#include "kestrel/mcmc/run_end.hpp"

#include <array>
#include <cstdint>
#include <limits>
#include <string>

#include "common/parse_number.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

std::string Trimmed(const std::string& line) {
  const std::size_t first = line.find_first_not_of(" \t");
  const std::size_t last = line.find_last_not_of(" \t");
  return first == std::string::npos ? "" : line.substr(first, last - first + 1);
}

// Asks until the total number of generations is one that the program can count.
int AskForGenerations() {
  // Keeps numGen plus the answer within an int. The answer is read in 64 bits, so 3000000000 still
  // counts as a number and gets the message about the upper limit.
  const std::int64_t most = std::numeric_limits<int>::max() - chainParams.numGen;
  PrintMessage("   Additional number of generations: ");
  for (std::string line; ReadLine(stdin, line);) {
    const std::string text = Trimmed(line);
    const auto number = common::ParseNumber<std::int64_t>(text);
    if (number && *number >= 0 && *number <= most) return static_cast<int>(*number);
    if (number && *number > most) {
      PrintMessage("   Number must be smaller than or equal to %d: ", static_cast<int>(most));
    } else {
      // Also reached by text that isn't a number.
      PrintMessage("   Number must be greater than or equal to 0: ");
    }
  }
  // The input has ended, which counts as no more generations.
  return 0;
}

}  // namespace

int ExtendChainQuery() {
  std::array<int, 1> additional = {0};
  if (IsRoot()) {
    KestrelPrint("\n");
    if (WantTo("Continue with analysis")) {
      additional[0] = AskForGenerations();
      KestrelPrint("\n");
    }
  }
  // The other processes add 0, so each of them gets the root's number and numGen stays equal
  // everywhere.
  SumToAll(additional);
  return additional[0];
}

bool RunEnd::IsDue(int generation) const {
  return (chainParams.stopRule && run_.hasReachedStopVal) ||
         (generation == chainParams.numGen && !settings.autoClose);
}

Status RunEnd::Run(int /*generation*/) {
  if (chainParams.stopRule && run_.hasReachedStopVal) {
    KestrelPrint("\n");
    PrintMessage("Analysis stopped because convergence diagnostic hit stop value.\n");
    run_.isOver = YES;
    return NO_ERROR;
  }
  const std::time_t before = std::time(nullptr);
  chainParams.numGen += ExtendChainQuery();
  // Moves the start by the time spent waiting, which would otherwise lengthen the estimate of the
  // time left.
  run_.startTime += std::time(nullptr) - before;
  return NO_ERROR;
}

}  // namespace kestrel
