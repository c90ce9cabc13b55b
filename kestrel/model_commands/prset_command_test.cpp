/*
 * Runs prset commands on small data sets and checks both the printed confirmation and the fields
 * left in modelParams, where division n of the command is index n-1. A test first reads data,
 * either one division or four of different types, and then runs commands that should succeed or be
 * refused. The table-driven cases cover one option each, while the later tests look at targets,
 * lists, refusals, constraints and user trees. State carries over between commands within a test,
 * so the order of the commands matters there.
 */
#include <cmath>

#include <gmock/gmock.h>

#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

enum class Data { kDna, kStandard, kContinuous, kMixed };

class PrsetTest : public KestrelTest {
 protected:
  // One division, or four: DNA, proteins, standard characters and restriction sites.
  void Read(Data data) {
    // The data type decides which options fit, so a case picks the data on which its option has at
    // least one division to go to.
    switch (data) {
      case Data::kDna:
        return Run(DataBlock({"ape ACGTA", "bat ACGTC", "cat ACGTG", "dog ACGTT"}));
      case Data::kStandard:
        return Run(DataBlock({"ape 01", "bat 10", "cat 11", "dog 00"}, "datatype=standard"));
      case Data::kContinuous:
        return Run(DataBlock({"ape 1", "bat 2", "cat 3", "dog 4"}, "datatype=continuous"));
      // Each row is cut by column: "ACARN0101" gives AC to the DNA division, ARN to the proteins,
      // 01 to the standard characters and 01 to the restriction sites.
      case Data::kMixed:
        return Run(DataBlock({"ape ACARN0101", "bat ACCRN1110", "cat AGGRD1001", "dog TTTRD0010"},
                             "datatype=mixed(dna:1-2,protein:3-5,standard:6-7,restriction:8-9)"));
    }
  }
  // Expects the command to fail, to print the message and to print no success line. The message is
  // matched as a substring, so it may leave out the end of the line.
  void Refuse(const std::string& options, const std::string& message) {
    EXPECT_EQ(Execute("prset " + options + ";"), ERROR) << options;
    EXPECT_THAT(printed, AllOf(HasSubstr("   " + message), Not(HasSubstr("Successfully"))));
  }
};

// Reads no data on purpose, since the option has to be turned down before its value is looked at.
TEST_F(PrsetTest, NeedsData) {
  Refuse("shapepr=fixed(1)", "A matrix must be specified before the model can be defined\n");
}

// One option as typed, the confirmation that follows "Setting ", and the numbers expected in the
// first division. The numbers may be fewer than the field holds, but not more, because the test
// cuts the field to their length.
struct PriorSetting {
  std::string option, line;
  std::vector<KesFlt> (*stored)(const ModelParams&);
  std::vector<KesFlt> numbers;
  Data data = Data::kDna;
};
// Turns a pointer to a member into a plain function, so that single numbers and arrays can stand
// in the same table. A single number becomes a list of one.
template <auto Field>
std::vector<KesFlt> Get(const ModelParams& settings) {
  // Only a plain KesFlt member takes this branch; the other fields are copied whole and must
  // therefore have begin() and end().
  if constexpr (std::is_same_v<decltype(Field), KesFlt ModelParams::*>) {
    return {settings.*Field};
  } else {
    return {(settings.*Field).begin(), (settings.*Field).end()};
  }
}
using M = ModelParams;

class PriorTest : public PrsetTest, public testing::WithParamInterface<PriorSetting> {};

