// Whole runs of the built programs, with files and model fit, on simulated DNA.

#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>
#include <vector>

#include <benchmark/benchmark.h>
#include <unistd.h>

#include "common/outside_program.hpp"
#include "common/parse_number.hpp"
#include "tarpan/testing/example_tree.hpp"
#include "tarpan/trees/newick_writer.hpp"

namespace {

namespace fs = std::filesystem;

// Writes the alignment a.phy, and a.tree: the tree from which it comes. That lacks the reads, short
// pieces of the other sequences.
void WriteData(const fs::path& folder, int taxa, int columns, int reads) {
  tarpan::OneThread thread;
  const tarpan::treeInstance tr = tarpan::MakeExampleTree(
      thread,
      {.taxa = taxa, .patterns = columns, .gaps = 0.02, .minBranch = 0.85, .maxBranch = 0.99});
  std::ofstream alignment(folder / "a.phy");
  alignment << taxa + reads << ' ' << columns << '\n';
  // Tip patterns are stored as codes, and this table turns each code back into its letter.
  const std::string_view letters = tarpan::pLengths[tarpan::DNA_DATA].inverseMeaningTable;
  for (int tip = 1; tip <= taxa; ++tip) {
    alignment << tr.taxonNames[tip] << ' ';
    for (const int code : tr.cdta.tipPatterns[tip]) alignment << letters[code];
    alignment << '\n';
  }
  constexpr int kReadLength = 100;
  for (int read = 0; read < reads; ++read) {
    // With 1000 columns a start is below 900, so the piece fits into the row: read 25 starts at
    // 925 % 900 = 25. There have to be more columns than a read is long, or the remainder has no
    // valid divisor.
    const int start = read * 37 % (columns - kReadLength);
    std::string sequence(columns, '-');
    for (int i = start; i < start + kReadLength; ++i) {
      // Tips count from 1, hence the + 1. With 25 taxa, read 25 is again a piece of tip 1, but
      // from another start than read 0.
      sequence[i] = letters[tr.cdta.tipPatterns[read % taxa + 1][i]];
    }
    alignment << "read" << read << ' ' << sequence << '\n';
  }
  std::ofstream(folder / "a.tree") << tarpan::Tree2String(tr, tr.start->back);
}

// The final log likelihood as the report prints it. Placements have none.
std::string FinalScore(const fs::path& report) {
  std::string score;
  std::ifstream file(report);
  for (std::string line; std::getline(file, line);) {
    // Without a space rfind gives npos, and npos + 1 is 0, so the whole line counts as the word.
    const std::string word = line.substr(line.rfind(' ') + 1);
    // A later match replaces an earlier one, and lines that start alike but end in no number are
    // passed over. Without a match the score stays empty.
    if (line.starts_with("Final ") && common::ParseNumber<double>(word)) score = word;
  }
  return score;
}

void Run(benchmark::State& state, const std::vector<std::string>& options, int reads = 0) {
  const auto taxa = static_cast<int>(state.range(0));
  const std::string threads = std::to_string(state.range(1));
  // The process id keeps benchmarks that run at the same time out of each other's folder.
  const fs::path folder = fs::temp_directory_path() / ("tarpan_runs." + std::to_string(getpid()));
  std::vector<std::string> command = {PROGRAM_FOLDER "/tarpanHPC-SSE3"};
  // One thread means the serial program, so the step from 1 to 2 threads also compares two
  // programs.
  if (threads != "1") command = {PROGRAM_FOLDER "/tarpanHPC-PTHREADS-SSE3", "-T", threads};
  command.insert(command.end(), {"-s", "a.phy", "-m", "GTRGAMMA", "-n", "r"});
  command.insert(command.end(), options.begin(), options.end());
  for (auto _ : state) {
    // Simulating the data is off the clock. The folder is made anew for each iteration, so no run
    // finds the output of the one before.
    state.PauseTiming();
    fs::remove_all(folder);
    fs::create_directory(folder);
    WriteData(folder, taxa, 1'000, reads);
    state.ResumeTiming();
    if (!common::RunProgram(command, common::ProgramOutput::kDropped, folder).Succeeded()) {
      state.SkipWithError("the run failed");
    }
    // A search that ends sooner is no gain if its trees are worse.
    state.SetLabel("lnL " + FinalScore(folder / "Tarpan_info.r"));
  }
  fs::remove_all(folder);
  // The rate is in taxa per second; added reads don't count.
  state.SetItemsProcessed(state.iterations() * taxa);
}

// Sixteen combinations for each benchmark. The work happens in another process, so real time is
// measured: the processor time of this one would miss it.
void Sizes(benchmark::internal::Benchmark* run) {
  run->ArgNames({"taxa", "threads"})
      ->ArgsProduct({{25, 100, 300, 1'000}, {1, 2, 4, 8}})
      ->UseRealTime()
      ->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(Run, ModelFit, {"-f", "e", "-t", "a.tree"})->Apply(Sizes);
BENCHMARK_CAPTURE(Run, DefaultSearch, {"-p", "1"})->Apply(Sizes);
BENCHMARK_CAPTURE(Run, FullAnalysis, {"-f", "a", "-x", "1", "-p", "1", "-#", "100"})->Apply(Sizes);
// The 1000 reads are in the alignment but not in a.tree, which leaves them to be placed.
BENCHMARK_CAPTURE(Run, Placement, {"-f", "v", "-t", "a.tree", "-G", "0.01"}, 1'000)->Apply(Sizes);

}  // namespace
