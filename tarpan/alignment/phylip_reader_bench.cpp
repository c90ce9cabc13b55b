/*
 * Measures reading an alignment and compressing it to patterns, for 100 taxa and 1000 to a million
 * sites. The file is written once before the timed loop and removed after it, while each iteration
 * starts with a new tree and new settings.
 */
#include "tarpan/alignment/phylip_reader.hpp"

#include <filesystem>
#include <fstream>
#include <random>
#include <string>

#include <benchmark/benchmark.h>

#include "tarpan/alignment/site_patterns.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

constexpr int kTaxa = 100;

// Each sequence differs from the one before at every twentieth site.
std::string WriteRelatedSequences(int sites) {
  std::string path = std::filesystem::temp_directory_path() / "tarpan_alignment_bench.phy";
  std::ofstream file(path);
  file << kTaxa << " " << sites << "\n";
  // A fixed seed gives the same file in each run.
  std::minstd_rand random(1);
  std::string sequence(sites, 'A');
  for (int taxon = 0; taxon < kTaxa; ++taxon) {
    // Draws can hit a site twice or pick the letter already there, so sites / 20 is the upper
    // limit of changes.
    for (int i = 0; i < sites / 20; ++i) sequence[random() % sites] = "ACGT"[random() % 4];
    file << "t" << taxon << " " << sequence << "\n";
  }
  return path;
}

// Items: characters. From the file to the patterns.
void BM_ReadAndCompress(benchmark::State& state) {
  const int sites = static_cast<int>(state.range(0));
  runFiles.seq_file = WriteRelatedSequences(sites);
  OneThread threads;
  for (auto _ : state) {
    treeInstance tr(threads);
    analysisDef adef;
    getinput(adef, tr);
    makeweights(adef, tr);
    benchmark::DoNotOptimize(tr.cdta.endsite);
  }
  state.SetItemsProcessed(state.iterations() * sites * kTaxa);
  std::filesystem::remove(runFiles.seq_file);
}
BENCHMARK(BM_ReadAndCompress)->RangeMultiplier(10)->Range(1000, 1'000'000);

}  // namespace
}  // namespace tarpan
