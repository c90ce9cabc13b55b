#pragma once

#include <string>

#include "common/testing/program_test.hpp"
#include "tarpan/alignment/phylip_reader.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {

// Reads an alignment and its files from a folder of the test's own.
class AlignmentTest : public common::ProgramTest {
 protected:
  AlignmentTest() { runFiles = {}; }
  ~AlignmentTest() override { runFiles = {}; }

  std::string Path(const std::string& name) const { return (Folder() / name).string(); }

  std::string WriteInput(const std::string& name, const std::string& text) const {
    Write(name, text);
    return Path(name);
  }
  void GivePartitions(const std::string& text) {
    runFiles.modelFileName = WriteInput("parts", text);
    adef_.useMultipleModel = true;
  }
  void GiveWeights(const std::string& text) {
    runFiles.weightFileName = WriteInput("weights", text);
    adef_.useColumnWeights = true;
  }
  void GiveStructure(const std::string& text) {
    runFiles.secondaryStructureFileName = WriteInput("structure", text);
    adef_.useSecondaryStructure = true;
  }

  // What reading the alignment prints.
  std::string ReadAlignment(const std::string& text) {
    runFiles.seq_file = WriteInput("a.phy", text);
    return OutputOf([&] { getinput(adef_, tr_); });
  }

  // What a step prints. `status_` is 0, or what it ended the run with.
  template <class Step>
  std::string OutputOf(const Step& step) {
    status_ = 0;
    testing::internal::CaptureStdout();
    try {
      step();
    } catch (const RunEnd& end) {
      status_ = end.Status();
    }
    return testing::internal::GetCapturedStdout();
  }

  // The columns of a taxon as characters.
  std::string Characters(int taxon) const {
    std::string text;
    for (int column = 1; column <= tr_.rdta.sites; ++column) {
      const int dataType = tr_.partitionData[tr_.columnPartition[column]].dataType;
      text += getInverseMeaning(dataType, tr_.rdta.y[taxon][column]);
    }
    return text;
  }

  OneThread threads_;
  treeInstance tr_{threads_};
  analysisDef adef_;
  int status_ = 0;
};

}  // namespace tarpan
