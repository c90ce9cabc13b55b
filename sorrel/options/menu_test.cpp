/*
 * Plays whole menu dialogues from typed text and checks the settings, the screen and the way the
 * run ends. Dialogue redirects the input to the given lines, makes fresh settings and runs
 * Launch_Interface on them. A dialogue that comes to its end leaves "the run goes on" in end_; one
 * that is stopped leaves its last message there. Two parameterised suites cover changed settings
 * and forced ends, and the single tests cover the page layout, files and early end of input.
 */
#include "sorrel/options/menu.hpp"

#include <gmock/gmock.h>

#include "sorrel/options/options_fixture.hpp"

namespace sorrel {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

class MenuTest : public OptionsFixture {
 protected:
  // Types the name of the alignment, then `lines`. What ended the run is in `end_`.
  std::string Dialogue(const std::string& lines) {
    // The sequence file is the first thing asked for, so its name goes before the keys of the
    // case.
    Type(Path("a.phy") + "\n" + lines);
    options_ = Make_Input();
    return Screen([this] { Launch_Interface(*options_); }, &end_);
  }
  // Outlives the dialogue so that a test can look at the settings and open files; the next
  // dialogue replaces it.
  std::unique_ptr<Run_Options> options_;
  std::string end_;
};

// The condition is a plain function pointer, so it can look only at the three records handed to
// it.
struct MenuCase {
  std::string name, lines;
  SettingsCheck holds;
};
class MenuSettingsTest : public MenuTest, public testing::WithParamInterface<MenuCase> {};

// Each case ends with 'y', so Launch_Interface must return normally and leave the three files
// open.
TEST_P(MenuSettingsTest, FollowTheKeys) {
  Dialogue(GetParam().lines);
  EXPECT_EQ(end_, "the run goes on");
  EXPECT_TRUE(GetParam().holds(*options_, *options_->model, options_->model->optim));
  EXPECT_TRUE(options_->fp_seq && options_->fp_tree && options_->fp_stats);
}

// Cases start at the input page with HKY85. One '+' leads to the model page, one '-' to the branch
// support, two to the tree search. In CustomModel four 'm' reach the custom model; "0123" is too
// short and "01234x" has a letter, then the empty line keeps rate 1.0, -1 is refused, and 2.5 and
// 3 are taken. In UserFrequencies the 0 is refused, so 1, 2, 3 and 4 give f(G) = 3 / 10, and the
// empty line answers the notice. In FixedValues nothing is left to estimate, so opt_free_param
// must be off.
INSTANTIATE_TEST_SUITE_P(
    Keys, MenuSettingsTest,
    testing::Values(
        MenuCase{"NothingChanged", "y\n",
                 HOLDS(model.model_code == kHKY85 && optim.opt_kappa && optim.opt_free_param)},
        MenuCase{"ProteinData", "d\n+\nm\ny\n",
                 HOLDS(model.model_code == kWAG && model.n_states == 20 && !optim.opt_kappa)},
        MenuCase{"InputPage", "i\nm\n0\n3\nr\nx\ny\n",
                 HOLDS(!run.interleaved && run.n_data_sets == 3 &&
                       run.stats_file_name.ends_with("a.phy_sorrel_stats_x.txt"))},
        // F belongs to HKY85; JC69 and K80 have no free frequencies.
        MenuCase{"FrequenciesOfLaterModel", "+\nf\nm\nm\nm\nm\nm\ny\n",
                 HOLDS(model.model_code == kJC69 && !optim.opt_freqs && !optim.opt_rates)},
        MenuCase{"CustomModel", "+\nm\nm\nm\nm\nk\n0123\n01234x\n010020\n\n-1\n2.5\n3\no\ny\n",
                 HOLDS(model.custom_string == "010020" && model.gtr_rates_unscaled[0] == 1.0 &&
                       model.gtr_rates_unscaled[1] == 2.5 && model.gtr_rates_unscaled[2] == 3.0 &&
                       !optim.opt_rates)},
        MenuCase{"UserFrequencies", "+\nm\nm\nm\nm\ne\n1\n2\n0\n3\n4\n\ny\n",
                 HOLDS(optim.user_freqs_given&& model.user_freqs[2] == 0.3)},
        MenuCase{
            "FixedValues", "+\nt\nn\n-1\n2\nv\nn\n2\n0.5\na\nx\n\n0.7\ny\n",
            HOLDS(!optim.opt_kappa && model.kappa == 2.0 && model.invar && model.pinvar == 0.5 &&
                  !optim.opt_alpha && model.alpha == 0.7 && !optim.opt_free_param)},
        MenuCase{"RateClasses", "+\nr\nr\nc\n6\ng\nv\n\ny\n",
                 HOLDS(model.n_rate_classes == 6 && model.use_median && optim.opt_pinvar &&
                       model.pinvar == 0.2)},
        MenuCase{"RandomStarts", "-\n-\ns\nr\nn\n7\ny\n",
                 HOLDS(optim.topo_search == kSearchSPR && optim.rand_start &&
                       optim.n_rand_starts == 7 && run.fp_trees)},
        MenuCase{"NewSearchDropsRandomStarts", "-\n-\ns\nr\ns\ny\n",
                 HOLDS(optim.topo_search == kSearchBest && !optim.rand_start)},
        MenuCase{"FixedTreeWithoutLengths", "-\n-\ns\nr\no\nl\ny\n",
                 HOLDS(!optim.opt_topo && !optim.rand_start && !optim.opt_bl &&
                       optim.opt_free_param && run.start_tree == kStartBioNJ)},
        MenuCase{"FourSupportTests", "-\na\na\na\na\ny\n", HOLDS(run.alrt_kind == kSHSupport)},
        MenuCase{"BootstrapWithoutTrees", "-\nb\n100\nno\ny\n",
                 HOLDS(model.n_boot == 100 && run.alrt_kind == kNoSupport && !run.fp_boot_trees)}),
    [](const auto& test) { return test.param.name; });

// Compares only the end of the output, as the banner and title come before it. The blanks at the
// line ends count: values are padded to 15 characters and followed by one more blank, and longer
// ones run over.
TEST_F(MenuTest, ShowsThePageOfTheModel) {
  EXPECT_THAT(Dialogue("+\n"), EndsWith(R"(

                [+] .................................... Next sub-menu
                [-] ................................ Previous sub-menu
                [Y] .............................. Launch the analysis

                [M] ................. Model of nucleotide substitution  HKY85           
                [F] ................. Optimise equilibrium frequencies  no              
                [T] .................... Ts/tv ratio (fixed/estimated)  estimated       
                [V] . Proportion of invariable sites (fixed/estimated)  fixed (p-invar = 0.00) 
                [R] ....... One category of substitution rate (yes/no)  no              
                [C] ........... Number of substitution rate categories  4               
                [A] ... Gamma distribution parameter (fixed/estimated)  estimated       
                [G] .........'Middle' of each rate class (mean/median)  mean            


. Are these settings correct ? (type '+', '-', 'Y' or other letter for one to change)  )"));
  // The input stops after '+', so AskKey meets its end at the model page and stops the run with a
  // bare line break.
  EXPECT_EQ(end_, "\n");
}

// The tree file is asked for only after 'y'. There is no "none.tree", so the question must come
// again and take the second name.
TEST_F(MenuTest, AsksForTheInputTree) {
  Dialogue("-\n-\no\nu\ny\nnone.tree\n" + Path("a.tree") + "\n");
  EXPECT_EQ(end_, "the run goes on");
  EXPECT_EQ(options_->user_tree_file_name, Path("a.tree"));
  EXPECT_TRUE(options_->fp_user_tree);
}

// The 'x' is a wrong answer and is asked again. "append" and "replace" count by their first
// letters, the first for the statistics and the second for the tree, so only the statistics keep
// their old line.
TEST_F(MenuTest, KeepsOldResultsOnRequest) {
  for (const char* name : {"a.phy_sorrel_stats.txt", "a.phy_sorrel_tree.txt"}) Write(name, "old\n");
  Dialogue("x\nappend\nreplace\ny\n");
  EXPECT_EQ(end_, "the run goes on");
  Sorrel_Fprintf(options_->fp_stats.Stream(), "new\n");
  Sorrel_Fprintf(options_->fp_tree.Stream(), "new\n");
  EXPECT_EQ(Read("a.phy_sorrel_stats.txt"), "old\nnew\n");
  EXPECT_EQ(Read("a.phy_sorrel_tree.txt"), "new\n");
}

struct EndCase {
  std::string name, lines, message;
};
class MenuEndTest : public MenuTest, public testing::WithParamInterface<EndCase> {};

// Joins the screen and the final message because the expected text may be printed before the stop
// or carried by it. A run that goes on fails too, since its text then ends differently.
TEST_P(MenuEndTest, EndsTheRun) {
  const std::string screen = Dialogue(GetParam().lines);
  EXPECT_THAT(screen + end_, EndsWith(GetParam().message));
}

// The line must bring its own line break.
std::string Repeated(int count, const std::string& line) {
  std::string lines;
  while (count-- > 0) lines += line;
  return lines;
}

// Eleven wrong answers are one more than kMaxWrongAnswers, the number at which AskValue and
// AskYesOrNo give up. The valid lines after them must stay unread; with a higher limit they would
// let the dialogue go on. Bootstrap and several data sets are refused in either order. Five 'm'
// lead from HKY85 to JC69, where T and F are hidden letters that end the run.
INSTANTIATE_TEST_SUITE_P(
    Answers, MenuEndTest,
    testing::Values(
        EndCase{"ElevenWrongValues", "m\n" + Repeated(11, "0\n") + "2\ny\n",
                "\n. Err : The number of data sets must be a positive integer"},
        EndCase{"ElevenWrongAnswers", "+\nt\n" + Repeated(11, "x\n") + "y\n",
                "\n. Err : wrong answers !"},
        EndCase{"BootstrapOfDataSets", "m\n3\n-\nb\n",
                "\n. Bootstrap option is not allowed with multiple data sets.\n\n. Type any key to "
                "exit.\n\n"},
        EndCase{
            "DataSetsOfBootstrap", "-\nb\n100\n\n+\nm\n3\n",
            "\n. Bootstrap option is not allowed with multiple data sets !\n\n. Type any key to "
            "exit.\n"},
        EndCase{"RatioOfEqualRates", "+\nm\nm\nm\nm\nm\nt\n",
                "\n. 'K' is not a valid choice for this model\n\n. Type any key to exit.\n\n"},
        EndCase{"FrequenciesOfEqualBases", "+\nm\nm\nm\nm\nm\nf\n",
                "\n. 'F' is not a valid choice with these model settings.\n"}),
    [](const auto& test) { return test.param.name; });

// Cuts one long dialogue after each of its lines and expects the run to end, not to hang or start
// the analysis. The last 'y' answers the question after the bootstrap number, so no cut launches
// anything.
TEST_F(MenuTest, EndsWithItsInputAtEveryQuestion) {
  const std::string answers =
      "d\nd\nm\n0\n2\nm\n1\nr\nx\n+\nm\nm\nm\nm\ne\n1\n2\n3\n4\n\nk\n0\n012345\n1\n1\n1\n1\n1\n1\n"
      "v\nx\nn\n0.1\na\nn\n1\nc\n3\n+\ns\nr\nn\n2\nu\nu\n+\nb\n10\ny\n";
  // The cut leaves out the line break itself, so the last answer also ends with the input.
  for (std::size_t end = answers.find('\n'); end != std::string::npos;
       end = answers.find('\n', end + 1)) {
    Dialogue(answers.substr(0, end));
    EXPECT_NE(end_, "the run goes on") << answers.substr(0, end);
  }
}

}  // namespace
}  // namespace sorrel