// Reads the data, gives a single option and compares both what was printed and what was stored.
// The option stands alone in its command, so nothing else can have set the field.
TEST_P(PriorTest, IsStoredAndConfirmed) {
  const PriorSetting& param = GetParam();
  Read(param.data);
  Run("prset " + param.option + ";");
  EXPECT_THAT(printed, HasSubstr("   Setting " + param.line + "\n"));
  EXPECT_THAT(printed, HasSubstr("   Successfully set prior model parameters\n"));
  const std::vector<KesFlt> stored = param.stored(modelParams[0]);
  // Only the leading entries are compared, because an array may have room for more states than the
  // data use. For dirichlet(1) the table lists a fifth number to show that the entry after the
  // four shares of 0.25 still has its old value of 1.
  EXPECT_THAT(std::vector(stored.begin(), stored.begin() + param.numbers.size()),
              testing::Pointwise(testing::DoubleEq(), param.numbers));
}
// Several rows pin down a conversion between what is typed and what is kept: dirichlet(6) for six
// rates becomes six ones, growthpr=exponential(-2) is kept as 2, and fixed(inf) is kept as -1. The
// rows for bmvarpr and ibrvarpr show that these names are confirmed as TK02varpr and Igrvarpr.
INSTANTIATE_TEST_SUITE_P(
    Options, PriorTest,
    testing::Values(
        PriorSetting{"tratiopr=f(2.0)", "Tratiopr to Fixed(2.00)", Get<&M::tratioFix>, {2}},
        PriorSetting{"revmatpr=dirichlet(6)",
                     "Revmatpr to Dirichlet(1.00,1.00,1.00,1.00,1.00,1.00)",
                     Get<&M::revMatDir>,
                     {1, 1, 1, 1, 1, 1}},
        PriorSetting{"revmatpr=fixed(1,2,3,4,5,6)",
                     "Revmatpr to Fixed(1.00,2.00,3.00,4.00,5.00,6.00)",
                     Get<&M::revMatFix>,
                     {1, 2, 3, 4, 5, 6}},
        PriorSetting{"revratepr=symdir(2)",
                     "Revratepr to Symmetric Dirichlet(2.00)",
                     Get<&M::revMatSymDir>,
                     {2}},
        PriorSetting{"statefreqpr=dirichlet(1)",
                     "Statefreqpr to Dirichlet(0.25,0.25,0.25,0.25)",
                     Get<&M::stateFreqsDir>,
                     {0.25, 0.25, 0.25, 0.25, 1}},
        PriorSetting{"statefreqpr=fixed(0.1,0.2,0.3,0.4)",
                     "Statefreqpr to Fixed(0.10,0.20,0.30,0.40)",
                     Get<&M::stateFreqsFix>,
                     {0.1, 0.2, 0.3, 0.4}},
        PriorSetting{"statefreqpr=fixed(emp)",
                     "Statefreqpr to Fixed(Empirical)",
                     Get<&M::stateFreqsFix>,
                     {0, 0, 0, 0}},
        PriorSetting{"ratecorrpr=uniform(-0.5,-.25)",
                     "Ratecorrpr to Uniform(-0.50,-0.25)",
                     Get<&M::rateCorrUni>,
                     {-0.5, -0.25}},
        PriorSetting{"covswitchpr=fixed(0.5,2)",
                     "Covswitchpr to Fixed(0.5000,2.0000)",
                     Get<&M::covSwitchFix>,
                     {0.5, 2}},
        PriorSetting{"codoncatfreqs=fixed(0.5,0.5,0)",
                     "Codoncatfreqs prior to Fixed(0.50,0.50,0.00)",
                     Get<&M::codonCatFreqFix>,
                     {0.5, 0.5, 0}},
        PriorSetting{"clockratepr=lognormal(-7,0.6)",
                     "Clockratepr to Lognormal(-7.000000,0.600000)",
                     Get<&M::clockRateLognormal>,
                     {-7, 0.6}},
        PriorSetting{"bmvarpr=fixed(0.5)", "TK02varpr to Fixed(0.50)", Get<&M::tk02varFix>, {0.5}},
        PriorSetting{
            "ibrvarpr=uniform(0,1)", "Igrvarpr to Uniform(0.00,1.00)", Get<&M::igrvarUni>, {0, 1}},
        PriorSetting{"growthpr=uniform(-1,1)",
                     "Growthpr to Uniform(-1.00,1.00)",
                     Get<&M::growthUni>,
                     {-1, 1}},
        PriorSetting{
            "growthpr=exponential(-2)", "Growthpr to Exponential(2.00)", Get<&M::growthExp>, {2}},
        PriorSetting{"popsizepr=normal(100,30)",
                     "Popsizepr to Truncated Normal(100.00,30.00)",
                     Get<&M::popSizeNormal>,
                     {100, 30}},
        PriorSetting{"sampleprob=0.5", "Sampleprob to 0.50", Get<&M::sampleProb>, {0.5}},
        PriorSetting{"ratepr=dirichlet(5)", "Ratepr to Dirichlet(5.00)", Get<&M::ratePrDir>, {5}},
        PriorSetting{"brlenspr=unconstrained:uniform(0,10)",
                     "Brlenspr to Unconstrained:Uniform(0.00,10.00)",
                     Get<&M::brlensUni>,
                     {0, 10}},
        PriorSetting{"symdirihyperpr=fixed(inf)",
                     "Symdirihyperpr to Beta(Infinity)",
                     Get<&M::symBetaFix>,
                     {-1},
                     Data::kStandard},
        PriorSetting{"brownscalepr=gamma(1,2)",
                     "Brownscalepr to Gamma Mean=1.00 Var=2.00",
                     Get<&M::brownScaleGamma>,
                     {1, 2},
                     Data::kContinuous},
        PriorSetting{"brownscalepr=gammamean(5)",
                     "Brownscalepr to Gamma Mean=<char. ave.> Var=5.00",
                     Get<&M::brownScaleGammaMean>,
                     {5},
                     Data::kContinuous}),
    [](const auto& test) {
      // GoogleTest accepts only letters, digits and underscores in a test name, so
      // "growthpr=uniform(-1,1)" becomes growthpruniform11. The names must also differ, so two
      // rows may not differ in punctuation alone.
      std::string name = test.param.option;
      std::erase_if(name, [](char c) { return std::isalnum(c) == 0; });
      return name;
    });

