// Reports the average synonymous and non-synonymous divergence of pairwise codon comparisons.

#include <cstdio>
#include <exception>
#include <fstream>
#include <new>
#include <string_view>

#include "seqtools/codoncov/covariance.hpp"

namespace codoncov {
namespace {

void PrintUsage(const char* program) {
  const std::string_view path = program == nullptr ? "<program>" : program;
  // Without a '/' rfind gives npos, and npos + 1 wraps to 0, so the whole name stays. The view
  // runs to the end of the C string, so data() is still null-terminated.
  std::printf("Usage: %s codons.##\n", path.substr(path.rfind('/') + 1).data());
  std::puts("       Computes covariances of all pairwise comparisons.\n");
  std::puts("Actually, computes covariances for all _pairs_ of pairwise comparisons!\n");
}

void PrintEstimate(const char* name, const Estimate& estimate) {
  std::printf("Average %s:         %.6f\n", name, estimate.average);
  std::printf("Variance(%s):       %.6f\n", name, estimate.variance);
  std::printf("Std Deviation(%s):  %.6f\n", name, estimate.deviation);
}

// Reads the full table before printing, so a damaged one leaves no partial report.
int ReportTable(const char* path) {
  std::ifstream table(path, std::ios::binary);
  if (!table) {
    std::fprintf(stderr, "Cant open codon input file [%s]\n", path);
    return 1;
  }
  const std::vector<Comparison> comparisons = ReadComparisons(table);
  // ReadComparisons returns normally after a failed read, so a table that was cut short by one is
  // caught here.
  if (table.bad()) {
    std::fprintf(stderr, "Cant read codon input file [%s]\n", path);
    return 1;
  }
  ReportUnequalPairs(comparisons);
  const Divergence synonymous = EstimateDivergence(comparisons, &Split::synonymous);
  const Divergence nonsynonymous = EstimateDivergence(comparisons, &Split::nonsynonymous);
  std::puts("");
  PrintEstimate("ps", synonymous.proportion);
  PrintEstimate("ds", synonymous.distance);
  std::puts("");
  PrintEstimate("pn", nonsynonymous.proportion);
  PrintEstimate("dn", nonsynonymous.distance);
  // The text may still sit in the buffer, and a full disk, for instance, may show only at the
  // flush.
  if (std::fflush(stdout) == 0) return 0;
  std::fputs("The report could not be written\n", stderr);
  return 1;
}

}  // namespace
}  // namespace codoncov

int main(int argc, char** argv) {
  try {
    if (argc == 2) return codoncov::ReportTable(argv[1]);
    codoncov::PrintUsage(argv[0]);
  } catch (const std::bad_alloc&) {
    // This handler has to come before the one for std::exception, the base class, which would
    // catch the error otherwise.
    std::fprintf(
        stderr,
        "Allocation failed, inadequate memory -- value for PAIRLISTSIZE=%d is probably too "
        "large\n",
        codoncov::PAIRLISTSIZE);
  } catch (const std::exception& error) {
    // The messages of ReadComparisons bring their own line end, so none is added.
    std::fputs(error.what(), stderr);
  }
  // Reached after the usage text as well, so a wrong number of arguments counts as a failure.
  return 1;
}
