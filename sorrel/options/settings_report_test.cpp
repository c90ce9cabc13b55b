/*
 * Tests the settings table by its printed text. Each test starts from the defaults of Make_Input,
 * changes a few fields and reads what Print_Settings writes. The first pins the whole table, and
 * the others look only for lines that must appear, change or vanish with the model, the replicates
 * or a fixed tree.
 */
#include "sorrel/options/settings_report.hpp"

#include <gmock/gmock.h>

#include "sorrel/options/options_fixture.hpp"

namespace sorrel {
namespace {

using testing::HasSubstr;
using testing::Not;

class SettingsReportTest : public OptionsFixture {
 protected:
  // Each call prints afresh, so a test can change the options and ask again.
  std::string Report() {
    return Screen([this] { Print_Settings(*options_); });
  }
  std::unique_ptr<Run_Options> options_ = Make_Input();
};

TEST_F(SettingsReportTest, ShowsTheDefaults) {
  // The trailing slash is there to be trimmed: the table shows `a.phy` and the stored name becomes
  // `data/a.phy`.
  options_->seq_file_name = "data/a.phy/";
  // The text is compared to the last character, including tabs and the blanks after the dots, so
  // an editor that strips line ends breaks the test.
  EXPECT_EQ(Report(), R"(




                                 ..........................                                      
 ooooooooooooooooooooooooooooo        CURRENT SETTINGS        ooooooooooooooooooooooooooooooooooo
                                 ..........................                                      

                . Sequence filename : 				 a.phy
                . Data type :             			 dna
                . Sequence format : 				 interleaved
                . Number of data sets : 			 1
                . Nb of bootstrapped data sets : 		 0
                . Compute approximate likelihood ratio test : 	 yes (SH-like branch supports)
                . Model name : 					 HKY85
                . Ts/tv ratio : 				 estimated
                . Proportion of invariable sites :		 0.000000
                . Number of subst. rate categs : 		 4
                . Gamma distribution parameter : 		 estimated
                . 'Middle' of each rate class  : 		 mean
                . Nucleotide equilibrium frequencies : 		 empirical
                . Optimise tree topology : 			 yes
                . Tree topology search : 			 NNIs
                . Starting tree : 				 BioNJ
                . Add random input tree : 			 no
                . Optimise branch lengths : 			 yes
                . Optimise substitution model parameters : 	 yes
                . Run ID : 					 none

 oooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooooo


)");
  EXPECT_EQ(options_->seq_file_name, "data/a.phy");
}

TEST_F(SettingsReportTest, LeavesOutWhatTheModelDoesNotHave) {
  Subst_Model& model = *options_->model;
  model.model_code = kJC69;
  EXPECT_THAT(Report(), Not(AnyOf(HasSubstr("Ts/tv"), HasSubstr("equilibrium"))));

  model.model_code = kLG;
  // The report reads the alphabet from this field, not from the model code, so both have to be
  // set.
  model.alphabet = kAminoAcids;
  // Replicates switch off the default branch test, hence the "no" below.
  model.n_boot = 100;
  EXPECT_THAT(Report(), AllOf(Not(HasSubstr("Ts/tv")), HasSubstr("ratio test : \t no\n"),
                              HasSubstr("Amino acid equilibrium frequencies : \t\t model\n")));
}

TEST_F(SettingsReportTest, NamesAFixedUserTree) {
  options_->model->optim.opt_topo = false;
  options_->start_tree = kStartUserTree;
  options_->user_tree_file_name = "trees/a.tree";
  // The word must be absent from the whole report, which shows that the line on the topology
  // search is gone.
  EXPECT_THAT(Report(), AllOf(HasSubstr("Evaluted tree : \t\t\t\t file \"user tree (a.tree)\"\n"),
                              Not(HasSubstr("search"))));
}

}  // namespace
}  // namespace sorrel
