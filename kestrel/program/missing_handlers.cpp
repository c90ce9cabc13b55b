// What isn't built yet. Whoever builds a function deletes it here; the lines that name the headers
// stay.

#include "kestrel/base/growth_functions.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/processes.hpp"
#include "kestrel/base/summary_statistics.hpp"
#include "kestrel/data/calibrate_command.hpp"
#include "kestrel/data/character_partitions.hpp"
#include "kestrel/data/constraint_command.hpp"
#include "kestrel/data/ctype_command.hpp"
#include "kestrel/data/data_displays.hpp"
#include "kestrel/data/exclusion_commands.hpp"
#include "kestrel/data/format_command.hpp"
#include "kestrel/data/matrix_command.hpp"
#include "kestrel/data/nexus_blocks.hpp"
#include "kestrel/data/outgroup_command.hpp"
#include "kestrel/data/set_commands.hpp"
#include "kestrel/data/site_commands.hpp"
#include "kestrel/data/species_partitions.hpp"
#include "kestrel/data/tree_commands.hpp"
#include "kestrel/help/help_command.hpp"
#include "kestrel/help/information_texts.hpp"
#include "kestrel/help/manual_command.hpp"
#include "kestrel/language/file_execution.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/language/tokens.hpp"
#include "kestrel/language/tree_reader.hpp"
#include "kestrel/likelihood/beagle_engine.hpp"
#include "kestrel/likelihood/beagle_resources.hpp"
#include "kestrel/likelihood/correlated_gamma.hpp"
#include "kestrel/likelihood/eigen_updates.hpp"
#include "kestrel/likelihood/log_likelihood.hpp"
#include "kestrel/likelihood/parsimony.hpp"
#include "kestrel/likelihood/parsimony_start_trees.hpp"
#include "kestrel/likelihood/rate_matrices.hpp"
#include "kestrel/likelihood/run_preparation.hpp"
#include "kestrel/likelihood/standard_kernels.hpp"
#include "kestrel/likelihood/transition_probabilities.hpp"
#include "kestrel/mcmc/mcmc_command.hpp"
#include "kestrel/mcmc/run_options.hpp"
#include "kestrel/mcmc/stepping_stone.hpp"
#include "kestrel/mcmc/topology_diagnostics.hpp"
#include "kestrel/model/amino_acid_matrices.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model/chain_counts.hpp"
#include "kestrel/model/chain_trees.hpp"
#include "kestrel/model/clock_rate_start.hpp"
#include "kestrel/model/clock_tree_priors.hpp"
#include "kestrel/model/constraint_tests.hpp"
#include "kestrel/model/data_compression.hpp"
#include "kestrel/model/derived_values.hpp"
#include "kestrel/model/division_models.hpp"
#include "kestrel/model/dummy_characters.hpp"
#include "kestrel/model/expanded_models.hpp"
#include "kestrel/model/genetic_codes.hpp"
#include "kestrel/model/link_table.hpp"
#include "kestrel/model/parameter_links.hpp"
#include "kestrel/model/parameter_table.hpp"
#include "kestrel/model/proposal_instances.hpp"
#include "kestrel/model/relaxed_clocks.hpp"
#include "kestrel/model/species_trees.hpp"
#include "kestrel/model/standard_characters.hpp"
#include "kestrel/model/start_values.hpp"
#include "kestrel/model/state_prior.hpp"
#include "kestrel/model_commands/link_command.hpp"
#include "kestrel/model_commands/lset_command.hpp"
#include "kestrel/model_commands/model_display.hpp"
#include "kestrel/model_commands/parameter_display.hpp"
#include "kestrel/model_commands/proposal_display.hpp"
#include "kestrel/model_commands/propset_command.hpp"
#include "kestrel/model_commands/prset_command.hpp"
#include "kestrel/model_commands/report_command.hpp"
#include "kestrel/model_commands/startvals_command.hpp"
#include "kestrel/moves/branch_lengths.hpp"
#include "kestrel/moves/branch_slider.hpp"
#include "kestrel/moves/clock_nodes.hpp"
#include "kestrel/moves/clock_spr.hpp"
#include "kestrel/moves/clock_topology.hpp"
#include "kestrel/moves/extending_spr.hpp"
#include "kestrel/moves/gene_trees.hpp"
#include "kestrel/moves/move_choice.hpp"
#include "kestrel/moves/nearest_neighbours.hpp"
#include "kestrel/moves/omega.hpp"
#include "kestrel/moves/parsimony_guided.hpp"
#include "kestrel/moves/rate_groups.hpp"
#include "kestrel/moves/relaxed_clock.hpp"
#include "kestrel/moves/substitution.hpp"
#include "kestrel/moves/subtree_exchange.hpp"
#include "kestrel/moves/tree_process.hpp"
#include "kestrel/numerics/discrete_gamma.hpp"
#include "kestrel/numerics/eigensystem.hpp"
#include "kestrel/numerics/matrices.hpp"
#include "kestrel/numerics/matrix_exponential.hpp"
#include "kestrel/numerics/prior_densities.hpp"
#include "kestrel/numerics/random_variables.hpp"
#include "kestrel/numerics/special_functions.hpp"
#include "kestrel/program/log_command.hpp"
#include "kestrel/program/prompt_loop.hpp"
#include "kestrel/program/quit_command.hpp"
#include "kestrel/program/set_command.hpp"
#include "kestrel/program/start_up.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/run_settings.hpp"
#include "kestrel/records/state_codes.hpp"
#include "kestrel/records/taxa.hpp"
#include "kestrel/samples/checkpoint.hpp"
#include "kestrel/samples/output_files.hpp"
#include "kestrel/samples/parameter_files.hpp"
#include "kestrel/samples/sample_columns.hpp"
#include "kestrel/samples/split_table.hpp"
#include "kestrel/samples/text_plots.hpp"
#include "kestrel/samples/tree_lines.hpp"
#include "kestrel/summary/comparetree_command.hpp"
#include "kestrel/summary/plot_command.hpp"
#include "kestrel/summary/sump_command.hpp"
#include "kestrel/summary/sumss_command.hpp"
#include "kestrel/summary/sumt_command.hpp"
#include "kestrel/trees/binary_tree.hpp"
#include "kestrel/trees/calibrated_clock.hpp"
#include "kestrel/trees/clock_trees.hpp"
#include "kestrel/trees/consensus_drawings.hpp"
#include "kestrel/trees/constraint_tree.hpp"
#include "kestrel/trees/embedded_subtree.hpp"
#include "kestrel/trees/newick_reader.hpp"
#include "kestrel/trees/newick_writer.hpp"
#include "kestrel/trees/node_listings.hpp"
#include "kestrel/trees/packed_trees.hpp"
#include "kestrel/trees/polytomous_edits.hpp"
#include "kestrel/trees/polytomous_tree.hpp"
#include "kestrel/trees/random_resolution.hpp"
#include "kestrel/trees/start_trees.hpp"
#include "kestrel/trees/tree_comparison.hpp"
#include "kestrel/trees/tree_constraints.hpp"
#include "kestrel/trees/tree_conversions.hpp"
#include "kestrel/trees/tree_drawing.hpp"

