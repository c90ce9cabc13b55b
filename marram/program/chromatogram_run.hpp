#pragma once

#include <optional>
#include <string>

#include "marram/base/chromatogram.hpp"
#include "marram/display/trace_layout.hpp"
#include "marram/program/command_line.hpp"
#include "marram/program/private_folder.hpp"

namespace marram {

// One chromatogram on its way from the file to the results. What fails is reported.
class ChromatogramRun {
 public:
  explicit ChromatogramRun(Request request);

  // Finds and reads the chromatogram. False when there is nothing to call.
  [[nodiscard]] bool Load();
  // False when no base was found, or phred's calls are missing.
  [[nodiscard]] bool Call();
  [[nodiscard]] bool WriteFiles();
  // Gives the exit status when the window is closed.
  int ShowWindow();

  const Chromatogram& Result() const { return chromatogram_; }

 private:
  bool SparesInputs() const;
  bool FindFile();
  bool Read();
  bool ReadDump(const std::string& path);
  void FindShownCalls();
  bool WriteSequence();
  std::string FindPhdName() const;
  ShownCalls FindPicturedCalls() const;
  std::optional<int> FindCenter() const;

  Request request_;
  Settings& settings_;
  PrivateFolder folder_;
  std::string path_;      // of the unpacked chromatogram
  std::string fileName_;  // the outputs are named after it
  std::string name_;      // of the sequence, in the outputs
  Chromatogram chromatogram_;
  ShownCalls shown_;
};

}  // namespace marram
