/*
 * Parses a NEXUS text with the NCL library and copies taxon labels, tree names and rootings into
 * plain structures.
 */
#include "kestrel/samples/testing/nexus_reader.hpp"

#include <sstream>
#include <stdexcept>

#include <ncl/nxsmultiformat.h>

namespace kestrel {

NexusTrees ReadNexusTrees(const std::string& text) try {
  std::istringstream file(text);
  PublicNexusReader reader(PublicNexusReader::NEXUS_TREES_BLOCK_BIT, NxsReader::IGNORE_WARNINGS);
  NxsToken token(file);
  reader.Execute(token);
  const NxsTaxaBlock* taxa = reader.GetTaxaBlock(0);
  const NxsTreesBlock* block = reader.GetTreesBlock(taxa, 0);
  NexusTrees result;
  result.taxa = taxa->GetAllLabels();
  for (unsigned i = 0; i < block->GetNumTrees(); ++i) {
    const NxsFullTreeDescription& tree = block->GetFullTreeDescription(i);
    result.trees.push_back({tree.GetName(), tree.IsRooted()});
  }
  // The blocks belong to the reader's factories, so all that is needed from them must be copied
  // before this call.
  reader.DeleteBlocksFromFactories();
  return result;
} catch (const NxsException& error) {
  // Callers can catch a standard exception without knowing the library.
  throw std::runtime_error(error.msg);
}

}  // namespace kestrel