// An option whose value is a word: the field that takes it, the full spelling stored there and the
// expected line. An empty line stands for an option that is stored without a confirmation.
struct WordCase {
  std::string option;
  std::string M::*field;
  std::string stored, line;
};

TEST_F(PrsetTest, TakesKeywordsWithoutNumbers) {
  Read(Data::kDna);
  // The cases share one data set and follow one another, so each starts from what the earlier ones
  // stored. The stored word can differ from the typed one: ratepr=variable is kept as Dirichlet,
  // and the short form "m" is resolved to Mtrev.
  for (const WordCase& word : std::vector<WordCase>{
           {"clockvarpr=bm", &M::clockVarPr, "TK02", "Setting Clockvarpr to TK02\n"},
           {"clockvarpr=ibr", &M::clockVarPr, "Igr", "Setting Clockvarpr to Igr\n"},
           {"nodeagepr=cal", &M::nodeAgePr, "Calibrated", "Setting Nodeagepr to Calibrated\n"},
           {"popvarpr=variable", &M::popVarPr, "Variable", "Setting Popvarpr to Variable\n"},
           {"samplestrat=div", &M::sampleStrat, "Diversity", ""},
           {"m3omegapr=exp", &M::m3omegaPr, "Exponential", "Setting M3omegapr to Exponential\n"},
           {"ratepr=variable", &M::ratePr, "Dirichlet",
            "Setting Ratepr to Variable [Dirichlet(..,1,..)]\n"},
           {"aamodelpr=mixed", &M::aaModelPr, "Mixed", "Setting Aamodelpr to Mixed\n"},
           {"aamodelpr=fixed(m)", &M::aaModel, "Mtrev", "Setting Aamodelpr to Fixed(Mtrev)\n"},
           {"aamodelpr=fixed(blossum)", &M::aaModel, "Blosum",
            "Setting Aamodelpr to Fixed(Blosum)\n"},
           {"brlenspr=clock:birth", &M::clockPrior, "Birthdeath",
            "Setting Brlenspr to Clock:Birthdeath\n"}}) {
    // A further option shows that this one is complete.
    Run("prset " + word.option + " applyto=(all);");
    EXPECT_EQ(modelParams[0].*word.field, word.stored) << word.option;
    // The line has to come first in the output. With no line expected, the success message must be
    // the first thing printed, which shows that samplestrat confirms nothing.
    EXPECT_THAT(printed,
                testing::StartsWith(word.line.empty() ? "   Successfully" : "   " + word.line));
  }
}

