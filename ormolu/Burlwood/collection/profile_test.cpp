/*
 * Checks reading and writing of tree files through Profile alone. Read feeds a text to the
 * fixture's profile, and Trees and LeafLabels turn what it holds into strings to compare. Repeated
 * calls of Read add to the same profile, which some tests use on purpose. What the profile logs
 * gathers in errors_, where the damage cases look for it.
 */
#include "ormolu/Burlwood/collection/profile.hpp"

#include <sstream>

#include <gmock/gmock.h>

#include "ormolu/Burlwood/trees/testing/newick_of.hpp"

namespace ormolu {
namespace {

using testing::ElementsAre;
using testing::MatchesRegex;

class ProfileTest : public testing::Test {
 protected:
  bool Read(const std::string& text) {
    std::istringstream file(text);
    return profile_.ReadTrees(file);
  }
  std::vector<std::string> Trees() const {
    std::vector<std::string> trees;
    for (int i = 0; i < profile_.GetNumTrees(); ++i) {
      const Tree tree = profile_.GetIthTree(i);
      // The name comes first, so a rooted tree without a name begins with a blank, as in " rooted
      // ((A,B),C);".
      trees.push_back(tree.GetName() + (tree.IsRooted() ? " rooted " : " ") + NewickOf(tree));
    }
    return trees;
  }
  std::vector<std::string> LeafLabels() const {
    std::vector<std::string> labels;
    for (int i = 0; i < profile_.LeafLabels().Size(); ++i)
      labels.push_back(profile_.LeafLabels()[i]);
    return labels;
  }

