#include "ormolu/Burlwood/collection/nexus_reader.hpp"

#include <iostream>
#include <stdexcept>

#include <ncl/nxsassumptionsblock.h>
#include <ncl/nxscharactersblock.h>
#include <ncl/nxsdatablock.h>
#include <ncl/nxsreader.h>

#include "common/format.hpp"
#include "ormolu/Burlwood/collection/nexus_comments.hpp"

// The library calls this where a damaged data matrix breaks its assumptions. Its own version would
// end the program.
void ncl_assertion_failed(const char* expr, const char* /*function*/, const char* /*file*/,
                          long /*line*/) {
  throw std::runtime_error(expr);
}

namespace ormolu {
namespace {

// Remembers whether a block was damaged.
class MyNexus : public Nexus {
 public:
  explicit MyNexus(const std::function<void(const std::string&)>& log) : log_(log) {}

  bool GetIsOK() const { return isOK; }

  void NexusError(NxsString msg, file_pos /*pos*/, long line, long col) override {
    log_(common::Format("%s at line %ld, column %ld", msg.c_str(), line, col));
    isOK = false;
  }
  void NexusWarn(const std::string& msg, NxsWarnLevel level, file_pos pos, long line,
                 long col) override {
    // The library itself would go on with a file that doesn't begin with "#NEXUS".
    if (msg.rfind("Expecting #NEXUS", 0) == 0) {
      NexusError(NxsString(msg.c_str()), pos, line, col);
    } else {
      Nexus::NexusWarn(msg, level, pos, line, col);
    }
  }
  void statusMessage(const std::string& /*message*/) const override {}

 private:
  const std::function<void(const std::string&)>& log_;
  bool isOK = true;
};

// A DATA or CHARACTERS block. Room for its matrix is made only when the file can hold it.
template <class Block>
class MatrixBlock : public Block {
 public:
  MatrixBlock(TaxaBlock& taxaBlock, AssumptionsBlock& sets, std::streamoff fileSize)
      : Block(&taxaBlock, &sets), fileSize_(fileSize) {}

 protected:
  void HandleMatrix(NexusToken& token) override {
    if (this->nChar > fileSize_) {
      this->errormsg = "The matrix has fewer characters than NCHAR says";
      throw XNexus(this->errormsg, token);
    }
    Block::HandleMatrix(token);
  }

 private:
  std::streamoff fileSize_;
};

std::streamoff SizeOf(std::istream& f) {
  const std::streamoff start = f.tellg();
  f.seekg(0, std::ios::end);
  const std::streamoff size = f.tellg();
  f.seekg(start);
  return size;
}

}  // namespace

bool ReadBlocks(std::istream& f, const std::function<void(const std::string&)>& log,
                TaxaBlock& taxa, TreesBlock& trees) {
  AssumptionsBlock assumptions(&taxa);
  const std::streamoff fileSize = SizeOf(f);
  MatrixBlock<DataBlock> data(taxa, assumptions, fileSize);
  MatrixBlock<CharactersBlock> characters(taxa, assumptions, fileSize);
  MyNexus nexus(log);
  nexus.Add(&taxa);
  nexus.Add(&data);
  nexus.Add(&characters);
  nexus.Add(&trees);
  CommentFiller buffer(*f.rdbuf());
  std::istream text(&buffer);
  NexusToken token(text);
  try {
    nexus.Execute(token, true);
  } catch (const XNexus& error) {  // between two blocks: those before it are whole
    std::cout << error.msg << " (line " << error.line << ", column " << error.col << ")\n"
              << std::flush;
  }
  return nexus.GetIsOK();
}

}  // namespace ormolu