TEST_F(PrsetTest, GoesToTheChosenDivisionsWithFittingData) {
  Read(Data::kMixed);
  // The targets change in the middle of the command. Fixed goes to all four divisions, and
  // Exponential only to divisions 2 and 3, so division 4 ends with Fixed although shapepr comes
  // twice.
  Run("prset shapepr=fixed(2) applyto=(2-3) shapepr=exponential(3);");
  EXPECT_THAT(printed, HasSubstr("   Setting Shapepr to Fixed(2.00) for partition 4\n"
                                 "   Setting Shapepr to Exponential(3.00) for partition 2\n"));
  EXPECT_THAT(printed, HasSubstr("   partitions 2 and 3 (if applicable)\n"));
  // Division 1 lies outside applyto and keeps the first of the two settings.
  EXPECT_EQ(modelParams[0].shapePr, "Fixed");
  EXPECT_EQ(modelParams[1].shapePr, "Exponential");
  EXPECT_EQ(modelParams[3].shapePr, "Fixed");

  // The next command starts with all divisions.
  Run("prset tratiopr=beta(2,3) clockratepr=fixed(0.5);");
  // Tratiopr names its partition because only division 1 holds nucleotides, while the clock rate
  // is confirmed once, without a partition.
  EXPECT_THAT(printed,
              testing::StartsWith("   Setting Tratiopr to Beta(2.00,3.00) for partition 1\n"
                                  "   Setting Clockratepr to Fixed(0.500000)\n"));
  // The keyword reaches the protein division as well, but the numbers go only to divisions whose
  // data fit, so its Beta parameters keep their old value of 1.
  EXPECT_EQ(modelParams[1].tratioPr, "Beta");
  EXPECT_THAT(modelParams[1].tratioBeta, Each(1.0));

  // Divisions 2 and 4 hold proteins and restriction sites. With no nucleotides among the targets,
  // the option is refused instead of being skipped silently.
  Refuse("applyto=(2,4) tratiopr=beta(1,1)",
         "Warning: Tratiopr can be set only for partition containing either DNA or RNA "
         "data.\t\t\t\t\t\t\tCurrently there is no active partition with such data.\n");
}

TEST_F(PrsetTest, GivesEachDivisionItsRateParameter) {
  Read(Data::kMixed);
  // A Dirichlet for the rates needs one number for each target, here four, in the order of the
  // divisions.
  Run("prset ratepr=dirichlet(1,2,3,4);");
  EXPECT_THAT(printed, HasSubstr("   Setting Ratepr to Dirichlet(1.00,2.00,3.00,4.00) for "
                                 "partitions 1, 2, 3, and 4\n"));
  // With a single target the list has a single number. The other divisions keep the parameters of
  // the command before, as the checks of 1 and 4 show.
  Run("prset applyto=(2) ratepr=dirichlet(5);");
  EXPECT_THAT(printed, HasSubstr("   Setting Ratepr to Dirichlet(5.00) for partition 2\n"));
  EXPECT_EQ(modelParams[0].ratePrDir, 1.0);
  EXPECT_EQ(modelParams[1].ratePrDir, 5.0);
  EXPECT_EQ(modelParams[3].ratePrDir, 4.0);
}

TEST_F(PrsetTest, WeighsAminoAcidModels) {
  Read(Data::kMixed);
  // Plain numbers are probabilities and are kept as logarithms, so 0.1 becomes about -2.303. A 0
  // becomes -1e9, which stays finite, and exp(-1) and exp(2) give the logarithm itself, -1 and 2.
  Run("prset aamodelpr=mixed(0.1,0,0.1,0.1,0.1,0.1,0.1,0.1,exp(-1),exp(2));");
  const KesFlt ln = std::log(0.1);
  EXPECT_THAT(modelParams[1].aaModelPrProbs, ElementsAre(ln, -1e9, ln, ln, ln, ln, ln, ln, -1, 2));
  // The weights are stored for protein divisions only, so the DNA division still has its zeros.
  EXPECT_THAT(modelParams[0].aaModelPrProbs, Each(0.0));
  // Ten weights are needed. Nine are refused at the closing parenthesis, eleven as soon as the
  // eleventh number arrives.
  Refuse("aamodelpr=mixed(1,1,1,1,1,1,1,1,1)", "Too few arguments in Aamodelpr\n");
  Refuse("aamodelpr=mixed(1,1,1,1,1,1,1,1,1,1,1)", "Too many arguments in Aamodelpr\n");
}

