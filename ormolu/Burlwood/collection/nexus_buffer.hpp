#pragma once

#include <array>
#include <streambuf>
#include <string>

namespace ormolu {

// Passes a NEXUS file on in a form that the NEXUS library can read:
// - Names of taxa and trees that hold punctuation get quotes. Where the file has none, a name ends
//   only at a blank or at one of ( ) , : ; [ and that of a tree also at =.
// - An empty comment gets a blank: the library ends the program when it finds "[]" in a tree.
// - The byte 0xff, which the library takes for the end of the file, gets a stand-in.
class NexusBuffer : public std::streambuf {
 public:
  explicit NexusBuffer(std::streambuf& source) : source_(source) {}

  // A text from the library, with the bytes that had a stand-in.
  static std::string Original(std::string text);

 protected:
  int_type underflow() override;

 private:
  void Take(char c);
  void TakeInComment(char c);
  void TakeMark(char c);
  bool EndsWord(char c) const;
  void EndWord();
  void BeginCommand();
  void PassName();

  std::streambuf& source_;
  std::array<char, 65536> read_{};
  std::string passed_;
  std::string word_;         // not passed on yet
  std::string block_;        // the present block, in capitals
  std::string command_;      // the first word of the present command, in capitals
  bool hasNames_ = false;    // the further words of the command are names
  bool isTreeName_ = false;  // up to the =
  bool isLength_ = false;    // behind a colon
  bool isQuoted_ = false;
  int commentDepth_ = 0;
  char lastInComment_ = '\0';
};

}  // namespace ormolu
