#include "tarpan/parsimony/parsimony_tree.hpp"

#include "tarpan/base/run_end.hpp"

namespace tarpan {

void makeParsimonyTree(treeInstance& /*tr*/, analysisDef& /*adef*/) {
  Refuse("Parsimony trees aren't built yet: give a tree (-t) or use -d\n");
}

void makeParsimonyTreeIncomplete(treeInstance& /*tr*/, analysisDef& /*adef*/) {
  Refuse("Incomplete trees aren't completed yet: give a tree with all taxa (-t)\n");
}

}  // namespace tarpan