TEST_F(PrsetTest, TakesTheRatesOfAnAminoAcidMatrix) {
  Read(Data::kMixed);
  // Twenty amino acids have 20 * 19 / 2 = 190 pairs, and a single parameter is shared out among
  // them, so 190 gives 1.00 for each.
  Run("prset aarevmatpr=dirichlet(190);");
  EXPECT_THAT(printed,
              HasSubstr("   Setting Aarevmatpr to Dirichlet(1.00,1.00,...) for partition 2\n"));
  std::string rates = "2";
  // The first rate is 2 and the other 189 are 1, which makes the start of the list recognizable in
  // the output and in the stored array.
  for (int i = 1; i < 190; ++i) rates += ",1";
  Run("prset aarevmatpr=fixed(" + rates + ");");
  const std::string line = "      1.00,1.00,1.00,1.00,1.00,1.00,1.00,1.00,1.00,1.00";
  EXPECT_THAT(printed, HasSubstr("   Setting Aarevmatpr to Fixed(\n      2.00,1.00,"));
  // The rates are printed ten to a line. The last two full lines must be joined by a comma and
  // closed by a parenthesis before the partition is named.
  EXPECT_THAT(printed, HasSubstr(line + ",\n" + line + ")\n      for partition 2\n"));
  EXPECT_EQ(modelParams[1].aaRevMatFix[0], 2.0);

  // Translated nucleotides are proteins, too.
  Run(DataBlock({"ape ACG", "bat ACG", "cat ACG", "dog AGG"}) +
      "lset nucmodel=protein;\nprset aarevmatpr=dirichlet(380);");
  // Sharing 380 among 190 rates gives 2 each; index 189 is the last of them, so the whole array
  // must have been filled.
  EXPECT_EQ(modelParams[0].aaRevMatDir[189], 2.0);
}

struct RefusalCase {
  std::string option, message;
  Data data = Data::kDna;
};

