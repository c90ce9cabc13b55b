/*
 * Turns the arguments into a Request. SplitArguments first pairs options with their values, so
 * that the later searches don't take a value for an option. ParseOptions then applies the names in
 * the two tables, which must match whole, while FindJoined picks out the other options by their
 * first letters. ParseCommandLine joins these steps and settles what some options imply for
 * others. An argument that matches nothing is passed over without a message.
 */
#include "marram/program/command_line.hpp"

#include <algorithm>
#include <array>
#include <cstdio>
#include <string_view>

#include "common/parse_number.hpp"
#include "marram/base/text.hpp"

namespace marram {
namespace {

// The lambdas in the tables capture nothing, so they turn into plain function pointers and the
// tables can be constexpr.
struct Flag {
  std::string_view name;
  void (*apply)(Settings&);
};

struct ValueOption {
  std::string_view name;
  void (*apply)(Settings&, const std::string&);
};

// -wphd, -wdphd and -pd all come through here, so the last of them on the command line decides how
// the file is named.
void WritePhdFile(Settings& settings, bool isNamedByDefault) {
  settings.WRITE_PHD_FILE = true;
  settings.DefaultPHDFileName = isNamedByDefault;
}

// No name in this table or the next may begin with the letters of a joined option or with -h,
// because FindJoined would take it for that one: a flag -debug would also be read as -d with the
// value "ebug".
constexpr std::array kFlags{
    Flag{"-v", [](Settings& s) { s.VERBOSE = true; }},
    Flag{"-mrm", [](Settings& s) { s.MyCall = false; }},
    Flag{"-rect", [](Settings& s) { s.ShowRect = true; }},
    Flag{"-ASC", [](Settings& s) { s.ASCIICODE = true; }},
    Flag{"-ABI", [](Settings& s) { s.WRITEABI_Calls = true; }},
    Flag{"-LOC", [](Settings& s) { s.WRITE_MRM_LOC = true; }},
    Flag{"-S", [](Settings& s) { s.SHOW_SUM = true; }},
    Flag{"-gapq", [](Settings& s) { s.DRAW_GAP_Q = true; }},
    Flag{"-phd", [](Settings& s) { s.PhredCall = true; }},
    Flag{"-wdphd", [](Settings& s) { WritePhdFile(s, true); }},
    Flag{"-g", [](Settings& s) { s.GRAPHICS = true; }},
    Flag{"-prob", [](Settings& s) { s.SAVE_BASE_PROB = true; }},
    Flag{"-rc", [](Settings& s) { s.REV_COMP = true; }},
    Flag{"-j",
         [](Settings& s) {
           // The gap score is drawn by itself instead of being combined with the quality.
           s.CombineWithGapQ = false;
           s.DRAW_GAP_Q = true;
         }},
    Flag{"-3700", [](Settings& s) { s.is3700Sequencer = true; }},
    Flag{"-noq", [](Settings& s) { s.Q_OUTPUT = false; }},
};

constexpr std::array kValueOptions{
    ValueOption{"-f",
                [](Settings& s, const std::string& value) {
                  s.WRITEABI = true;
                  s.abi_gif_name = value;
                }},
    ValueOption{"-md", [](Settings& s, const std::string& value) { s.DISPLAY = trim(value); }},
    ValueOption{"-bg", [](Settings& s, const std::string& value) { s.bg_color = value; }},
    ValueOption{"-wphd",
                [](Settings& s, const std::string& value) {
                  s.my_phd_file_name = trim(value);
                  WritePhdFile(s, false);
                }},
    ValueOption{"-s",
                [](Settings& s, const std::string& value) {
                  s.findSub = true;
                  // The pattern may be typed in either case: acGt is stored as ACGT.
                  s.search_string = sToUpper(value);
                }},
    ValueOption{"-pd",
                [](Settings& s, const std::string& value) {
                  s.phd_dir_name = value;
                  WritePhdFile(s, true);
                }},
    ValueOption{"-fd",
                [](Settings& s, const std::string& value) {
                  s.fasta_dir_name = value;
                  // -fd asks for the sequence output by itself, so -out isn't needed with it.
                  s.WRITE_FASTA_DIR = s.DUMP_OUTPUT = true;
                }},
    ValueOption{"-COL_A", [](Settings& s, const std::string& value) { s.colA = value; }},
    ValueOption{"-COL_C", [](Settings& s, const std::string& value) { s.colC = value; }},
    ValueOption{"-COL_G", [](Settings& s, const std::string& value) { s.colG = value; }},
    ValueOption{"-COL_T", [](Settings& s, const std::string& value) { s.colT = value; }},
};

// These may also stand in one argument with their value.
constexpr std::array<std::string_view, 8> kJoinedOptions{"-if", "-c",   "-out",    "-a",
                                                         "-d",  "-pos", "-MRMpos", "-loc"};

// Whole names are compared, so -c takes the next argument, while -cfoo, which carries its value
// with it, doesn't.
bool TakesValue(const std::string& name) {
  return std::ranges::count(kJoinedOptions, name) > 0 ||
         std::ranges::count(kValueOptions, name, &ValueOption::name) > 0;
}

// Sets every option apart with its value, which may look like an option itself.
std::optional<std::vector<OptionWord>> SplitArguments(const std::vector<std::string>& arguments) {
  std::vector<OptionWord> words;
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    OptionWord word{arguments[i], std::nullopt};
    if (TakesValue(word.name)) {
      if (i + 1 == arguments.size()) {
        std::printf("option %s needs a value\n", word.name.c_str());
        return std::nullopt;
      }
      // Stepping past the value keeps it from becoming a word of its own. In "-out -c x", -c is
      // the value of -out, and x is left as a word that matches nothing.
      word.value = arguments[++i];
    }
    words.push_back(std::move(word));
  }
  return words;
}

// The value of the first argument that begins with the option's letters.
std::optional<std::string> FindJoined(const std::vector<OptionWord>& words,
                                      std::string_view option) {
  const auto word = std::ranges::find_if(
      words, [&](const OptionWord& candidate) { return candidate.name.starts_with(option); });
  if (word == words.end()) return std::nullopt;
  // The exact name gives the argument after it, a longer word the letters behind the option: -cfoo
  // gives "foo". A bare -h takes no value and gives an empty string, which still tells the caller
  // that it was found.
  return word->name == option && word->value ? *word->value : word->name.substr(option.size());
}

[[nodiscard]] bool FindNumber(const std::vector<OptionWord>& words, std::string_view option,
                              std::optional<int>& number) {
  const auto text = FindJoined(words, option);
  // An option that isn't there counts as success and leaves number as it was. Only text that isn't
  // a number fails.
  if (!text) return true;
  number = common::ParseNumber<int>(*text);
  if (!number) std::printf("option %s needs a number\n", std::string(option).c_str());
  return number.has_value();
}

}  // namespace

