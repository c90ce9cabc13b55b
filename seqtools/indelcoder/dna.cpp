/*
 * Loads aligned sequences from a file the user names and lets them be inspected, edited, backed up
 * and printed. GetStrands drives the loading: one of two readers fills the parallel lists of names
 * and sequences, RequireAlignment insists on equal lengths, and RemoveLeadTrail then marks the
 * unaligned ends and notes their bounds. Once sequences are held, another GetStrands stops the
 * program. Later edits change the sequences but not the noted bounds.
 */
#include "seqtools/indelcoder/dna.hpp"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "common/byte_order_mark.hpp"
#include "common/format.hpp"
#include "seqtools/indelcoder/console.hpp"

namespace indelcoder {
namespace {

constexpr std::size_t kNameStart = 4;  // behind '>', a type of two characters and ';'

// The reason that is shown when the words simply end too early.
[[noreturn]] void StopAtEnd(const char* prefix) {
  if (errno == 0) errno = ENODATA;
  StopWithReason(prefix);
}

}  // namespace

void DNA::GetStrands(char mode) {
  if (!IsEmpty()) Stop("Something is wrong.");
  fileName_ = AskForWord("Please enter the name of the file containing the sequences: ");
  std::ifstream file(fileName_, std::ios::binary);
  if (!file) Stop("File could not be opened.");
  // StopAtEnd takes any other value for the reason of the failure, so leftovers must go.
  errno = 0;
  common::SkipByteOrderMark(file);
  const bool isRead = mode == 'a' ? GetSequenceInfo_FASTA(file) : GetSequenceInfo_PIR(file);
  if (!isRead) Stop("Error reading from file.");
  RequireAlignment();
  RemoveLeadTrail();
}

bool DNA::IsReadFrom(const std::string& fileName) const {
  std::error_code error;
  return std::filesystem::equivalent(fileName_, fileName, error);
}

bool DNA::GetSequenceInfo_PIR(std::istream& file) {
  std::string word;
  if (!(file >> word)) StopAtEnd("Reading File");
  if (!word.starts_with('>')) Stop("Bad File.\n");
  do {
    if (!word.starts_with('>')) Stop("!Bad File.\n");
    // ">P1;ABC" passes and yields "ABC", while ">P1;" has just 4 characters and no name.
    if (word.size() <= kNameStart) Stop("Bad File.\n");
    names_.push_back(word.substr(kNameStart));
    std::string sequence;
    sequence.reserve(static_cast<std::size_t>(maxBases_));
    for (;;) {
      if (!(file >> word)) StopAtEnd("Reading File.\n");
      // The '*' has to open a word of its own; the words before it are joined into one sequence.
      if (word.starts_with('*')) break;
      sequence += word;
    }
    maxBases_ = std::max(maxBases_, static_cast<long>(sequence.size()));
    sequences_.push_back(std::move(sequence));
  } while (file >> word);
  // Running out of words is the normal end here, so only a real read error counts.
  if (file.bad()) StopWithReason("!!Reading File.");
  return true;
}

bool DNA::GetSequenceInfo_FASTA(std::istream& file) {
  long count = 0;
  if (!(file >> count >> maxBases_)) return false;
  char mark = ' ';
  std::string name;
  std::string sequence;
  // Stops at the announced count or when the input runs out, and stores an entry only when mark,
  // name and sequence were all read.
  while (GetNum_Strands() < count && file >> mark >> name >> sequence) {
    names_.push_back(name);
    sequences_.push_back(sequence);
  }
  return true;
}

// Gaps mean nothing unless the same column is the same place in every sequence.
void DNA::RequireAlignment() const {
  if (maxBases_ <= 0) Stop("Bad File.\n");
  for (long i = 0; i < GetNum_Strands(); ++i) {
    // GetStrandLength counts one more than the residues. maxBases_ is the length from the header
    // in mode 'a' and that of the longest sequence otherwise.
    if (GetStrandLength(i) - 1 == maxBases_) continue;
    Stop(common::Format("The sequences are not aligned: %s has %ld residues instead of %ld.\n",
                        names_[i].c_str(), GetStrandLength(i) - 1, maxBases_));
  }
}

void DNA::RemoveLeadTrail() {
  MIAList_.assign(sequences_.size() + 1, {-1, -1});
  std::array<long, 2>& extremes = MIAList_.back();
  extremes = {0, maxBases_};
  for (std::size_t i = 0; i < sequences_.size(); ++i) {
    std::string& sequence = sequences_[i];
    if (sequence.starts_with('-')) {
      // A sequence of gaps alone turns wholly into '?', so the test for trailing gaps fails and
      // column 1 stays -1.
      const std::size_t length = std::min(sequence.find_first_not_of('-'), sequence.size());
      std::fill_n(sequence.begin(), length, '?');
      MIAList_[i][0] = static_cast<long>(length) - 1;
      extremes[0] = std::max(extremes[0], MIAList_[i][0]);
    }
    if (sequence.ends_with('-')) {
      // Some character other than '-' is left at this point, so the search finds one.
      const std::size_t start = sequence.find_last_not_of('-') + 1;
      std::fill(sequence.begin() + static_cast<std::ptrdiff_t>(start), sequence.end(), '?');
      MIAList_[i][1] = static_cast<long>(start);
      extremes[1] = std::min(extremes[1], MIAList_[i][1]);
    }
  }
}

void DNA::BackupDNA() { backup_ = sequences_; }

bool DNA::RestoreDNA(bool ask) {
  if (backup_.empty()) {
    std::fputs("There is no backup to restore from.", stdout);
    return false;
  }
  // Any answer but a no restores the data, even the empty one at the end of input.
  if (ask && IsNo(AskForWord("Warning!  If you restore the original DNA, the modified DNA will be "
                             "lost!\nDo you wish to continue (Y/N)? "))) {
    std::fputs("Data was not restored.", stdout);
    return false;
  }
  sequences_ = backup_;
  return true;
}

bool DNA::IsInside(long sequence, long position) const {
  // The sequence number is tested before GetStrandLength uses it as an index. Six residues give a
  // length of 7, so 5 is the last position.
  return sequence >= 0 && sequence < GetNum_Strands() && position >= 0 &&
         position <= GetStrandLength(sequence) - 2;
}

char DNA::CheckBase(long sequence, long position) const {
  return IsInside(sequence, position) ? sequences_[sequence][position] : '!';
}

bool DNA::ChangeBase(long sequence, long position, char base) {
  if (!IsInside(sequence, position)) return false;
  sequences_[sequence][position] = base;
  return true;
}

long DNA::CheckMIAList(long row, int column) const {
  // The list is empty until RemoveLeadTrail has run. After that, at() throws for a row or column
  // out of range.
  if (MIAList_.empty()) Stop("Memory Allocation Error::MIAList");
  return MIAList_.at(row).at(column);
}

long DNA::GetStrandLength(long sequence) const {
  return static_cast<long>(sequences_[sequence].size()) + 1;
}

void DNA::NameToFile(std::ostream& file, long sequence, long width) const {
  std::string name = names_[sequence];
  if (width > 0) name.resize(static_cast<std::size_t>(width), ' ');
  file << name;
}

void DNA::SequenceToFile(std::ostream& file, long sequence) const { file << sequences_[sequence]; }

void DNA::FPrintTotal(std::ostream& file) const {
  for (long i = 0; i < GetNum_Strands(); ++i) {
    NameToFile(file, i, 0);
    file << '\n';
    SequenceToFile(file, i);
    file << '\n';
  }
}

// The index is not checked here, unlike in CheckBase, so it must lie below GetNum_Strands().
void DNA::DisplayName(long sequence) const {
  std::printf("Species #%ld: %s\n", sequence, names_[sequence].c_str());
}

void DNA::DisplaySequence(long sequence) const {
  std::printf("Sequence: %s\n", sequences_[sequence].c_str());
}

void DNA::DisplayTotal() const {
  for (long i = 0; i < GetNum_Strands(); ++i) {
    DisplayName(i);
    DisplaySequence(i);
  }
}

}  // namespace indelcoder
