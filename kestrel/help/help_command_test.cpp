/*
 * Reads help pages through Execute and checks them by their text: the listing, the search for a
 * command, the tables of current values. One test walks through the command table and demands a
 * description of each option except those it exempts. Page returns the output of one help command,
 * and ReadData supplies four taxa with four characters, on which the partitions and counts
 * expected below depend.
 */
#include "kestrel/help/help_command.hpp"

#include <set>
#include <string>

#include <gmock/gmock.h>

#include "kestrel/base/text.hpp"
#include "kestrel/language/command_tables.hpp"
#include "kestrel/program/testing/kestrel_test.hpp"
#include "kestrel/records/run_settings.hpp"

namespace kestrel {
namespace {

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

class HelpCommandTest : public KestrelTest {
 protected:
  // EXPECT is used since ASSERT returns without a value, which a function with a string result
  // can't do. printed starts anew with each Execute, so pages can be compared as wholes.
  std::string Page(const std::string& command) {
    EXPECT_EQ(Execute("help " + command + ";"), NO_ERROR);
    return printed;
  }
  void ReadData() {
    ASSERT_EQ(Execute("#NEXUS\n" + DataBlock({"ape ACGT", "bat ACGT", "cat ACGA", "dog ACGC"})),
              NO_ERROR)
        << printed;
  }
};

TEST_F(HelpCommandTest, ListsTheCommands) {
  ASSERT_EQ(Execute("help;"), NO_ERROR);
  EXPECT_THAT(printed,
              AllOf(HasSubstr("   Speciespartition -- Defines"),
                    HasSubstr("   Ss               -- Starts"), Not(HasSubstr("Usertree"))));
  // Commands that belong in a file, such as Begin, come after the general ones, such as Version.
  EXPECT_LT(printed.find("Version "), printed.find("   Begin "));
}

TEST_F(HelpCommandTest, FindsCommandsByTheirBeginning) {
  EXPECT_EQ(Page("lse"), Page("LSET"));
  // The full name is found although Mcmcp begins with it too.
  EXPECT_THAT(Page("mcmc"), HasSubstr("   Mcmc  "));
  EXPECT_THAT(Page("ss"), HasSubstr("stepping-stone sampling"));
  EXPECT_THAT(Page("usertree"), HasSubstr("usertree = <tree in Newick format>"));
  EXPECT_EQ(Execute("help l;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("Ambiguous command \"l\""));
  EXPECT_EQ(Execute("help frobnicate;"), ERROR);
  EXPECT_THAT(printed, HasSubstr("Could not find command \"frobnicate\""));
  EXPECT_EQ(Execute("help lset mcmc;"), ERROR);
}

// An option that isn't described can't be found by those who need it.
TEST_F(HelpCommandTest, DescribesEveryOptionThatDoesSomething) {
  // Spelled as in the parameter table, since contains compares exactly.
  const std::set<std::string> kWithoutEffect = {
      "Autocomplete",  "Beaglefreq",    "Beaglethreads",   "Bmbranchrates", "Bmvar",
      "Ibrbranchlens", "Ibrvar",        "MatrixInfo",      "NEXUS",         "Npthreads",
      "Pbf",           "Pbfinitburnin", "Pbfsampleburnin", "Pbfsamplefreq", "Pbfsampletime",
      "Pfile",         "Plot",          "Printtofile",     "Redirect",      "Savebrlens",
      "Startingtrees", "Swapadjacent",  "Userlevel",       "Xxxxxxxxxx"};
  for (const CommandEntry& command : commandTables.commands.subspan(1)) {
    const std::string name = command.name;
    if (name == "Mcmcp" || name == "Ssp" || name == "Begin" || name == "Execute") continue;
    // Options of Ss may be described on the page of Mcmc instead. Page and option are both put in
    // lower case for the search.
    const std::string page = Lowered(Page(name) + (name == "Ss" ? Page("mcmc") : ""));
    // Each entry of paramIndex is a row number of paramTable.
    for (const short row : command.paramIndex) {
      const std::string option = commandTables.paramTable[row].name;
      if (kWithoutEffect.contains(option) || (name == "Sump" && option == "Table")) continue;
      EXPECT_THAT(page, HasSubstr(Lowered(option))) << name;
    }
  }
}

TEST_F(HelpCommandTest, ShowsTheSettingsInForce) {
  EXPECT_THAT(Page("lset"), HasSubstr("Default model settings:"));
  EXPECT_THAT(Page("set"), HasSubstr("   Partition          <name>                \"\"\n"));
  ReadData();
  // Characters 1-2 and 3-4 become the two divisions that the prset command below chooses from.
  ASSERT_EQ(
      Execute("charset a=1-2; charset b=3-4; partition p=2:a,b; set partition=p; set seed=5;"),
      NO_ERROR)
      << printed;
  EXPECT_THAT(Page("set"), AllOf(HasSubstr("   Seed               <number>              5\n"),
                                 HasSubstr("   Partition          <name>                p\n")));
  // Division 2 alone is changed, so the page shows both Fixed(Infinity) and the exponential. 3.25
  // prints with one decimal as 3.2: it lies exactly halfway, and the tie goes to the even digit.
  ASSERT_EQ(Execute("prset applyto=(2) shapepr=exponential(3.25);"), NO_ERROR) << printed;
  EXPECT_THAT(Page("prset"), AllOf(HasSubstr("Model settings for partition 2:"),
                                   HasSubstr("   Statefreqpr      Dirichlet/Fixed              "
                                             "Dirichlet(1.0,1.0,1.0,1.0)\n"),
                                   HasSubstr("Uniform/Exponential/Fixed    Fixed(Infinity)\n"),
                                   HasSubstr("Uniform/Exponential/Fixed    Exponential(3.2)\n")));
  // The burn-in is one shared setting: given to mcmcp, it shows on the pages of six other
  // commands.
  ASSERT_EQ(Execute("mcmcp burnin=100 diagnstat=maxstddev;"), NO_ERROR) << printed;
  for (const char* command : {"mcmc", "sump", "sumt", "sumss", "comparetree", "plot"}) {
    EXPECT_THAT(Page(command), testing::ContainsRegex("   Burnin +<number> +100\n")) << command;
  }
  EXPECT_THAT(Page("mcmcp"), HasSubstr("Maxstddev\n"));
}

TEST_F(HelpCommandTest, ShowsWhatIsDefined) {
  EXPECT_THAT(Page("constraint"), Not(HasSubstr("Currently defined")));
  EXPECT_THAT(Page("calibrate"), Not(HasSubstr("Currently defined")));
  ReadData();
  ASSERT_EQ(Execute("constraint c = ape bat; constraint d partial = ape bat : cat;"
                    "calibrate ape = fixed(3) c = uniform(4,5);"),
            NO_ERROR)
      << printed;
  // The text that PrintListEnd prints; together with EndsWith it also shows that no second rule
  // follows the list.
  const std::string listEnd = std::string(80, ' ') + "\n   " + std::string(74, '-') + "   \n";
  EXPECT_THAT(Page("constraint"),
              AllOf(HasSubstr("      1    c                        hard      2\n"),
                    EndsWith("      2    d                        partial   2:1\n" + listEnd)));
  // Reading the matrix made each of the four taxa a species of its own.
  EXPECT_THAT(Page("speciespartition"), EndsWith("Default                       4\n" + listEnd));
  EXPECT_THAT(Page("calibrate"), AllOf(testing::ContainsRegex("   ape +Terminal   Fixed"),
                                       testing::ContainsRegex("   c +Interior   Uniform")));
}

}  // namespace
}  // namespace kestrel
