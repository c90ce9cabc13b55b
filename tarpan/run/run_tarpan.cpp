/*
 * A run goes from the command line through reading the input, checking the columns and preparing
 * the data to the function of the chosen mode. Settings and tree are passed along from step to
 * step, and each step relies on what the earlier ones filled in. Runs that need only the alignment
 * stop before the preparation. Whatever goes wrong comes up as an exception and is turned into the
 * exit status in one place, where the tree and the threads are already gone.
 */
#include "tarpan/run/run_tarpan.hpp"

#include <algorithm>
#include <cstddef>
#include <cstdio>
#include <exception>
#include <new>
#include <string>
#include <vector>

#include "common/simd/flush_to_zero.hpp"
#include "tarpan/alignment/alignment_check.hpp"
#include "tarpan/alignment/derived_alignments.hpp"
#include "tarpan/alignment/exclusion_file.hpp"
#include "tarpan/alignment/phylip_reader.hpp"
#include "tarpan/alignment/site_patterns.hpp"
#include "tarpan/base/console.hpp"
#include "tarpan/base/files.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/likelihood/gene_trees.hpp"
#include "tarpan/models/invariant_sites.hpp"
#include "tarpan/options/command_line.hpp"
#include "tarpan/options/file_names.hpp"
#include "tarpan/records/analyses.hpp"
#include "tarpan/reports/closing_summary.hpp"
#include "tarpan/reports/run_header.hpp"
#include "tarpan/run/data_checks.hpp"
#include "tarpan/run/modes.hpp"
#include "tarpan/trees/taxa_of_trees.hpp"

