/*
 * Finds the distinct gaps of an alignment, codes each as a further character and writes bases and
 * codes as a NEXUS file. Setup comes first, as the other steps work on the sequences it is given.
 * Analysis then lists the gaps in gaps_ and fills indels_, where a row is a sequence and a column
 * is the place of a gap in gaps_; the matrix and the region table both rely on this order.
 * GenerateOutFile asks for a name and builds the file from these results.
 */
#include "seqtools/indelcoder/simple_method.hpp"

#include <cstdio>
#include <fstream>
#include <map>
#include <sstream>
#include <unordered_map>

#include "common/format.hpp"
#include "common/save_file.hpp"
#include "seqtools/indelcoder/console.hpp"

namespace indelcoder {
namespace {

constexpr long kNameWidth = 30;  // of a name in the matrix

}  // namespace

void Simple_Method::Setup(DNA* dna) { dna_ = dna; }

void Simple_Method::Reset(DNA* dna) {
  *this = Simple_Method(format_);
  *dna = DNA();
}

void Simple_Method::Analysis() {
  // FindGaps overwrites the gaps it finds, so the sequences are saved and then put back without a
  // question; the matrix needs their '-' again. gaps_ is only added to, so a second analysis needs
  // a Reset first.
  dna_->BackupDNA();
  FindGaps(0, dna_->GetMaxBases() - 1);
  dna_->RestoreDNA(false);
  SortbyGaps();
}

void Simple_Method::FindGaps(long first, long last) {
  for (long column = first; column <= last; ++column) {
    std::unordered_map<long, long> gapByEnd;  // of the gaps that start here
    for (long sequence = 0; sequence < dna_->GetNum_Strands(); ++sequence) {
      // Columns already taken into a gap hold '*' by now, so a '-' starts a new one. In A--T the
      // gap 1-2 is taken at column 1, and column 2 is passed over.
      if (dna_->CheckBase(sequence, column) != '-') continue;
      long end = column;
      for (; dna_->CheckBase(sequence, end) == '-'; ++end) dna_->ChangeBase(sequence, end, '*');
      // The count is the index that a new gap is about to get, so it must be taken before Insert.
      // Sequences whose gaps end alike get the index of the first such gap.
      const auto [gap, isNew] = gapByEnd.try_emplace(end - 1, gaps_.ReturnCount());
      if (isNew) gaps_.Insert(column, end - 1);
      gaps_.AddStrand(gap->second, sequence);
    }
  }
}

void Simple_Method::UnkownRegion(char mode, long indel, long column) {
  if (mode != 'L' && mode != 'T') Stop("Error in Simple_Method::UnkownRegion()");
  for (long sequence = 0; sequence < dna_->GetNum_Strands(); ++sequence) {
    const long start = dna_->CheckMIAList(sequence, 0);
    const long end = dna_->CheckMIAList(sequence, 1);
    // A negative end stands for none and would otherwise pass the test against the column; a
    // negative start fails it by itself.
    const bool isCovered = mode == 'L' ? start >= column : end >= 0 && end <= column;
    if (isCovered) indels_[sequence][indel] = '-';
  }
}

// The sequences of the longer gap can't show whether they would have the shorter one.
void Simple_Method::MarkCovered(long covered, long covering) {
  for (long k = 0; k < gaps_.GetStrandCount(covering); ++k) {
    indels_[gaps_.GetStrandNum(covering, k)][covered] = '-';
  }
}

void Simple_Method::SortbyGaps() {
  indels_.assign(dna_->GetNum_Strands(), std::string(IndelCount(), '0'));
  // The entry behind the last sequence serves as a bound for all of them, which spares the walk
  // through the sequences where no unaligned end can reach the gap.
  const long lead = dna_->CheckMIAList(dna_->GetNum_Strands(), 0);
  const long trail = dna_->CheckMIAList(dna_->GetNum_Strands(), 1);
  for (long i = 0; i < IndelCount(); ++i) {
    long first = 0;
    long last = 0;
    gaps_.GetPosition(i, first, last);
    if (lead >= first) UnkownRegion('L', i, first);
    if (last >= trail) UnkownRegion('T', i, last);

    // Gaps are in the order of their first columns, so those behind `last` don't touch this one.
    long otherFirst = 0;
    long otherLast = 0;
    for (long j = i + 1; gaps_.GetPosition(j, otherFirst, otherLast) && otherFirst <= last; ++j) {
      // The gap j doesn't start before i, so this case needs equal starts. The gap 3-7 covers 5-6,
      // but 3-5 and 4-7 only overlap, and neither covers the other.
      if (first >= otherFirst && otherLast >= last) {
        MarkCovered(i, j);
      } else if (last >= otherLast) {
        MarkCovered(j, i);
      }
    }
    // A sequence has no second gap inside one of its own, so MarkCovered and this line don't
    // compete for a cell.
    for (long k = 0; k < gaps_.GetStrandCount(i); ++k) indels_[gaps_.GetStrandNum(i, k)][i] = '1';
  }
}

// Two names that are cut to the same one would make the matrix unreadable.
void Simple_Method::RequireDistinctNames() const {
  std::map<std::string, std::string> wholeNames;  // by what is written of them
  for (long sequence = 0; sequence < dna_->GetNum_Strands(); ++sequence) {
    std::ostringstream written, whole;
    dna_->NameToFile(written, sequence, kNameWidth);
    dna_->NameToFile(whole, sequence, 0);
    const auto [entry, isNew] = wholeNames.try_emplace(written.str(), whole.str());
    // Sequences with the same whole name are let through.
    if (isNew || entry->second == whole.str()) continue;
    Stop(common::Format("%s and %s have the same first %ld characters, and no more are written.\n",
                        entry->second.c_str(), whole.str().c_str(), kNameWidth));
  }
}

bool Simple_Method::GenerateOutFile() {
  RequireDistinctNames();
  // A name left here means that an earlier call didn't get its file written.
  if (!outputName_.empty() &&
      IsNo(
          AskForWord("An output file is already in use.  Do you wish to close it and continue?"))) {
    std::fputs("A new Output file was NOT created.", stdout);
    return false;
  }
  outputName_ = AskForWord("Enter a name for the output file: ");
  if (dna_->IsReadFrom(outputName_)) Stop("The output would replace the sequences.\n");
  // Append mode creates the file or finds out that it can't be opened, without touching contents
  // it already has.
  if (!std::ofstream(outputName_, std::ios::app)) StopWithReason("");
  if (!WriteResultToFile()) {
    std::fputs("File Could Not Be Written To.", stdout);
    return false;
  }
  outputName_.clear();
  return true;
}

bool Simple_Method::WriteResultToFile() const {
  if (outputName_.empty()) {
    std::fputs("No output file specified.", stdout);
    return false;
  }
  std::ostringstream file;
  WriteHeader(file);
  WriteRuler(file);
  WriteMatrix(file);
  WriteRegions(file);
  return common::SaveFile(outputName_, file.view());
}

void Simple_Method::WriteHeader(std::ostream& file) const {
  const long baseCount = dna_->GetMaxBases();
  const long characterCount = baseCount + IndelCount();
  file << "#NEXUS\nBEGIN DATA;\n"
       << common::Format("\tDIMENSIONS NTAX=%ld NCHAR=%ld;\n", dna_->GetNum_Strands(),
                         characterCount)
       << "\tFORMAT MISSING=? GAP=- INTERLEAVE=No ";
  // With 12 bases and no gaps the mixed declaration would name the characters 13-12, an empty
  // range.
  if (format_ == MatrixFormat::kMixed && IndelCount() == 0) {
    file << "DATATYPE=DNA;\n";
  } else if (format_ == MatrixFormat::kMixed) {
    file << common::Format("DATATYPE=mixed(dna:1-%ld,standard:%ld-%ld);\n", baseCount,
                           baseCount + 1, characterCount);
  } else {
    file << "DATATYPE=DNA SYMBOL=\"01\";\n\tOPTIONS GAPMODE=MISSING;\n";
  }
  file << "MATRIX\n\n";
}

// The column numbers, read from top to bottom.
void Simple_Method::WriteRuler(std::ostream& file) const {
  for (const long unit : {1000, 100, 10, 1}) {
    std::string line = std::string(34, ' ') + '[';
    for (long column = 1; column <= dna_->GetMaxBases() + IndelCount(); ++column) {
      if (unit == 1000) {
        line += std::to_string(column / unit);
      } else {
        // For column 123 the tens line shows 2: 123 / 10 is 12, and 12 % 10 leaves 2.
        line += static_cast<char>('0' + column / unit % 10);
      }
    }
    file << line << "]\n";
  }
  file << '\n';
}

void Simple_Method::WriteMatrix(std::ostream& file) const {
  for (long sequence = 0; sequence < dna_->GetNum_Strands(); ++sequence) {
    dna_->NameToFile(file, sequence, kNameWidth);
    file << "     ";
    dna_->SequenceToFile(file, sequence);
    file << indels_[sequence] << "\n\n";
  }
  file << ";\nEND;\n\n";
}

void Simple_Method::WriteRegions(std::ostream& file) const {
  file << "[ Indel Character     Sequence Region ]\n"
          "[ ---------------     --------------- ]\n"
          "[                                     ]\n";
  long first = 0;
  long last = 0;
  for (long i = 0; gaps_.GetPosition(i, first, last); ++i) {
    // Indices count from 0 and the file counts from 1: with 12 bases, the first gap at 3-7 is
    // printed as character 13 and region 4-8.
    file << common::Format("[ %ld             %ld-%ld         ]\n", dna_->GetMaxBases() + i + 1,
                           first + 1, last + 1);
  }
}

void Simple_Method::Testing_Display() const { gaps_.Display(); }

}  // namespace indelcoder