TEST_F(PrsetTest, RefusesWhatIsNoPrior) {
  Read(Data::kDna);
  // One data set serves all the cases, and each refusal has to leave the parser ready for the next
  // command. The values sit at or just past a limit, or have the wrong count: fixed(1) fails for
  // revmatpr although dirichlet(6) is accepted, because only a Dirichlet parameter can be shared
  // out.
  for (const RefusalCase& refusal : std::vector<RefusalCase>{
           {"tratiopr=x(1)", "Invalid Tratiopr argument \n"},
           {"tratiopr=beta(0.00001,1)", "Beta parameter cannot be less than 0.00\n"},
           {"revmatpr=fixed(0,1,1,1,1,1)", "Rate value cannot be less than 0.00\n"},
           {"revmatpr=dirichlet(1,2)", "Expecting ','\n"},
           {"revmatpr=fixed(1)", "Expecting ','\n"},
           {"shapepr=exponential(0)", "Rate of the exponential must be positive\n"},
           {"shapepr=exponential(1.2.3)", "Invalid Shapepr argument\n"},
           {"shapepr=fixed(0)", "Shape parameter cannot be less than 0.00\n"},
           {"pinvarpr=fixed(1.5)", "Value for Pinvar should be in the interval (0, 1)\n"},
           {"pinvarpr=uniform(0.5,0.2)",
            "Lower value for uniform should be greater than upper value\n"},
           {"ratecorrpr=uniform(-2,1)",
            "Lower value for uniform should be greater than or equal to -1.0\n"},
           {"ratecorrpr=fixed(-1)", "Value for Ratecorrpr should be in the interval (-1, +1)\n"},
           {"covswitchpr=fixed(0,1)", "Rate from off to on must be positive\n"},
           {"ny98omega1pr=beta(0,1)", "Beta parameter should be greater than 0\n"},
           {"m3omegapr=fixed(0.1,2,1)",
            "The three omega values must be ordered, such that omega1 < omega2 < omega3\n"},
           {"codoncatfreqs=dirichlet(1,1e308,1)",
            "Dirichlet parameter cannot be greater than 10000.00\n"},
           {"codoncatfreqs=fixed(0.2,0.3,0.4)", "Codon category frequencies must sum to 1\n"},
           {"clockratepr=normal(-1,1)", "Mean of the normal must be positive\n"},
           {"clockratepr=lognormal(1,0)", "Standard deviation of the lognormal must be positive\n"},
           {"clockvarpr=i", "Argument \"i\" is ambiguous\n"},
           {"cppratepr=fixed(101)", "CPP rate must be in the range 0.000010 - 100.000000\n"},
           {"speciationpr=fixed(0)", "Speciation rate cannot be fixed to 0.0\n"},
           {"popsizepr=gamma(0,3)", "Shape (alpha) of Gamma must be a positive number\n"},
           {"growthpr=normal(0,0)",
            "Variance for normal distribution should be greater than zero\n"},
           {"sampleprob=0", "Invalid Sampleprob argument (should be between 0 and 1)\n"},
           {"statefreqpr=dirichlet(1,0,1,1)", "Dirichlet parameter must be positive\n"},
           {"statefreqpr=dirichlet(1e308,1,1,1)",
            "Dirichlet parameter cannot be greater than 10000000000.00\n"},
           {"extinctionpr=beta(1,1e308)",
            "Shape of a prior cannot be greater than 10000000000.00\n"},
           {"statefreqpr=dirichlet(1,1)", "Found 2 dirichlet parameters but expecting 4\n"},
           {"statefreqpr=fixed(0.25,0.25,0.5)", "Found 3 state frequencies but expecting 4\n"},
           {"statefreqpr=fixed(0.1,0.2,0.3,0.3)", "State frequencies do not sum to 1.0\n"},
           {"statefreqpr=fixed(0.5,0,0.5,0)",
            "Purines and pyrimidines must both have frequencies above 0\n"},
           {"ratepr=dirichlet(0)", "Ratemultiplier Dirichlet parameter 0.000000 out of range\n"},
           {"brlenspr=unconstrained:uniform(0.1,10)", "Lower value for uniform must equal 0.0\n"},
           {"applyto=(0) shapepr=fixed(1)", "Partition delimiter is too large\n"},
           {"seqerror=1", "Error when setting parameter \"Seqerror\" (2)\n"}}) {
    Refuse(refusal.option, refusal.message);
  }
  // After all these refusals the first division must still have its defaults. The fields checked
  // here belong to options refused above, so a value stored before its check would show up.
  const ModelParams& settings = modelParams[0];
  EXPECT_EQ(settings.rateCorrFix, 0.0);
  EXPECT_EQ(settings.shapeFix, 0.5);  // no likelihood would be above 0 with the other one
  EXPECT_THAT(settings.pInvarUni, ElementsAre(0.0, 1.0));
  EXPECT_EQ(settings.stateFreqsFixType, "Equal");
  EXPECT_THAT(settings.revMatFix, Each(1.0));
}

TEST_F(PrsetTest, KeepsWhatCameBeforeTheRefusal) {
  Read(Data::kDna);
  // Options are stored one by one as they are completed, so the first stays when the second fails.
  // The error ends the command but does not undo it.
  Refuse("pinvarpr=fixed(0.3) shapepr=uniform(0,200)",
         "Lower value for uniform cannot be less than 0.00\n");
  EXPECT_EQ(modelParams[0].pInvarPr, "Fixed");
  EXPECT_EQ(modelParams[0].pInvarFix, 0.3);
  // The refused range was 0 to 200 as well, so the values alone cannot tell the two apart; the
  // refusal itself is checked above.
  EXPECT_THAT(modelParams[0].shapeUni, ElementsAre(0.0, 200.0));
}

TEST_F(PrsetTest, TakesNoMoreFrequenciesThanThereIsRoomFor) {
  Read(Data::kDna);
  std::string list = "1";
  // Builds 201 numbers. The room is checked while the numbers arrive, so this message comes before
  // the length of the list is compared with the four states of the data.
  for (int i = 1; i < 201; ++i) list += ",1";
  Refuse("statefreqpr=dirichlet(" + list + ")", "Too many arguments in Statefreqpr\n");
}

