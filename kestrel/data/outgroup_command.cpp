/*
 * Sets the outgroup from a taxon's name or its number counted from 1, and has MoveOutgroup apply
 * the change at once, before DoOutgroup reports it.
 */
#include "kestrel/data/outgroup_command.hpp"

#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/data/set_lists.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/records/taxa.hpp"

namespace kestrel {

// A number may be a taxon's name.
Status DoOutgroupParm(std::string_view /*parmName*/, const std::string& tkn) {
  int taxon = 0;
  if (CheckString(taxa.taxaNames, tkn, taxon) != NO_ERROR) {
    // A word can only be a name, while a number goes on to be tried as a position.
    if (parser.expecting == Expecting(TOKEN_WORD)) {
      return Refuse("Could not find taxon %s in list of taxa\n", tkn.c_str());
    }
    // Text that gives no integer counts as 0 and so ends up at -1, out of range.
    taxon = ReadInteger(tkn).value_or(0) - 1;
    if (taxon < 0 || taxon >= static_cast<int>(taxa.taxaNames.size())) {
      return Refuse("Taxon number %s is out of range\n", tkn.c_str());
    }
  }
  taxa.outGroupNum = taxon;
  parser.expecting = Expecting(TOKEN_SEMICOLON);
  return MoveOutgroup();
}

Status DoOutgroup() {
  PrintMessage("Setting outgroup to taxon \"%s\"\n", taxa.taxaNames[taxa.outGroupNum].c_str());
  return NO_ERROR;
}

}  // namespace kestrel