namespace kestrel {
// base/growth_functions.hpp

// base/summary_statistics.hpp

// numerics/discrete_gamma.hpp

// numerics/eigensystem.hpp

// numerics/matrices.hpp

// numerics/matrix_exponential.hpp

// numerics/prior_densities.hpp

// numerics/random_variables.hpp

// numerics/special_functions.hpp

// records/characters.hpp

// records/state_codes.hpp

// records/taxa.hpp

// trees/binary_tree.hpp

// trees/calibrated_clock.hpp

// trees/clock_trees.hpp

// trees/newick_writer.hpp

// trees/packed_trees.hpp

// trees/polytomous_edits.hpp

// trees/polytomous_tree.hpp

// trees/start_trees.hpp

// trees/tree_constraints.hpp

// trees/tree_conversions.hpp

// language/file_execution.hpp

// language/parser.hpp

// language/tokens.hpp

// language/tree_reader.hpp

// model/amino_acid_matrices.hpp

// model/analysis_setup.hpp

// model/chain_counts.hpp

// model/chain_trees.hpp

// model/clock_rate_start.hpp

// model/clock_tree_priors.hpp

// model/constraint_tests.hpp

// model/data_compression.hpp

// model/derived_values.hpp

// model/division_models.hpp

// model/dummy_characters.hpp

// model/expanded_models.hpp

// model/genetic_codes.hpp

// model/link_table.hpp

// model/parameter_links.hpp

// model/parameter_table.hpp

// model/proposal_instances.hpp

// model/relaxed_clocks.hpp

// model/species_trees.hpp

// model/standard_characters.hpp

// model/start_values.hpp

// model/state_prior.hpp

// model_commands/link_command.hpp

// model_commands/lset_command.hpp

// model_commands/model_display.hpp

// model_commands/parameter_display.hpp

// model_commands/proposal_display.hpp

// model_commands/propset_command.hpp

// model_commands/prset_command.hpp

// model_commands/report_command.hpp

// model_commands/startvals_command.hpp

// likelihood/beagle_engine.hpp

// likelihood/beagle_resources.hpp

// likelihood/correlated_gamma.hpp

// likelihood/eigen_updates.hpp

// likelihood/log_likelihood.hpp

// likelihood/parsimony.hpp

// likelihood/parsimony_start_trees.hpp

// likelihood/rate_matrices.hpp

// likelihood/run_preparation.hpp

// likelihood/standard_kernels.hpp

// likelihood/transition_probabilities.hpp

// moves/branch_lengths.hpp

// moves/branch_slider.hpp

// moves/clock_nodes.hpp

// moves/clock_spr.hpp

// moves/clock_topology.hpp

// moves/extending_spr.hpp

// moves/gene_trees.hpp

// moves/move_choice.hpp

// moves/nearest_neighbours.hpp

// moves/omega.hpp

// moves/parsimony_guided.hpp

// moves/rate_groups.hpp

// moves/relaxed_clock.hpp

// moves/substitution.hpp

// moves/subtree_exchange.hpp

// moves/tree_process.hpp

// samples/checkpoint.hpp

// samples/output_files.hpp

// samples/parameter_files.hpp

// samples/sample_columns.hpp

// samples/split_table.hpp

// samples/text_plots.hpp

// samples/tree_lines.hpp

// mcmc/mcmc_command.hpp

// mcmc/run_options.hpp

// mcmc/stepping_stone.hpp

// mcmc/topology_diagnostics.hpp

// summary/comparetree_command.hpp

// summary/plot_command.hpp

// summary/sump_command.hpp

// summary/sumss_command.hpp

// summary/sumt_command.hpp

// data/calibrate_command.hpp

// data/character_partitions.hpp

// data/constraint_command.hpp

// data/ctype_command.hpp

// data/data_displays.hpp

// data/exclusion_commands.hpp

// data/format_command.hpp

// data/matrix_command.hpp

// data/nexus_blocks.hpp

// data/outgroup_command.hpp

// data/set_commands.hpp

// data/site_commands.hpp

// data/species_partitions.hpp

// data/tree_commands.hpp

// help/help_command.hpp

// help/information_texts.hpp

// help/manual_command.hpp

// program/log_command.hpp

// program/prompt_loop.hpp

// program/quit_command.hpp

// program/set_command.hpp

// program/start_up.hpp

}  // namespace kestrel