  // Stands before profile_, whose log writes into it, so that it is made first and destroyed last.
  std::vector<std::string> errors_;
  Profile profile_{[this](const std::string& error) { errors_.push_back(error); }};
};

TEST_F(ProfileTest, ReadsSampledTrees) {
  // The table has no entry for tip 3, which keeps its label. Quotes make '[3]' a name, while [&B r
  // 1] without them is a comment, even between a length and the next comma.
  ASSERT_TRUE(
      Read("#NEXUS\n[ID: 1]\n[Param: tree]\nbegin trees;\n translate\n  1 Homo_sapiens,\n  2 Pan;\n"
           " tree gen.0[&B r] = [&R] [&clockrate=0.1] ((1:5.0e-01[&B r 1],2:1):1,3:2)[&N p 2];\n"
           " tree gen.100 = [&U] (2:1,1:2,'[3]':1);\nend;\n"));
  EXPECT_THAT(Trees(), ElementsAre("gen.0 rooted ((Homo_sapiens:0.5,Pan:1):1,'3':2):0;",
                                   "gen.100 (Pan:1,Homo_sapiens:2,'[3]':1):0;"));
  EXPECT_THAT(LeafLabels(), ElementsAre("Homo sapiens", "Pan", "3", "[3]"));
}

TEST_F(ProfileTest, ReadsAConsensusTree) {
  // The tree meets A first, yet the leaf list keeps the order C, B, A of the taxa block. Comments
  // stand both before and behind the lengths here, and B has an empty one.
  ASSERT_TRUE(
      Read("#NEXUS\nbegin taxa;\n dimensions ntax=3;\n taxlabels C B A;\nend;\n"
           "begin trees;\n translate 1 C, 2 B, 3 A;\n"
           " tree con = [&U] (3[&prob=1,prob(percent)=\"100\"]:1[&length_95%HPD={1,2}],(2[],1)"
           "[&prob=0.9]:0.1[&length_mean=1]);\nend;\n"));
  EXPECT_THAT(Trees(), ElementsAre("con (A:1,(B:0,C:0):0.1):0;"));
  EXPECT_THAT(LeafLabels(), ElementsAre("C", "B", "A"));
}

TEST_F(ProfileTest, ReadsNamesWithPunctuation) {
  // The first = ends the name run-1/a, but inside a description it belongs to a name, as in a*b=c.
  // In *b* the first star marks the default tree and the second is part of the name. The
  // apostrophe in [it's] opens no quotation, and the comma in {1,2} separates no tips. Lengths
  // such as -1 and .5 stay free of quotes.
  ASSERT_TRUE(Read(
      "#NEXUS\nBEGIN TAXA;\n DIMENSIONS NTAX=5;\n TAXLABELS\n  A/Cal/07/2009\n  gi|12\n  HIV-1\n"
      "  Darwin's_finch\n  'x; y'\n ;\nEND;\n"
      "BEGIN TREES;\n TRANSLATE 1 A/Cal/07/2009, 2 gi|12, 3 HIV-1, 4 Darwin's_finch, 5 'x; y';\n"
      " TREE * run-1/a=[&R] ((1:1e-05,2:-1):1e+01,3:.5,(4:1,5:2)=@#+*[it's]:2);\n"
      " TREE *b*=(HIV-1,a*b=c,_d}[&x={1,2}]);\nEND;\n"));
  EXPECT_THAT(Trees(),
              ElementsAre("run-1/a rooted (('A/Cal/07/2009':1e-05,'gi|12':-1):10,'HIV-1':0.5,"
                          "('Darwin''s finch':1,'x; y':2)'=@#+*':2):0;",
                          "b* ('HIV-1','a*b=c',' d}');"));
  EXPECT_THAT(LeafLabels(), ElementsAre("A/Cal/07/2009", "gi|12", "HIV-1", "Darwin's finch", "x; y",
                                        "a*b=c", " d}"));
}

TEST_F(ProfileTest, SkipsTheDataBesideTheTrees) {
  // If the apostrophe in the matrix began a quotation, it would swallow the text up to the next
  // apostrophe, the start of the trees block included.
  ASSERT_TRUE(
      Read("#NEXUS\nbegin data;\n dimensions ntax=2 nchar=3;\n"
           " format datatype=mixed(dna:1-2,standard:3) gap=-;\n matrix\n  Darwin's_finch AC0\n"
           "  b AC1\n ;\nend;\nbegin trees; tree t = (Darwin's_finch,b); end;\n"));
  EXPECT_THAT(Trees(), ElementsAre("t ('Darwin''s finch',b);"));
}

TEST_F(ProfileTest, AddsTheTreesOfFurtherFiles) {
  // The second file adds to the first: A keeps its index, and D goes to the end of the leaf list.
  // The Newick trees count as rooted, while the NEXUS tree without [&R] doesn't.
  ASSERT_TRUE(Read("(Homo sapiens:1,B:2)0.9:1;\n((A,B),C);"));
  ASSERT_TRUE(Read("#nexus\nbegin trees; tree t = (A,D); end;"));
  EXPECT_THAT(Trees(), ElementsAre(" rooted (Homo_sapiens:1,B:2)'0.9':1;", " rooted ((A,B),C);",
                                   "t (A,D);"));
  EXPECT_THAT(LeafLabels(), ElementsAre("Homo sapiens", "B", "A", "C", "D"));
  EXPECT_TRUE(profile_.IthTreeHasEdgeLengths(0));
  EXPECT_TRUE(profile_.IthTreeHasInternalLabels(0));
  EXPECT_FALSE(profile_.IthTreeHasEdgeLengths(1));
  EXPECT_FALSE(profile_.IthTreeHasInternalLabels(1));
}

TEST_F(ProfileTest, WritesWhatItReads) {
  ASSERT_TRUE(Read("((A:1,'it''s [b]':2)95:0.5,C:1e-07)'Homo+Pan':.25;"));
  // Read as Newick, these bytes don't pass through NexusBuffer. They do when the written NEXUS
  // file is read below, and must come back unchanged.
  ASSERT_TRUE(Read("(\xff,D\xff)'.5';"));  // letters of ISO 8859-1
  ASSERT_TRUE(Read("#NEXUS\nbegin trees; tree 'my tree/1' = [&U] (A,B,(C,D)); end;"));
  std::ostringstream file;
  ASSERT_TRUE(profile_.WriteTrees(file, 0, "\n"));
  EXPECT_THAT(
      file.str(),
      MatchesRegex(
          "#nexus\n\nbegin trees; \\[Treefile written ... ... .. ..:..:.. ....\\]\n"
          "\ttree tree_1 = \\[&R\\] .*;\n\ttree tree_2 = .*;\n\ttree 'my tree/1' = \\[&U\\] .*;\nend;\n"));

  // The first two trees have no names, so they are written as tree_1 and tree_2, whose underscore
  // reads as a blank. The expected strings get these names before the comparison.
  std::vector<std::string> trees = Trees();
  trees[0] = "tree 1" + trees[0];
  trees[1] = "tree 2" + trees[1];
  // An empty profile makes sure that the trees compared come from the written file.
  profile_ = Profile();
  ASSERT_TRUE(Read(file.str()));
  EXPECT_EQ(Trees(), trees);
}

struct DamageCase {
  std::string name, text;
  // Empty where Read returns false without a word in the log, as for a file that has no trees.
  std::vector<std::string> errors;
  int treeCount;
};
class DamagedTreesTest : public ProfileTest, public testing::WithParamInterface<DamageCase> {};

TEST_P(DamagedTreesTest, AreReported) {
  EXPECT_FALSE(Read(GetParam().text));
  EXPECT_EQ(errors_, GetParam().errors);
  EXPECT_EQ(profile_.GetNumTrees(), GetParam().treeCount);
}
// The counts show when trees are added. A NEXUS block is read whole first, so its damage leaves 0
// trees. Descriptions are parsed one by one after that, so an error in the third leaves 2. Newick
// trees are added as they are read, so the first stays when the second fails.
INSTANTIATE_TEST_SUITE_P(
    Files, DamagedTreesTest,
    testing::Values(
        DamageCase{"Empty", "", {}, 0}, DamageCase{"OtherText", "ACGT\n", {}, 0},
        DamageCase{"NoTrees", "#NEXUS\nbegin notes; text x; end;\n", {}, 0},
        DamageCase{
            "OtherFirstWord",
            "#NEXT\nbegin trees; tree t = (a,b); end;",
            {"Expecting #NEXUS to be the first token in the file, but found #NEXT instead at "
             "line 2, column 1"},
            0},
        DamageCase{"Block",
                   "#NEXUS\nbegin trees;\ntree t = (a,b);\ntree u = [&X] (a,b); end;",
                   {"[&X] is not a valid command comment in a TREE command at line 4, column 14"},
                   0},
        DamageCase{"ThirdDescription",
                   "#NEXUS\nbegin trees; tree t = (a,b); tree u = (a,b); tree v = (a b); end;",
                   {"Error in description of tree 3: Syntax error"},
                   2},
        DamageCase{"SecondNewick",
                   "(a,b);\n(a,b));",
                   {"Tree description unbalanced, this \")\" has no matching \"(\" at line 2, "
                    "column 7"},
                   1}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace ormolu
