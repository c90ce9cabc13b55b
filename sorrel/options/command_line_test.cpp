/*
 * Checks which settings a command line leads to, which command lines end the run, and which output
 * files get opened or kept. The tests go through ReadOptions, which builds an argv like the one
 * main receives and hands it to Read_Command_Line; the help test calls Get_Input itself. Two
 * tables carry the bulk of the cases: one pairs arguments with a condition on the finished
 * settings, the other pairs them with the message that ends the run. Screen catches the printed
 * text, and the end of a run reaches a test either as a RunEnd exception or as the end text that
 * Screen fills in.
 */
#include "sorrel/options/command_line.hpp"

#include <cstdlib>

#include <gmock/gmock.h>

#include "sorrel/options/options_fixture.hpp"

namespace sorrel {
namespace {

using testing::HasSubstr;
using testing::Not;

class CommandLineTest : public OptionsFixture {
 protected:
  // Gives the options to Read_Command_Line. A name that begins with '@' lies in the test's folder.
  std::unique_ptr<Run_Options> ReadOptions(std::vector<std::string> arguments) {
    // argv[0] holds the program name, so the options start at index 1. It goes in before pointers
    // are taken, because an insertion can move the strings.
    arguments.insert(arguments.begin(), "sorrel");
    std::vector<char*> pointers;
    for (std::string& argument : arguments) {
      // The '@' is cut off, so "@a.phy" becomes Path("a.phy"). This has to happen before data() is
      // called, since the assignment can give the string another buffer. An empty argument does no
      // harm here: its [0] is the terminating null character.
      if (argument[0] == '@') argument = Path(argument.substr(1));
      pointers.push_back(argument.data());
    }
    // As in main, argv ends with a null pointer that argc doesn't count: "-i" and a file name give
    // argc 3 and four pointers.
    pointers.push_back(nullptr);
    std::unique_ptr<Run_Options> options = Make_Input();
    Read_Command_Line(*options, static_cast<int>(arguments.size()), pointers.data());
    return options;
  }
};

struct SettingsCase {
  // Becomes part of the test's name, so it must be unique within the table and made of letters and
  // digits; GoogleTest rejects spaces and hyphens.
  std::string name;
  std::vector<std::string> arguments;
  // Called with the run, its model and the optim of that model, so a condition inside HOLDS can
  // use the names run, model and optim.
  SettingsCheck holds;
};
class CommandLineSettingsTest : public CommandLineTest,
                                public testing::WithParamInterface<SettingsCase> {};

TEST_P(CommandLineSettingsTest, FollowTheOptions) {
  std::vector<std::string> arguments = GetParam().arguments;
  // The input file goes in front, so a case lists just the options it is about, in the order that
  // it wants to test.
  arguments.insert(arguments.begin(), {"-i", "@a.phy"});
  const std::unique_ptr<Run_Options> run = ReadOptions(arguments);
  EXPECT_TRUE(GetParam().holds(*run, *run->model, run->model->optim));
}

// Several cases come in pairs because the order of options counts. "-m GTR -d aa" ends with LG, as
// the later data type replaces the model. A ratio after JC69 is ignored and kappa stays 4.0, while
// a ratio of 2.0 before JC69 is kept but not optimised. In "010020" the digits 0, 1 and 2 stand
// for three different rates. The frequencies "1 2 3 4" are scaled by their sum 10, and the
// comparison is exact: 1/10 and 4/10 round to the same doubles as 0.1 and 0.4.
INSTANTIATE_TEST_SUITE_P(
    Options, CommandLineSettingsTest,
    testing::Values(
        SettingsCase{"ProteinData",
                     {"-d", "aa"},
                     HOLDS(model.model_code == kLG && model.n_states == 20 && !optim.opt_kappa)},
        SettingsCase{"ProteinModelAlone",
                     {"-m", "WAG"},
                     HOLDS(model.alphabet == kAminoAcids && model.n_states == 20 &&
                           !optim.opt_kappa && !optim.opt_rates)},
        SettingsCase{"LaterDataTypeReplacesModel",
                     {"-m", "GTR", "-d", "aa"},
                     HOLDS(model.model_code == kLG && !optim.opt_rates)},
        SettingsCase{"CustomModel",
                     {"-m", "010020"},
                     HOLDS(model.model_code == kCustom && model.n_diff_rates == 3 &&
                           optim.opt_rates && optim.opt_free_param && !optim.opt_kappa)},
        SettingsCase{"TwoRatios", {"--model=TN93"}, HOLDS(optim.opt_kappa&& optim.opt_lambda)},
        SettingsCase{"RatioOfEqualRatesIsIgnored",
                     {"-m", "JC69", "-t", "2.0"},
                     HOLDS(model.kappa == 4.0 && !optim.opt_kappa)},
        SettingsCase{"EarlierRatioIsKept",
                     {"-t", "2.0", "-m", "JC69"},
                     HOLDS(model.kappa == 2.0 && !optim.opt_kappa)},
        SettingsCase{"RatesAlone",
                     {"-o", "r"},
                     HOLDS(!optim.opt_topo && !optim.opt_bl && optim.opt_alpha && optim.opt_kappa &&
                           optim.opt_free_param)},
        SettingsCase{"ScoreAlone",
                     {"-o", "n"},
                     HOLDS(!optim.opt_topo && !optim.opt_bl && !optim.opt_free_param)},
        SettingsCase{
            "SupportTest", {"-b", "-3"}, HOLDS(run.alrt_kind == kMinSupport && model.n_boot == 0)},
        SettingsCase{"BootstrapOfEveryDataSet",
                     {"-b", "100", "-n", "2"},
                     HOLDS(run.alrt_kind == kNoSupport && model.n_boot == 100 &&
                           run.n_data_sets == 2 && run.fp_boot_trees && run.fp_boot_stats)},
        SettingsCase{"EstimatedInvariable", {"-v", "e"}, HOLDS(optim.opt_pinvar&& model.invar)},
        SettingsCase{
            "NoInvariable", {"-v", "e", "-v", "0"}, HOLDS(!optim.opt_pinvar && !model.invar)},
        SettingsCase{"OneRateClass", {"-c", "1"}, HOLDS(!optim.opt_alpha)},
        // What "e" and "m" mean depends on the alphabet, which a later option may change.
        SettingsCase{"CountedProteinFrequencies", {"-f", "e", "-d", "aa"}, HOLDS(optim.opt_freqs)},
        SettingsCase{"ModelProteinFrequencies", {"-f", "m", "-m", "WAG"}, HOLDS(!optim.opt_freqs)},
        SettingsCase{"OptimisedBaseFrequencies", {"-f", "m"}, HOLDS(optim.opt_freqs)},
        SettingsCase{"GivenBaseFrequencies",
                     {"-f", "1 2 3 4"},
                     HOLDS(optim.user_freqs_given&& model.user_freqs[0] == 0.1 &&
                           model.user_freqs[3] == 0.4)},
        SettingsCase{"RandomStarts",
                     {"--n_rand_starts", "3", "-s", "spr"},
                     HOLDS(optim.rand_start&& optim.n_rand_starts == 3 && run.fp_trees)},
        SettingsCase{"NoRandomStartsOfAFixedTree",
                     {"--n_rand_starts", "3", "-s", "spr", "-o", "lr"},
                     HOLDS(!optim.rand_start && !run.fp_trees)},
        SettingsCase{"UserTreeBeforeParsimony",
                     {"-u", "@a.tree", "-p"},
                     HOLDS(run.start_tree == kStartUserTree)},
        SettingsCase{
            "ParsimonyOnlyForASearch", {"-p", "-o", "lr"}, HOLDS(run.start_tree == kStartBioNJ)},
        SettingsCase{"FlagsWithoutArgument",
                     {"-q", "--no_gap", "--use_median", "--quiet"},
                     HOLDS(!run.interleaved && run.no_gap && model.use_median && run.quiet)}),
    [](const auto& test) { return test.param.name; });

// An unknown value for one of these options gives a warning and leaves the setting alone, unlike
// the refusals further down. The lambda therefore checks after each call that the model is still
// HKY85 and the search still NNI.
TEST_F(CommandLineTest, SaysWhatItIgnores) {
  const auto screen = [this](const std::vector<std::string>& arguments) {
    // Declared outside the inner lambda because Screen hands back the printed text, so the
    // settings need another way out.
    std::unique_ptr<Run_Options> run;
    std::string text = Screen([&] { run = ReadOptions(arguments); });
    EXPECT_EQ(run->model->model_code, kHKY85);
    EXPECT_EQ(run->model->optim.topo_search, kSearchNNI);
    return text;
  };
  // The whole text is compared, so the warnings must come in the order of the arguments and
  // nothing else may be printed.
  EXPECT_EQ(screen({"-i", "@a.phy", "--quiet", "-m", "GTR+G", "-s", "fast", "-f", "x"}),
            "\n. WARNING: the option '-m' doesn't know 'GTR+G' and is ignored\n"
            "\n. WARNING: the option '-s' doesn't know 'fast' and is ignored\n"
            "\n. WARNING: the option '-f' doesn't know 'x' and is ignored\n");
  // The four numbers are well formed, yet the default model draws a warning. They are stored all
  // the same, as the case GivenBaseFrequencies shows.
  EXPECT_THAT(screen({"-i", "@a.phy", "-f", "1 2 3 4"}), HasSubstr("only a custom model takes"));
  EXPECT_EQ(screen({"-i", "@a.phy"}), "");
}

struct RefusalCase {
  std::string name;
  std::vector<std::string> arguments;
  // A part of the expected text is enough. It is looked for in what was printed and in the text
  // that the run ended with.
  std::string message;
};
class CommandLineRefusalTest : public CommandLineTest,
                               public testing::WithParamInterface<RefusalCase> {};

TEST_P(CommandLineRefusalTest, EndsTheRunBeforeAnyOutput) {
  std::string end;
  const std::string screen = Screen([this] { ReadOptions(GetParam().arguments); }, &end);
  // The two texts are joined because some messages are printed before the end and others are
  // passed along with it; a message may also run across the join.
  EXPECT_THAT(screen + end, HasSubstr(GetParam().message));
  // Without this check a case would pass if its message were printed as a mere warning and the
  // reading went on.
  EXPECT_NE(end, "the run goes on");
  // The refusal must come before the output files are opened, or a mistyped option would leave an
  // empty tree file behind or wipe an old one.
  EXPECT_FALSE(Exists("a.phy_sorrel_tree.txt"));
}

// Some values pass a careless check. "nan" reads as a double, but every ordering comparison with
// it is false. 99999999999 and the 14-digit seed don't fit a 32-bit int. "-1 -1 -1 -1" divided by
// its sum -4 would give four valid quarters, so the signs matter before scaling, and "0.2 0.3 0.5"
// adds up to 1 but has three numbers. Equal-frequency models clash with '-f' in either order.
// Bootstrap after '-n 2' is refused, while the settings table accepts "-b 100 -n 2".
INSTANTIATE_TEST_SUITE_P(
    Options, CommandLineRefusalTest,
    testing::Values(
        RefusalCase{"UnknownLetter", {"-i", "@a.phy", "-Z"}, "\n. Unknown option `-Z'.\n"},
        RefusalCase{"LetterWithoutMeaning", {"-i", "@a.phy", "-z"}, "SYNOPSIS:"},
        RefusalCase{"MissingFile",
                    {"-i", "none.phy", "-q"},
                    "\n. The file 'none.phy' does not exist.\n\n. Type any key to exit.\n"},
        RefusalCase{"MissingTree",
                    {"-i", "@a.phy", "-u", "none.tree"},
                    "\n. The file 'none.tree' doesn't exist.\n"},
        RefusalCase{"NoInput", {"-d", "nt"}, "\n. Err: no sequence file"},
        RefusalCase{"DataType", {"-i", "@a.phy", "-d", "dna"}, "\n. Unknown argument to -d option"},
        RefusalCase{"NucleotideDataProteinModel",
                    {"-i", "@a.phy", "-d", "nt", "-m", "WAG"},
                    "Please use JC69, K80, F81, HKY, F84, TN93 or GTR\n"},
        RefusalCase{"ProteinDataNucleotideModel",
                    {"-i", "@a.phy", "-d", "aa", "-m", "GTR"},
                    "Please use LG, Dayhoff"},
        RefusalCase{"ShortCustomModel",
                    {"-i", "@a.phy", "-m", "0123"},
                    "\n. The string should be of length 6.\n"},
        RefusalCase{"DataSets",
                    {"-i", "@a.phy", "-n", "0"},
                    "\n. The number of alignments must be a positive integer\n"},
        RefusalCase{"BranchTest", {"-i", "@a.phy", "-b", "-5"}, "\n. Branch test value must be"},
        RefusalCase{"BootstrapOfDataSets",
                    {"-i", "@a.phy", "-n", "2", "-b", "100"},
                    "\n. Bootstrap option is not allowed with multiple data sets\n"},
        RefusalCase{"Ratio",
                    {"-i", "@a.phy", "-t", "nan"},
                    "\n. The ts/tv ratio must be a positive number\n"},
        RefusalCase{"RateClasses",
                    {"-i", "@a.phy", "-c", "99999999999"},
                    "the number of rate categories must be a positive integer\n"},
        RefusalCase{"Invariable",
                    {"-i", "@a.phy", "-v", "1.1"},
                    "between 0.0 and 1.0\n\n. Type any key to exit.\n"},
        RefusalCase{"Alpha", {"-i", "@a.phy", "-a", "0"}, "\n. Alpha must be > 1.E-10.\n"},
        RefusalCase{"EqualFrequencies",
                    {"-i", "@a.phy", "-m", "K80", "-f", "e"},
                    "\n. Invalid model settings (option '-f').\n"},
        RefusalCase{"EqualFrequenciesLater",
                    {"-i", "@a.phy", "-f", "m", "-m", "JC69"},
                    "\n. Invalid model settings (option '-f').\n"},
        RefusalCase{"NegativeFrequencies",
                    {"-i", "@a.phy", "-f", "-1 -1 -1 -1"},
                    "\n. Invalid base frequencies.\n"},
        RefusalCase{"ThreeFrequencies",
                    {"-i", "@a.phy", "-f", "0.2 0.3 0.5"},
                    "\n. Invalid base frequencies.\n"},
        RefusalCase{"TopologyAlone",
                    {"-i", "@a.phy", "-o", "t"},
                    "\n. You can't optimize the topology without adjusting branch length too...\n"},
        RefusalCase{"RandomStartsOfNNI",
                    {"-i", "@a.phy", "--rand_start"},
                    "is only compatible with SPR based search options.\n"},
        RefusalCase{"NoRandomStarts",
                    {"-i", "@a.phy", "--n_rand_starts", "0"},
                    "\n. Nunmber of random starting trees must be > 0.\n\n"},
        RefusalCase{"NoTolerance",
                    {"-i", "@a.phy", "--min_diff_lk_local", "0"},
                    "\n. Min_diff_lk_local must be a double greater than 0.\n"},
        RefusalCase{"Seed",
                    {"-i", "@a.phy", "--r_seed", "20250131120000"},
                    "'20250131120000' is not an integer.\n"}),
    [](const auto& test) { return test.param.name; });

// With --append the tree file keeps its old line, but the site likelihood file starts anew. The
// run ID "x" goes before the extension, as in "a.phy_sorrel_tree_x.txt".
TEST_F(CommandLineTest, AppendsToTheFilesOfARun) {
  Write("a.phy_sorrel_tree_x.txt", "old\n");
  Write("a.phy_sorrel_lk_x.txt", "old\n");
  const std::unique_ptr<Run_Options> run = ReadOptions(
      {"-i", "@a.phy", "--run_id", "x", "--append", "--print_site_lnl", "--print_trace"});
  for (OutputFile* const file : {&run->fp_tree, &run->fp_lk, &run->fp_stats, &run->fp_trace}) {
    Sorrel_Fprintf(file->Stream(), "new\n");
  }
  // The files are read while run still holds them open, so the new lines must already have left
  // the stream buffers.
  EXPECT_EQ(Read("a.phy_sorrel_tree_x.txt"), "old\nnew\n");
  EXPECT_EQ(Read("a.phy_sorrel_lk_x.txt"), "new\n");
  EXPECT_EQ(Read("a.phy_sorrel_stats_x.txt"), "new\n");
  EXPECT_EQ(Read("a.phy_sorrel_trace_x.txt"), "new\n");
  // No bootstrap was asked for, so its tree file stays closed.
  EXPECT_FALSE(run->fp_boot_trees);
}

// The starting tree is also the name of the tree output, and without --append opening that output
// would empty it before it is read. The likelihood file must keep its text too, which shows that
// the run ends before the first output is opened.
TEST_F(CommandLineTest, DoesNotEmptyAnOldTreeThatItStartsFrom) {
  Write("a.phy_sorrel_tree.txt", "(a,b,c);\n");
  Write("a.phy_sorrel_lk.txt", "old\n");
  EXPECT_THROW(ReadOptions({"-i", "@a.phy", "-u", "@a.phy_sorrel_tree.txt", "--print_site_lnl"}),
               RunEnd);
  EXPECT_EQ(Read("a.phy_sorrel_tree.txt"), "(a,b,c);\n");
  EXPECT_EQ(Read("a.phy_sorrel_lk.txt"), "old\n");
}

// A single argument that is no option, here a bare file name, leads to the help page.
TEST_F(CommandLineTest, OneArgumentShowsTheHelpPage) {
  std::string program = "sorrel";
  std::string argument = "a.phy";
  std::vector<char*> arguments = {program.data(), argument.data(), nullptr};
  std::string end;
  const auto help = [&] { Get_Input(2, arguments.data()); };
  // The machine that runs the tests may have OS set, which would switch the page to plain text.
  unsetenv("OS");
  EXPECT_THAT(Screen(help, &end), HasSubstr("\033[00;01m-i (or --input) \033[00;04mseq_file_name"));
  EXPECT_EQ(end, "");
  setenv("OS", "any", 1);
  // Here the marks vanish without a trace: no escape character and no '<' may be left, so a
  // misspelt mark in the help text fails this check.
  EXPECT_THAT(Screen(help), AllOf(HasSubstr("- Sorrel v3.0 - \n"), HasSubstr("./sorrel -i seqs1"),
                                  Not(HasSubstr("\033")), Not(HasSubstr("<"))));
  // The environment belongs to the whole process, so a value left behind would reach later tests.
  unsetenv("OS");
}

}  // namespace
}  // namespace sorrel
