/*
 * Prints the messages of a run: progress lines, banners, the time used and the memory needed. The
 * progress lines share one clock step, which stores the current time in the tree and counts from
 * its `t_beg`, so that must be set before. The memory check estimates the size from the tree and
 * its model, then chooses a message by size and by the `quiet` option, and may wait for an answer.
 */
#include "sorrel/trees/progress.hpp"

#include <string>

#include "sorrel/base/console.hpp"
#include "sorrel/base/files.hpp"

namespace sorrel {
namespace {

constexpr const char* kAddress = "The README of the Quillon workbench tells more";
constexpr const char* kRights = "(c) the makers of the Quillon workbench";

const std::string kRule = " " + std::string(96, 'o') + "\n";
const std::string kBlankLine = std::string(98, ' ') + "\n";

std::string Centred(const std::string& text) {
  // The text must not be longer than 98 characters, or the unsigned difference wraps around. One
  // of 35 gets 31 blanks in front.
  return std::string((98 - text.size()) / 2, ' ') + text + "\n";
}

std::string NameLine(int indent) {
  return std::string(indent, ' ') + "---  Sorrel " + kVersion + "  ---" + std::string(45, ' ') +
         "\n";
}

int ElapsedSeconds(Phylo_Tree& tree) {
  tree.t_current = std::time(nullptr);
  return static_cast<int>(tree.t_current - tree.t_beg);
}

double MegabytesNeeded(const Phylo_Tree& tree) {
  const Subst_Model& model = *tree.model;
  // An unrooted tree with three neighbours at each inner node has this many edges. The sums are
  // done in double, so large data sets don't overflow an int.
  const double edges = 2.0 * tree.n_taxa - 3.0;
  const double patterns = tree.n_patterns;
  const double states = model.n_states;
  const double classes = model.n_rate_classes;
  // An edge has two sides, and those that face a tip are left out: 4 taxa have 5 edges and 10
  // sides, of which 6 count.
  const double innerSides = 2.0 * edges - tree.n_taxa;
  return (16.0 * edges * patterns + 12.0 * edges * patterns * states + 8.0 * patterns * innerSides +
          8.0 * classes * states * states * edges +
          8.0 * classes * states * patterns * innerSides) /
         1e6;
}

void AskWhetherToContinue() {
  Sorrel_Printf("\n. Do you really want to continue ? [Y/n] ");
  const int answer = ReadKey();
  // The end of the input counts as a no, so a run without a keyboard doesn't go on.
  if (answer == EOF || answer == 'n' || answer == 'N') Warn_And_Exit("\n\n");
  // An empty line means yes. After another answer one more key is read, to take the line end
  // behind it.
  if (answer != '\n') ReadKey();
}

}  // namespace

void Print_Lk(Phylo_Tree& tree, const char* label) {
  Sorrel_Printf("\n. (%5d sec) [%15.4f] %s", ElapsedSeconds(tree), tree.c_lnL, label);
}

void Print_Pars(Phylo_Tree& tree) {
  Sorrel_Printf("\n. (%5d sec) [%5d]", ElapsedSeconds(tree), tree.c_pars);
}

void Print_Lk_And_Pars(Phylo_Tree& tree) {
  Sorrel_Printf("\n. (%5d sec) [%15.4f] [%5d]", ElapsedSeconds(tree), tree.c_lnL, tree.c_pars);
}

void Print_Banner(std::FILE* stream) {
  const std::string text = "\n" + kRule + kBlankLine + NameLine(35) + kBlankLine + Centred(kTitle) +
                           Centred(kMakers) + kBlankLine + Centred(kAddress) + kBlankLine +
                           Centred(kRights) + kBlankLine + kRule;
  Sorrel_Fprintf(stream, "%s", text.c_str());
}

void Print_Banner_Small(std::FILE* stream) {
  const std::string text =
      "\n" + kRule + NameLine(36) + Centred(kAddress) + Centred(kRights) + kRule;
  Sorrel_Fprintf(stream, "%s", text.c_str());
}

void Print_Data_Set_Number(const Run_Options& options, std::FILE* stream) {
  // The number in the options counts from 0, the printed one from 1.
  Sorrel_Fprintf(stream, "\n%s%33s[ Data set number %3d ]%43s\n%s", kBlankLine.c_str(), "",
                 options.curr_data_set + 1, "", kBlankLine.c_str());
}

void Print_Time_Info(std::time_t t_beg, std::time_t t_end) {
  const int seconds = static_cast<int>(t_end - t_beg);
  // 7325 seconds are 2 hours, 122 % 60 = 2 minutes and 5 seconds.
  Sorrel_Printf("\n\n. Time used %dh%dm%ds\n", seconds / 3600, seconds / 60 % 60, seconds % 60);
  Sorrel_Printf("\n%s\n", std::string(96, 'o').c_str());
}

void Check_Memory_Amount(const Phylo_Tree& tree) {
  const bool quiet = tree.options->quiet;
  const double megabytes = MegabytesNeeded(tree);
  // Above 256 the warning comes even in a quiet run, and only the question is left out. Up to 256
  // a quiet run prints nothing.
  if (megabytes > 256.0) {
    Sorrel_Printf("\n. WARNING: this analysis requires at least %.0f Mo of memory space.\n",
                  megabytes);
    if (!quiet) AskWhetherToContinue();
  } else if (!quiet && megabytes > 100.0) {
    Sorrel_Printf("\n. WARNING: this analysis will use at least %.0f Mo of memory space...\n",
                  megabytes);
  } else if (!quiet) {
    Sorrel_Printf("\n. This analysis requires at least %.0f Mo of memory space.\n", megabytes);
  }
}

}  // namespace sorrel