// Six taxa with two user trees and four constraints. In both trees each tip lies 5 from the root,
// as a clock tree requires; in oak, for example, a has 1+1+1+1+1 and c has 2+1+1+1. Trees and
// constraints are numbered from 1 in the order given here, so elm is tree 2 and clade is
// constraint 4.
class TreePriorTest : public PrsetTest {
  void SetUp() override {
    Run(DataBlock({"a AAAA", "b AAAC", "c AACC", "d ACCC", "e CCCC", "f CCCG"}) +
        "begin trees;\n"
        "tree oak = [&R] (((((a:1,b:1):1,c:2):1,d:3):1,e:4):1,f:5);\n"
        "tree elm = [&R] (((((f:1,e:1):1,d:2):1,c:3):1,b:4):1,a:5);\n"
        "end;\n"
        "constraint one = a b;\nconstraint two = a b c;\nconstraint three = a b c d;\n"
        "constraint clade = e f;\n");
  }
};

TEST_F(TreePriorTest, ChoosesConstraints) {
  // Names and ranges may be mixed: clade sets the fourth flag and 1-2 the first two, while
  // constraint 3 stays off.
  Run("prset topologypr=constraints(clade,1-2);");
  EXPECT_THAT(printed, HasSubstr("   Setting Topologypr to Constraints\n"));
  EXPECT_THAT(modelParams[0].activeConstraints, ElementsAre(1, 1, 0, 1));
  EXPECT_EQ(modelParams[0].numActiveConstraints, 3);
  Refuse("topologypr=constraints(1-2-3)", "Unexpected dash\n");
  Refuse("topologypr=constraints(5)", "Constraint number is too large\n");
  Refuse("topologypr=constraints(0)", "Constraint number is too small\n");
  Refuse("topologypr=constraints(five)", "Could not find constraint named five\n");
  // A refused list must not disturb the earlier choice, even when it began with valid numbers, as
  // 1-2-3 does.
  EXPECT_EQ(modelParams[0].numActiveConstraints, 3);
  Run("prset topologypr=uniform;");
  // Going back to a uniform prior switches the constraints off again, both the flags and their
  // count.
  EXPECT_THAT(modelParams[0].activeConstraints, Each(0));
  EXPECT_EQ(modelParams[0].numActiveConstraints, 0);
}

// A refused tree must not leave a division that asks for a tree and has none.
TEST_F(TreePriorTest, FixesATreeOnlyWhenItIsThere) {
  Refuse("topologypr=fixed(3)", "Tree number is too large\n");
  Refuse("topologypr=fixed(ash)", "Could not set fixed topology from user tree 'ash'\n");
  Refuse("topologypr=fixed(0)", "Tree number is too small\n");
  Refuse("brlenspr=fixed(3)", "Tree needs to be in the range 1 to 2\n");
  Refuse("brlenspr=relaxedclock:x", "Do not understand x\n");
  Refuse("brlenspr=clock:x", "Do not understand x\n");
  // The refusals cover numbers past either end, unknown names and unknown words after a valid
  // start; none may change the keyword of either option.
  EXPECT_EQ(modelParams[0].topologyPr, "Uniform");
  EXPECT_EQ(modelParams[0].brlensPr, "Unconstrained");

  // The same tree is given once by number and once by name. Both are kept as index 1, counted from
  // 0.
  Run("prset topologypr=fixed(2) brlenspr=clock:fixed(elm);");
  EXPECT_THAT(printed, HasSubstr("   Setting Topologypr to Fixed\n"
                                 "   Setting Brlenspr to Fixed(elm)\n"));
  EXPECT_EQ(modelParams[0].topologyPr, "Fixed");
  EXPECT_EQ(modelParams[0].topologyFix, 1);
  EXPECT_EQ(modelParams[0].brlensPr, "Clock");
  EXPECT_EQ(modelParams[0].clockPrior, "Fixed");
  EXPECT_EQ(modelParams[0].brlensFix, 1);
}

}  // namespace
}  // namespace kestrel
