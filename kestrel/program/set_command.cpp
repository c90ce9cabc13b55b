/*
 * Reads the options of the set command and puts their values into the global records. DoSetParm
 * finds the option in kOptions and, once the value has arrived, passes its text to the entry's
 * function, which as a rule checks it, stores it and prints what was set. Choosing a partition or
 * speciespartition goes further and sets up the model and the analysis again. Values are stored as
 * they are read, so when an option is refused, those before it in the same command stay changed.
 */
#include "kestrel/program/set_command.hpp"

#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <utility>

#include "common/format.hpp"
#include "kestrel/base/files.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/settings.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/data/character_partitions.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/language/value_options.hpp"
#include "kestrel/likelihood/beagle_resources.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model/link_table.hpp"
#include "kestrel/model/proposal_instances.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {
namespace {

// Leaves the reading of the answer to StoreFlag and supplies the messages for both outcomes. The
// strings built here live until StoreFlag returns, so it may use the pointers but must not keep
// them.
Status SetFlag(bool& flag, const char* option, const std::string& text, const char* yes = "yes",
               const char* no = "no") {
  const std::string setting = common::Format("Setting %s to ", option);
  return StoreFlag(flag, text, {option, (setting + yes).c_str(), (setting + no).c_str()});
}

Status SetUserLevel(const std::string& text) {
  const std::optional<std::string> value = Keyword(text, "userlevel");
  if (!value) return ERROR;
  const int level = *value == "Standard" ? USERLEVEL_STANDARD : USERLEVEL_DEVELOPER;
  // The new level is stored before SetMoves runs, and SetMoves runs only when the level differs
  // from the old one, so repeating the current level leaves the moves alone.
  if (std::exchange(settings.userLevel, level) != level) SetMoves();
  PrintMessage("Setting userlevel to %s\n", value->c_str());
  return NO_ERROR;
}

Status SetNumberOfThreads(const std::string& text) {
  const std::optional<int> value = ReadInteger(text);
  if (!value) return Refuse("Invalid argument for Npthreads\n");
  settings.nPThreads = *value;
  PrintMessage("Setting Npthreads to %d\n", *value);
  return NO_ERROR;
}

Status SetPrecision(const std::string& text) {
  const std::optional<int> value = ReadInteger(text);
  if (!value || *value < 3 || *value > 15) {
    return Refuse("Precision must be in the range 3 to 15\n");
  }
  settings.precision = *value;
  PrintMessage("Setting Precision to %d\n", *value);
  return NO_ERROR;
}

Status SetSeed(std::int32_t& seed, const char* option, const std::string& text) {
  constexpr std::int32_t kModulus = 2147483647;  // of the random numbers: it would never change
  const std::optional<std::int32_t> value = ReadInteger(text);
  // Besides 0 this refuses 2147483647, -2147483647 and the lowest 32-bit integer, -2147483648.
  // Other negative numbers pass, so the accepted seeds run from -2147483646 to 2147483646 without
  // 0.
  if (!value || *value == 0 || *value == kModulus || *value <= -kModulus) {
    return Refuse("Error: %c%s can be any natural number except 0 and %d\n", option[0] - 'a' + 'A',
                  option + 1, kModulus);
  }
  seed = *value;
  PrintMessage("Setting %s to %d\n", option, seed);
  return NO_ERROR;
}

// Stores the folder with a closing slash, ready for a file name to follow. D:\data becomes
// D//data/, as the colon and the backslash each turn into a slash. An empty text stays empty,
// since a lone slash would name the root folder. A name refused for its length changes nothing.
Status SetDirectory(const std::string& text) {
  if (CheckNameLength(text, "working directory name") != NO_ERROR) return ERROR;
  std::string& folder = settings.workingDir;
  folder = text;
  std::ranges::replace_if(
      folder, [](char c) { return c == ':' || c == '\\'; }, '/');
  if (!folder.empty() && folder.back() != '/') folder += '/';
  PrintMessage("Setting working directory to \"%s\"\n", folder.c_str());
  return NO_ERROR;
}

// NO, and nothing changes, when the flags can't be combined.
bool ChangeBeagleFlags(long off, long on) {
  // Bits in `off` are cleared before those in `on` are set, so a bit given in both ends up set.
  // The result is tested as a whole before it is stored, which lets a caller swap one flag for
  // another in a single step.
  const long flags = (beagleSettings.beagleFlags & ~off) | on;
  if (!BeagleCheckFlagCompatability(flags)) return NO;
  beagleSettings.beagleFlags = flags;
  return YES;
}

Status SetBeagleDevice(const std::string& text) {
  const std::optional<std::string> value = Keyword(text, "beagledevice");
  if (!value) return ERROR;
  if (*value == "Gpu") {
    BeagleAddGPUDevicesToList(beagleSettings.beagleResource);
    if (ChangeBeagleFlags(kBeagleCpu, kBeagleGpu)) PrintMessage("Setting beagledevice to GPU\n");
  } else {
    BeagleRemoveGPUDevicesFromList(beagleSettings.beagleResource);
    if (ChangeBeagleFlags(kBeagleGpu, kBeagleCpu)) PrintMessage("Setting beagledevice to CPU\n");
  }
  return NO_ERROR;
}

Status SetBeaglePrecision(const std::string& text) {
  const std::optional<std::string> value = Keyword(text, "beagleprecision");
  if (!value) return ERROR;
  const bool isSingle = *value == "Single";
  if (ChangeBeagleFlags(isSingle ? kBeagleDouble : kBeagleSingle,
                        isSingle ? kBeagleSingle : kBeagleDouble)) {
    PrintMessage("Setting beagleprecision to %s\n", isSingle ? "single" : "double");
  }
  return NO_ERROR;
}

// Clears the flag in either case and sets it again only for Yes. When the flags can't be combined,
// the old ones stay and the message is left out, but the result is still NO_ERROR.
Status SetBeagleFlag(long flag, const char* option, const std::string& text) {
  const std::optional<std::string> value = Keyword(text, option);
  if (!value) return ERROR;
  const bool on = *value == "Yes";
  if (ChangeBeagleFlags(flag, on ? flag : 0))
    PrintMessage("Setting %s to %s\n", option, value->c_str());
  return NO_ERROR;
}

Status SetBeagleScaling(const std::string& text) {
  const std::optional<std::string> value = Keyword(text, "beaglescaling");
  if (!value) return ERROR;
  beagleSettings.beagleScalingScheme =
      *value == "Always" ? BEAGLE_SCALE_ALWAYS : BEAGLE_SCALE_DYNAMIC;
  PrintMessage("Setting beaglescaling to %s\n", value->c_str());
  return NO_ERROR;
}

Status SetBeagleFrequency(const std::string& text) {
  const std::optional<int> value = ReadInteger(text);
  if (!value || *value < 1) return Refuse("Beaglefreq must be greater than 0\n");
  beagleSettings.beagleScalingFrequency = *value;
  PrintMessage("Setting Beaglefreq to %d\n", *value);
  return NO_ERROR;
}

// How the messages name a kind of partition.
struct Wording {
  const char* name;
  const char* capitalized;
  const char* valid;
};
constexpr Wording kPartitions = {"partition", "Partition", "a valid partition"};
constexpr Wording kSpeciespartitions = {"speciespartition", "Speciespartition", "valid"};

// Finds the entry with this name, or number from 1, for which its name is put in.
Status FindEntry(std::span<const std::string> names, std::string& text, const Wording& wording,
                 int& index) {
  // A text that reads as an integer is never looked up as a name, so an entry named by a number
  // can be reached only by its position. `index` counts from 0: with two entries, 2 gives index 1,
  // 3 gives index 2 and is too high, and 0 gives -1 and is too low.
  const std::optional<int> number = ReadInteger(text);
  if (!number) {
    if (CheckString(names, text, index) == NO_ERROR) return NO_ERROR;
    return Refuse("Could not find \"%s\" as a defined %s\n", text.c_str(), wording.name);
  }
  const int count = static_cast<int>(names.size());
  index = *number - 1;
  if (index >= count) {
    PrintMessage("%s number %d is not %s. Only %d %ss\n", wording.capitalized, *number,
                 wording.valid, count, wording.name);
    return Refuse("have been defined.\n");
  }
  if (index < 0) {
    return Refuse("%s number %d is not %s. Must be between 1 and %d.\n", wording.capitalized,
                  *number, wording.valid, count);
  }
  // Lets the caller's message show the name instead of the number; a name that the user typed
  // stays in the user's spelling.
  text = names[index];
  return NO_ERROR;
}

// Needed after a change of partition or speciespartition: the model goes back to its defaults
// before the analysis is set up, and a failure there skips the setup.
Status SetUpAfresh() {
  if (SetModelDefaults() != NO_ERROR) return ERROR;
  return SetUpAnalysis(settings.globalSeed);
}

Status ChoosePartition(const std::string& text) {
  std::string name = text;
  int index = 0;
  if (FindEntry(characters.partitionNames, name, kPartitions, index) != NO_ERROR) return ERROR;
  if (SetPartition(index) != NO_ERROR) return ERROR;
  if (characters.numCurrentDivisions == 1) {
    PrintMessage("Setting %s as the partition (does not divide up characters).\n", name.c_str());
  } else {
    PrintMessage("Setting %s as the partition, dividing characters into %d parts.\n", name.c_str(),
                 characters.numCurrentDivisions);
  }
  return SetUpAfresh();
}

Status ChooseSpeciespartition(const std::string& text) {
  std::string name = text;
  int index = 0;
  if (FindEntry(taxa.speciespartitionNames, name, kSpeciespartitions, index) != NO_ERROR) {
    return ERROR;
  }
  SetSpeciespartition(index);
  // Printed before the analysis is set up again, so that this line comes ahead of what the setup
  // prints.
  PrintMessage("Setting %s as the speciespartition, dividing taxa into %d species.\n", name.c_str(),
               taxa.numSpecies);
  return SetUpAfresh();
}

constexpr auto kOptions = std::to_array<ValueOption>({
    {"Autoclose", kWordValue,
     [](const std::string& text) { return SetFlag(settings.autoClose, "autoclose", text); }},
    {"Nowarnings", kWordValue,
     [](const std::string& text) { return SetFlag(settings.noWarn, "nowarnings", text); }},
    {"Quitonerror", kWordValue,
     [](const std::string& text) { return SetFlag(settings.quitOnError, "quitonerror", text); }},
    {"Autoreplace", kWordValue,
     [](const std::string& text) { return SetFlag(settings.autoOverwrite, "autoreplace", text); }},
    {"Scientific", kWordValue,
     [](const std::string& text) {
       return SetFlag(settings.scientific, "Scientific", text, "Yes", "No");
     }},
    {"Userlevel", kWordValue, SetUserLevel},
    {"Npthreads", kNumberValue, SetNumberOfThreads},
    {"Precision", kNumberValue, SetPrecision},
    {"Partition", kWordValue | kNumberValue, ChoosePartition},
    {"Speciespartition", kWordValue | kNumberValue, ChooseSpeciespartition},
    {"Seed", kWholeWord,
     [](const std::string& text) {
       if (SetSeed(settings.globalSeed, "seed", text) != NO_ERROR) return ERROR;
       // An analysis that is already set up was made with the former seed and is marked as such;
       // without one the mark becomes NO. A refused seed returns earlier and leaves the mark as it
       // was.
       analysis.isOlderThanSeed = analysis.setUpAnalysisSuccess;
       return NO_ERROR;
     }},
    {"Swapseed", kWholeWord,
     [](const std::string& text) { return SetSeed(settings.swapSeed, "swapseed", text); }},
    {"Dir", kWholeWord, SetDirectory},
    {"Usebeagle", kWordValue,
     [](const std::string& text) {
       return SetFlag(beagleSettings.tryToUseBEAGLE, "usebeagle", text);
     }},
    {"Beagledevice", kWordValue, SetBeagleDevice},
    {"Beagleprecision", kWordValue, SetBeaglePrecision},
    {"Beagleopenmp", kWordValue,
     [](const std::string& text) { return SetBeagleFlag(kBeagleOpenMp, "beagleopenmp", text); }},
    {"Beaglefreq", kNumberValue, SetBeagleFrequency},
    {"Beaglesse", kWordValue,
     [](const std::string& text) { return SetBeagleFlag(kBeagleSse, "beaglesse", text); }},
    {"Beaglethreads", kWordValue,
     [](const std::string& /*text*/) {
       BeagleThreadsNotLinked();
       return NO_ERROR;
     }},
    {"Beaglescaling", kWordValue, SetBeagleScaling},
});

}  // namespace

Status DoSetParm(std::string_view parmName, const std::string& tkn) {
  // True only at the step where the equals sign is due, so these conditions are tested before a
  // value is looked at.
  if (parser.expecting == Expecting(TOKEN_EQUALS)) {
    if (parmName == "Partition" && !characters.defMatrix) {
      return Refuse("A character matrix must be defined first\n");
    }
    if (parmName == "Speciespartition" && !taxa.defTaxa) {
      return Refuse("A taxaset must be defined first\n");
    }
  }
  // parmName must be the name of an entry in kOptions, because the result is used without a test
  // for null.
  const ValueOption& option = *FindOption(kOptions, parmName);
  // StepToValue is true only when tkn is the value itself; for a token before it, such as the
  // equals sign, there is nothing to store yet.
  return StepToValue(option.valueTypes) ? option.store(tkn) : NO_ERROR;
}

// The options were stored as they were read, so nothing is left to do at the end of the command.
Status DoSet() { return NO_ERROR; }

}  // namespace kestrel
