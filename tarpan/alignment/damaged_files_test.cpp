/*
 * Damages small input files at random and checks that reading them either ends with a message or
 * leaves consistent records. Damage changes a text, WriteFiles puts the set of files in place, and
 * the test runs the reading steps on them in a fresh state 500 times.
 */
#include <algorithm>
#include <numeric>
#include <random>

#include <gmock/gmock.h>

#include "tarpan/alignment/alignment_check.hpp"
#include "tarpan/alignment/exclusion_file.hpp"
#include "tarpan/alignment/site_patterns.hpp"
#include "tarpan/alignment/testing/alignment_test.hpp"

namespace tarpan {
namespace {

class DamagedFilesTest : public AlignmentTest {
 protected:
  // One to three changes to the text, mostly with characters that mean something there.
  std::string Damage(std::string text) {
    for (auto changes = random_() % 3 + 1; changes > 0; --changes) {
      const std::size_t place = random_() % (text.size() + 1);
      const std::size_t length = random_() % 3 == 0 ? random_() % 20 : 1;
      // The copy comes from the text itself, so numbers, separators and line ends turn up in wrong
      // places.
      const std::string copy = text.substr(random_() % (text.size() + 1), length);
      switch (random_() % 4) {
        case 0:
          text.erase(place, length);
          break;
        case 1:
          text.insert(place, copy);
          break;
        case 2:
          text.replace(place, std::min(length, text.size() - place), copy);
          break;
        default:
          text.insert(place, 1, static_cast<char>(random_() % 256));
      }
    }
    return text;
  }

  // Damages one of the files, or none.
  void WriteFiles() {
    const std::string alignment =
        "5 12\none ACGT01ARA-\ntwo ACGA11ARAV\nthree ACGG01AXA-\nfour TCGT0?NRAV\n"
        "five ACNT01CRAV\n\nGT\nGC\nNN\nTT\nGG\n";
    std::vector<std::string> texts = {
        alignment, "DNA, a = 1-4, 11-12\nBIN, b = 5,6\nWAGF, c = 7-10\\2\nMTREV, d = 8-10\\2\n",
        "(..)....\n..()\n", "1 2 1 1 0 1 1 1 1 3 1 1\n", "2-3 11-12\n"};
    // The damaged text may go unused, as structure and weights exclude each other and the
    // exclusion file is read in few rounds.
    std::string& text = texts[random_() % texts.size()];
    text = Damage(text);
    GivePartitions(texts[1]);
    if (random_() % 2 == 0) {
      GiveStructure(texts[2]);
    } else {
      GiveWeights(texts[3]);
    }
    runFiles.excludeFileName = WriteInput("out", texts[4]);
    runFiles.seq_file = WriteInput("a.phy", texts[0]);
  }

  // The fixed seed gives the same damage in each run, so that a failure can be repeated.
  std::minstd_rand random_{1};
};

TEST_F(DamagedFilesTest, AreReadSoundlyOrRefused) {
  int readCount = 0;
  for (int round = 0; round < 500; ++round) {
    // Settings and records start anew, so that a refused round can't affect the next.
    adef_ = {};
    adef_.perGeneBranchLengths = true;
    runFiles = {};
    treeInstance tr(threads_);
    WriteFiles();
    const std::string output = OutputOf([&] {
      getinput(adef_, tr);
      if (round % 100 == 0) handleExcludeFile(tr, adef_);
      checkSequences(tr, adef_);
      makeweights(adef_, tr);
    });
    if (status_ != 0) {
      EXPECT_NE(output, "");
      continue;
    }
    ++readCount;
    // Holds because perGeneBranchLengths is set above.
    EXPECT_EQ(tr.numBranches, tr.NumberOfModels()) << Read("a.phy") << Read("parts");
    EXPECT_EQ(tr.partitionData.back().upper, tr.cdta.endsite);
    EXPECT_EQ(std::accumulate(tr.rdta.columnWeight.begin() + 1, tr.rdta.columnWeight.end(), 0),
              tr.fullSites);
  }
  // Fails if nearly every input is refused, as the checks above would then prove little.
  EXPECT_GT(readCount, 50);
}

}  // namespace
}  // namespace tarpan