bool ParseOptions(const std::vector<OptionWord>& words, Settings& settings) {
  // Words are applied in the order given, so where two options set the same field, the later one
  // wins.
  for (const OptionWord& word : words) {
    const auto flag = std::ranges::find(kFlags, word.name, &Flag::name);
    if (flag != kFlags.end()) flag->apply(settings);
    const auto option = std::ranges::find(kValueOptions, word.name, &ValueOption::name);
    // SplitArguments gives these names a value in each case. The empty string serves words that
    // another caller passes in without one.
    if (option != kValueOptions.end()) option->apply(settings, word.value.value_or(""));
  }
  const std::string& folder = settings.fasta_dir_name;
  // The file name is later put straight behind the folder: dir and read1 would become dirread1. An
  // empty folder name is refused as well.
  if (settings.WRITE_FASTA_DIR && !folder.ends_with('/') && !folder.ends_with('\\')) {
    std::printf("\nterminate output dir name by '/' or '\\' depending upon OS!\n");
    return false;
  }
  return true;
}

std::optional<Request> ParseCommandLine(const std::vector<std::string>& arguments) {
  const auto words = SplitArguments(arguments);
  Request request;
  // The test of words has to come first, since it keeps an empty optional from being dereferenced.
  if (!words || !ParseOptions(*words, request.settings)) return std::nullopt;
  request.wantsHelp = FindJoined(*words, "-h").has_value();
  request.listFile = FindJoined(*words, "-if");
  request.chromatogram = FindJoined(*words, "-c");
  request.sequenceId = FindJoined(*words, "-a");
  request.dumpFile = FindJoined(*words, "-d");
  if (const auto name = FindJoined(*words, "-out")) {
    request.outputName = trim(*name);
    request.settings.DUMP_OUTPUT = true;
  }
  // These files hold the program's own calls, whatever -mrm says.
  Settings& settings = request.settings;
  // This has to follow both ParseOptions and -out, because either can set the fields tested here,
  // and -mrm may stand anywhere among the arguments.
  if (settings.DUMP_OUTPUT || settings.WRITE_PHD_FILE || settings.WRITEABI) settings.MyCall = true;
  // The first number that fails ends the chain, so only one message is printed.
  if (!FindNumber(*words, "-pos", request.storedCall) ||
      !FindNumber(*words, "-MRMpos", request.ownCall) ||
      !FindNumber(*words, "-loc", request.location)) {
    return std::nullopt;
  }
  return request;
}

}  // namespace marram
