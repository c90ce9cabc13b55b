/*
 * Lets the user set up a run through text pages. Launch_Interface first asks for the sequence
 * file, then shows the page named by curr_interface until ready_to_go is set, and finally settles
 * the values that depend on several choices. A page is built from the current settings as a list
 * of lines, each with a key, a label, the present value and a function that changes the settings,
 * and RunMenuPage takes it from there. The pages keep no state of their own: everything lives in
 * Run_Options, and a page is built anew each time it is shown.
 */
#include "sorrel/options/menu.hpp"

#include <array>

#include "common/format.hpp"
#include "sorrel/options/answers.hpp"
#include "sorrel/options/menu_page.hpp"
#include "sorrel/options/model_choice.hpp"
#include "sorrel/options/output_files.hpp"
#include "sorrel/search/branch_supports.hpp"
#include "sorrel/trees/progress.hpp"

namespace sorrel {
namespace {

using common::Format;

// A file that doesn't exist needs no question and is opened for writing. Enter alone counts as
// Replace.
Open_Mode AskReplaceOrAppend(const std::string& name) {
  if (!Filexists(name)) return kOpenToWrite;
  Sorrel_Printf("\n\n. A file '%s' already exists\n. Do you want to Replace it or Append to it ? ",
                name.c_str());
  // The comparison includes the limit, so the question is put kMaxWrongAnswers + 1 times: with a
  // limit of 2, the third wrong answer ends the run.
  for (int wrong = 0; wrong <= kMaxWrongAnswers; ++wrong) {
    Sorrel_Printf("\n. Please type R or A > ");
    const char answer = AskKey();
    if (answer == 'R' || answer == '\n') return kOpenToWrite;
    if (answer == 'A') return kOpenToAppend;
  }
  Exit("\n");
}

void ChangeDataType(Run_Options& options) {
  const bool isProtein = options.model->alphabet == kAminoAcids;
  ChooseAlphabet(*options.model, isProtein ? kNucleotides : kAminoAcids);
}

void ChangeDataSets(Run_Options& options) {
  options.n_data_sets = AskValue("\n. How many data sets > ", PositiveInt,
                                 "\n. The number of data sets must be a positive integer",
                                 "\n. Err : The number of data sets must be a positive integer");
  if (options.model->n_boot >= 2 && options.n_data_sets >= 2) {
    RefuseInLine("\n. Bootstrap option is not allowed with multiple data sets !\n");
  }
}

void ChangeRunName(Run_Options& options) {
  options.run_id = !options.run_id;
  options.run_id_string =
      AskValue("\n. Enter a run ID (any string of characters) > ", RunName,
               "\n. A run ID has at most 99 characters", "\n. Err : the run ID is too long\n");
}

// Fixing the tree switches random starts off, and searching again later doesn't bring them back.
void ChangeTopology(Run_Options& options) {
  Optim_Settings& optim = options.model->optim;
  optim.opt_topo = !optim.opt_topo;
  // A fixed tree must not give way to a random one.
  if (!optim.opt_topo) optim.rand_start = false;
}

std::string SearchName(Search_Kind search) {
  // Indexed by the value of Search_Kind, so the order must follow that enum; ChangeSearch relies
  // on the same three values.
  constexpr std::array<const char*, 3> kNames = {
      "NNI moves (fast, approximate)", "SPR moves (slow, accurate)", "Best of NNI and SPR "};
  return kNames[search];
}

void ChangeStartTree(Run_Options& options) {
  // Steps through BioNJ, parsimony and user tree in the order of kTrees in SearchLines; after 2
  // comes (2 + 1) % 3 = 0 again.
  options.start_tree = static_cast<Start_Tree_Kind>((options.start_tree + 1) % 3);
}

// Without a search there is nothing for parsimony to prepare.
void ChangeInputTree(Run_Options& options) {
  // A parsimony choice left over from the search lines counts as "not a user tree" and becomes one
  // here; the next change gives BioNJ.
  options.start_tree = options.start_tree == kStartUserTree ? kStartBioNJ : kStartUserTree;
}

void ChangeSearch(Run_Options& options) {
  Optim_Settings& optim = options.model->optim;
  optim.topo_search = static_cast<Search_Kind>((optim.topo_search + 1) % 3);
  // Random starts belong to the search they were chosen for. NNI has no lines for them, so a
  // leftover choice would stay in force unseen.
  optim.n_rand_starts = 1;
  optim.rand_start = optim.tips_as_doubles = false;
}

void ChangeRandomStarts(Run_Options& options) {
  Optim_Settings& optim = options.model->optim;
  optim.rand_start = !optim.rand_start;
  // Switching on always begins with 5 starts, even if another number was entered before.
  if (optim.rand_start) optim.n_rand_starts = 5;
}

void ChangeRandomStartCount(Run_Options& options) {
  options.model->optim.n_rand_starts =
      AskValue("\n. Enter your number of starting trees > ", PositiveInt,
               "\n. The number of starting trees must be a positive integer\n",
               "\n. Err : the number of starting trees must be a positive integer\n");
}

// Each line depends on the choices above it: NNI shows two lines, another search adds R, and N
// appears only once random starts are on.
std::vector<MenuLine> SearchLines(const Run_Options& options) {
  const Optim_Settings& optim = options.model->optim;
  constexpr std::array<const char*, 3> kTrees = {"BioNJ", "parsimony", "user tree"};
  std::vector<MenuLine> lines = {{'U', "........ Starting tree (BioNJ/parsimony/user tree)",
                                  kTrees[options.start_tree], ChangeStartTree},
                                 {'S', ".................. Tree topology search operations",
                                  SearchName(optim.topo_search), ChangeSearch}};
  if (optim.topo_search == kSearchNNI) return lines;
  lines.push_back({'R', "........................ Add random starting trees",
                   YesOrNo(optim.rand_start), ChangeRandomStarts});
  if (!optim.rand_start) return lines;
  lines.push_back({'N', ".................. Number of random starting trees",
                   Format("%d", optim.n_rand_starts), ChangeRandomStartCount});
  return lines;
}

// The key U has another function here than in SearchLines, one that skips parsimony. A parsimony
// choice is shown as BioNJ.
std::vector<MenuLine> FixedTreeLines(const Run_Options& options) {
  return {{'U', "..................... Input tree (BioNJ/user tree)",
           options.start_tree == kStartUserTree ? "user tree" : "BioNJ", ChangeInputTree},
          {'L', ".......................... Optimise branch lengths",
           YesOrNo(options.model->optim.opt_bl),
           [](Run_Options& run) { run.model->optim.opt_bl = !run.model->optim.opt_bl; }}};
}

// Works as a switch: a positive number of replicates goes back to 0, otherwise a new number is
// asked for.
void ChangeBootstrap(Run_Options& options) {
  int& replicates = options.model->n_boot;
  if (replicates > 0) {
    replicates = 0;
    return;
  }
  // Bootstrap and the likelihood ratio test exclude each other, so choosing one clears the other;
  // ChangeLikelihoodRatioTest sets n_boot to 0 in turn.
  options.alrt_kind = kNoSupport;
  // The data sets may have been chosen first, so this pair is checked here as well as in
  // ChangeDataSets.
  if (options.n_data_sets > 1) {
    Refuse("\n. Bootstrap option is not allowed with multiple data sets.\n");
  }
  replicates = AskValue("\n. Number of replicates > ", PositiveInt,
                        "\n. The number of replicates must be a positive integer",
                        "\n. Err : the number of replicates must be a positive integer\n");
  // The capital letter in the prompt marks the present setting, which stays as it is unless the
  // answer is Y or N.
  Sorrel_Printf("\n. Print bootstrap trees (and statistics) ? (%s) > ",
                options.print_boot_trees ? "Y/n" : "y/N");
  const char answer = AskKey();
  if (answer == 'Y' || answer == 'N') options.print_boot_trees = answer == 'Y';
}

void ChangeLikelihoodRatioTest(Run_Options& options) {
  options.model->n_boot = 0;
  do {
    // Moves on at least once, wraps round at the end of the table and passes over tests without a
    // help text. At least one entry must have such a text, or the loop would not end.
    options.alrt_kind = static_cast<Support_Test_Kind>((options.alrt_kind + 1) % kSupportTestCount);
  } while (kSupportTests[options.alrt_kind].inHelp == nullptr);
}

void AskInputTree(Run_Options& options) {
  Sorrel_Printf("\n. Enter the name of the input tree file > ");
  options.user_tree_file_name = Getstring_Stdin();
  options.fp_user_tree = Openfile(options.user_tree_file_name, kOpenToRead);
}

void ShowPage(Run_Options& options) {
  switch (options.curr_interface) {
    case kInputPage:
      return Launch_Interface_Data_Type(options);
    case kModelPage:
      return Launch_Interface_Model(options);
    case kSearchPage:
      return Launch_Interface_Topo_Search(options);
    case kSupportPage:
      return Launch_Interface_Branch_Support(options);
    default:
      Sorrel_Printf("\n. Err in file %s at line %d\n", "interface", __LINE__);
      Exit("");
  }
}

}  // namespace

void Launch_Interface(Run_Options& options) {
  Launch_Interface_Input(options);
  // Cleared on every call, so at least one page is shown even if the settings were ready from an
  // earlier round.
  options.ready_to_go = false;
  while (!options.ready_to_go) ShowPage(options);
  // Asked only after the last page, because the starting tree can be changed back and forth until
  // then.
  if (options.start_tree == kStartUserTree) AskInputTree(options);
  Finish_Settings(options);

  Optim_Settings& optim = options.model->optim;
  // Comes last because it is derived from the other optimisation settings, which must be final by
  // now.
  optim.opt_free_param = EstimatesParameters(optim);
}

void Launch_Interface_Input(Run_Options& options) {
  Clear();
  Print_Banner(stdout);
  Sorrel_Printf("\n. Enter the sequence file name > ");
  options.seq_file_name = Getstring_Stdin();
  options.fp_seq = Openfile(options.seq_file_name, kOpenToRead);
  // The output names are built from the sequence file name, so "a.phy" gives
  // "a.phy_sorrel_stats.txt". The two files are asked about separately: one can be replaced and
  // the other appended to.
  options.stats_open_mode = AskReplaceOrAppend(options.seq_file_name + "_sorrel_stats.txt");
  options.tree_open_mode = AskReplaceOrAppend(options.seq_file_name + "_sorrel_tree.txt");
}

void Launch_Interface_Data_Type(Run_Options& options) {
  const int sets = options.n_data_sets;
  const bool isLaterSet = options.curr_data_set != 0;
  // The two pages after the title are the neighbours in the ring of input, model, search and
  // support. For a data set after the first, both are the model page.
  MenuPage page{"Input Data", isLaterSet ? kModelPage : kSupportPage, kModelPage};
  page.showsDataSet = true;
  page.lines = {{'D', "............................... Data type (DNA/AA)",
                 options.model->alphabet == kAminoAcids ? "AA" : "DNA", ChangeDataType},
                {'I', "...... Input sequences interleaved (or sequential)",
                 options.interleaved ? "interleaved" : "sequential",
                 [](Run_Options& run) { run.interleaved = !run.interleaved; }},
                {'M', "....................... Analyze multiple data sets",
                 sets < 2 ? "no" : Format("yes (%d sets)", sets), ChangeDataSets},
                {'R', "........................................... Run ID",
                 options.run_id ? options.run_id_string : "none", ChangeRunName}};
  RunMenuPage(page, options);
}

void Launch_Interface_Topo_Search(Run_Options& options) {
  // Read once, so that the lines and the value shown for O agree. Fixing the tree changes which
  // lines the page offers.
  const bool searches = options.model->optim.opt_topo;
  MenuPage page{"Tree Searching", kModelPage, kSupportPage,
                searches ? SearchLines(options) : FixedTreeLines(options)};
  // Put in front of either list, so O stays in the first place while the lines below it change.
  page.lines.insert(page.lines.begin(), {'O', "........................... Optimise tree topology",
                                         YesOrNo(searches), ChangeTopology});
  RunMenuPage(page, options);
}

void Launch_Interface_Branch_Support(Run_Options& options) {
  const int replicates = options.model->n_boot;
  MenuPage page{"Branch Support", kSearchPage, kInputPage};
  page.beforeQuestion = "\n";
  page.lines = {
      {'B', "................ Non parametric bootstrap analysis",
       replicates <= 0 ? "no"
                       : Format("yes (%d replicate%s)", replicates, replicates > 1 ? "s" : ""),
       ChangeBootstrap},
      {'A', "................ Approximate likelihood ratio test",
       kSupportTests[options.alrt_kind].inMenu, ChangeLikelihoodRatioTest}};
  RunMenuPage(page, options);
}

}  // namespace sorrel
