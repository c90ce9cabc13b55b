#pragma once

#include <cstdint>
#include <string>

#include "kestrel/base/types.hpp"

namespace kestrel {

inline constexpr const char* kVersion = "3.2.1";

inline constexpr int INTERACTIVE = 1;     // the prompt follows the files of the command line
inline constexpr int NONINTERACTIVE = 0;  // the program ends after them

inline constexpr int USERLEVEL_STANDARD = 1;
inline constexpr int USERLEVEL_DEVELOPER = 3;

// The run conditions of the whole program: the set and log commands change them.
struct Settings {
  int mode = INTERACTIVE;
  bool autoClose = NO;       // no question for more generations at the end of a run
  bool autoOverwrite = YES;  // replace existing files without asking, when warnings are off
  bool noWarn = NO;
  bool quitOnError = NO;  // an error in a command ends the program with status 1
  int userLevel = USERLEVEL_STANDARD;
  int nPThreads = 1;
  bool showmovesParams = NO;  // Allavailable: showmoves also lists proposals that no chain uses

  bool echoKS = YES;        // messages go to the screen
  const char* spacer = "";  // indentation of messages
  bool scientific = YES;    // KsPrintNum prints an exponent
  int precision = 15;       // digits that KsPrintNum prints, 3 to 15
  bool logToFile = NO;      // messages also go to the log file
  bool replaceLogFile = YES;
  std::string logFileName = "log.out";
  File logFileFp;
  bool hasLostLog = NO;  // a log file isn't complete: the program ends with status 1
  std::string manFileName = std::string("commref_ks") + kVersion + "p.txt";
  std::string workingDir;  // put in front of the name of every file that is opened

  // States of the random streams, 1 to 2147483646.
  std::int32_t globalSeed = 1;
  std::int32_t swapSeed = 1;   // picks the chains that try to swap: the same on every process
  std::int32_t runIDSeed = 1;  // draws the stamp of a run
};
inline Settings settings;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

}  // namespace kestrel
