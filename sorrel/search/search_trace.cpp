/*
 * Writes the progress of a search to the trace file and stops the run if a locked topology is
 * about to be changed.
 */
#include "sorrel/search/search_trace.hpp"

#include "sorrel/base/console.hpp"
#include "sorrel/likelihood/site_report.hpp"
#include "sorrel/trees/newick_writer.hpp"

namespace sorrel {

void WriteTrace(Phylo_Tree& tree, bool sites) {
  Run_Options& options = *tree.options;
  // Without a trace, print_site_lnl alone writes nothing here.
  if (!options.print_trace) return;
  Sorrel_Fprintf(options.fp_trace.Stream(), "[%f]%s\n", tree.c_lnL, Write_Tree(tree).c_str());
  if (options.print_site_lnl && sites) Print_Site_Lk(tree, options.fp_lk.Stream());
}

void RefuseLockedTree(const Phylo_Tree& tree) {
  if (!tree.topo_locked) return;
  Sorrel_Printf("\n. The tree topology is locked.");
  InternalError();
}

}  // namespace sorrel