namespace tarpan {
namespace {

// The last steps of the fit move alpha and the invariable sites against each other, so it must not
// end early.
void LowerEpsilon(analysisDef& adef) {
  // An epsilon of 0.1 is lowered to 0.001, while 0.0001 is already strict enough and stays. Runs
  // without invariable sites keep theirs.
  constexpr double kLargestEpsilon = 0.001;
  if (!adef.estimateInvariant || adef.likelihoodEpsilon <= kLargestEpsilon) return;
  printBothOpen(
      "\nYou are using a proportion of Invariable sites estimate, although I don't\n"
      "like it. The likelihood epsilon \"-f e\" will be automatically lowered to 0.001\n"
      "to avoid unfavorable effects caused by simultaneous optimization of alpha and P-Invar\n");
  adef.likelihoodEpsilon = kLargestEpsilon;
}

// The settings aren't const here because LowerEpsilon may still change them. Nothing after this
// step does.
void ReadInput(treeInstance& tr, analysisDef& adef) {
  if (adef.treeTaxaOnly) extractTaxaFromTopology(tr);
  getinput(adef, tr);
  FindOutgroups(tr);
  makeFileNames();
  LowerEpsilon(adef);
}

// Whether the run needs no more than the alignment as it was read.
bool EndsWithColumns(const analysisDef& adef) {
  return adef.excludeColumns || adef.mode == SPLIT_PARTITIONS || adef.mode == VERIFY_ALIGNMENT;
}

void WorkOnColumns(const treeInstance& tr, const analysisDef& adef) {
  // This comes before the checks, so a run that only excludes columns never gets to them.
  if (adef.excludeColumns) {
    handleExcludeFile(tr, adef);
    return;
  }
  // The taxa came from trees, so there are no sequences to look at.
  if (adef.treeTaxaOnly) return;
  if (TraitsOf(adef).checksSequences) {
    checkSequences(tr, adef);
  } else {
    CheckTaxonNames(tr);
  }
  WarnAboutNucleotides(tr);
  if (adef.mode == SPLIT_PARTITIONS) splitMultiGene(tr);
  if (adef.mode == VERIFY_ALIGNMENT) std::puts("Alignment format can be read by Tarpan ");
}

bool PlacesTaxa(const analysisDef& adef) {
  return TraitsOf(adef).missingTaxa == MissingTaxa::kPlaced;
}

// Under a gamma distribution the number of discrete categories is kGammaCategories. A CAT run
// keeps that number too, since it can change to gamma later, unless it is known to stay under CAT;
// then one is enough. A bootstrap without branch lengths gets 1, for example, but the same one
// with branch lengths keeps kGammaCategories, if nothing else holds it under CAT.
void setRateHetAndDataIncrement(treeInstance& tr, const analysisDef& adef) {
  tr.discreteRateCategories = kGammaCategories;
  tr.maxCategories = adef.rateCategoryCount;
  if (!isCat(adef)) {
    tr.rateHetModel = adef.estimateInvariant ? GAMMA_I : GAMMA;
    return;
  }
  tr.rateHetModel = CAT;
  const bool staysUnderCat =
      (adef.boot != 0 && !adef.bootstrapBranchLengths) || PlacesTaxa(adef) || tr.stayUnderCat;
  if (staysUnderCat) tr.discreteRateCategories = 1;
}

void PrepareData(treeInstance& tr, const analysisDef& adef) {
  if (!adef.treeTaxaOnly) {
    makeweights(adef, tr);
    CheckPartitions(tr);
  }
  // Where missing taxa are placed, the count follows the tree that was given and not the
  // alignment: 50 taxa in the tree make 49, however many the alignment has.
  tr.innerVectorCount = PlacesTaxa(adef) ? countTaxaInTopology() - 1 : tr.mxtips;
  setRateHetAndDataIncrement(tr, adef);
  // The rest works on the columns, which such a run doesn't have. The vector count and the rate
  // model above are set for it all the same.
  if (adef.treeTaxaOnly) return;
  threadFixModelIndices(tr);
  makeMissingData(tr);
  if (adef.estimateInvariant) genericInvariant(tr);
}

void Run(std::span<const std::string> words, const ThreadStarter& startThreads) {
  // Taken before anything else, so that the time for options and input counts as well. It is kept
  // here until there is a tree to hold it.
  const double masterTime = gettime();
  common::FlushTinyNumbersToZero();
  analysisDef settings;
  treeOptions options;
  // Leaves out the name of the program. With no words at all the offset is 0, as a span mustn't be
  // cut beyond its end.
  get_args(words.subspan(std::min<std::size_t>(1, words.size())), startThreads != nullptr, settings,
           options);
  // A view of the same object and no copy, so an epsilon that ReadInput lowers is seen through it
  // as well.
  const analysisDef& adef = settings;
  CheckInputFiles();
  // Null marks a run that ends with the columns. FindMode isn't asked about such a run.
  const Mode* const mode = EndsWithColumns(adef) ? nullptr : &FindMode(adef);

  // The tree refers to this runner, so it has to be declared first: then it is destroyed after the
  // tree.
  const std::unique_ptr<JobRunner> threads =
      startThreads != nullptr ? startThreads(adef.NumberOfThreads) : std::make_unique<OneThread>();
  treeInstance tr(*threads, options);
  tr.masterTime = masterTime;
  for (const std::string& word : words) tr.invocation += word + " ";
  ReadInput(tr, settings);
  tr.parsimonySeed = adef.parsimonySeed;
  WorkOnColumns(tr, adef);
  if (mode == nullptr) return;
  PrepareData(tr, adef);
  printModelAndProgramInfo(tr, adef);
  mode->run(tr, adef);
  if (mode->hasSummary) finalizeInfoFile(tr, adef);
}

// Runs, and returns the exit status.
int RunToTheEnd(std::span<const std::string> words, const ThreadStarter& startThreads) {
  // The order of the handlers matters: bad_alloc is a std::exception too, and behind the general
  // handler its own message would never appear. A RunEnd brings its status along and nothing more
  // is printed here. The other two end with -1.
  try {
    Run(words, startThreads);
    return 0;
  } catch (const RunEnd& end) {
    return end.Status();
  } catch (const std::bad_alloc&) {
    std::puts("\nError: there is not enough memory for this run, exiting ...");
  } catch (const std::exception& error) {
    std::printf("\nError: %s, exiting ...\n", error.what());
  }
  return -1;
}

}  // namespace

int RunTarpan(int argc, char** argv, const ThreadStarter& startThreads) {
  const std::vector<std::string> words(argv, argv + argc);
  const int status = RunToTheEnd(words, startThreads);
  // A run that was refused leaves its name free.
  if (status != 0 && infoFile.created && !HasResults()) {
    std::remove(infoFile.infoFileName.c_str());
  }
  return status;
}

}  // namespace tarpan
