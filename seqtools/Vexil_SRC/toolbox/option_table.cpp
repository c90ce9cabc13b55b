/*
 * Fills a table of options from a command line. GetArgs checks the table's size, prints the usage
 * list when no arguments came and a required value is empty, and otherwise hands the arguments in
 * order to TakeArgument, which writes straight into the caller's table. The first bad argument
 * ends the run, and values stored before it stay.
 */
#include "seqtools/Vexil_SRC/toolbox/option_table.hpp"

#include <algorithm>
#include <cstdio>

#include "seqtools/Vexil_SRC/toolbox/letter_case.hpp"

namespace vexil {
namespace {

void PrintUsage(std::span<const VexilOption> table, const char* program) {
  std::fprintf(stderr, "\n%s   arguments:\n\n", program);
  for (const VexilOption& option : table) {
    std::fprintf(stderr, "  -%c  %s ", option.letter, option.description.c_str());
    if (option.optional == 'T') std::fputs("  [Optional]", stderr);
    std::fputs("\n", stderr);
    if (!option.value.empty()) std::fprintf(stderr, "    default = %s\n", option.value.c_str());
  }
  std::fputs("\n", stderr);
}

std::string_view WithoutQuotes(std::string_view value) {
  const bool isQuoted = value.size() > 1 && value.starts_with('\'') && value.ends_with('\'');
  return isQuoted ? value.substr(1, value.size() - 2) : value;
}

int TakeArgument(std::span<VexilOption> table, std::string_view argument) {
  if (!argument.starts_with('-')) {
    std::fputs("Arguments must start with -", stderr);
    return 0;
  }
  // A lone "-" has no letter and so matches no row. The size check also keeps substr(2) below from
  // throwing: "-f" just gives an empty value.
  const auto hasLetter = [argument](const VexilOption& option) {
    return argument.size() > 1 && LowerCase(option.letter) == LowerCase(argument[1]);
  };
  const auto option = std::ranges::find_if(table, hasLetter);
  if (option == table.end()) {
    // data() can be printed with %s because the view spans a whole C string from argv.
    std::fprintf(stderr, "Invalid argument tag in %s\n", argument.data());
    return 0;
  }
  option->value = WithoutQuotes(argument.substr(2));
  return 1;
}

}  // namespace

int GetArgs(std::span<VexilOption> table, int argc, const char* const* argv) {
  constexpr std::size_t kMaxRows = 50;
  if (table.empty() || table.size() > kMaxRows) {
    std::fputs("GetArgs:  Invalid number of args.\n", stderr);
    return 0;
  }
  const auto isMissing = [](const VexilOption& option) {
    return option.optional == 'F' && option.value.empty();
  };
  if (argc <= 1 && std::ranges::any_of(table, isMissing)) {
    PrintUsage(table, argc == 1 ? argv[0] : "");
    return 0;
  }
  const auto take = [table](const char* argument) { return TakeArgument(table, argument) == 1; };
  // min(argc, 1) skips the program's name; with argc 0 the range is empty and the result 1.
  return std::all_of(argv + std::min(argc, 1), argv + argc, take) ? 1 : 0;
}

}  // namespace vexil
