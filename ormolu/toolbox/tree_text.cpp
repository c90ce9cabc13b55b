/*
 * Reads one tree from a stream, and writes one with a writer that puts each inner label that isn't
 * empty in quotes.
 */
#include "ormolu/toolbox/tree_text.hpp"

#include <string>

#include "ormolu/Burlwood/trees/tree_writer.hpp"

namespace ormolu {
namespace {

class QuotingWriter : public NewickTreeWriter {
 public:
  using NewickTreeWriter::NewickTreeWriter;

 protected:
  void WriteInternal(const Node& node) override {
    if (!node.GetLabel().empty()) {
      const std::string label = NEXUSString(node.GetLabel());
      // Quotes that NEXUSString has already added aren't doubled.
      Stream() << (label.starts_with('\'') ? label : "'" + node.GetLabel() + "'");
    }
    if (node.GetAnc() != nullptr) WriteEdgeLength(node);
  }
};

}  // namespace

int Read(Tree& tree, std::istream& f) {
  std::string description;
  // getline drops the semicolon, so it is put back, but not where the stream ended without one.
  if (std::getline(f, description, ';') && !f.eof()) description += ';';
  return tree.Parse(description);
}

void Write(const Tree& tree, std::ostream& f) {
  QuotingWriter writer(&tree);
  writer.SetStream(&f);
  writer.Write();
}

}  // namespace ormolu
