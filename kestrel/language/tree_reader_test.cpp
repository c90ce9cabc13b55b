/*
 * Feeds whole texts to TreeReader::Read for four taxa and looks at the tree that comes out or at
 * what is printed. Two tables hold the plain cases, one of trees that are read and one of texts
 * that are refused; single tests follow for values at nodes and for the translation table. The
 * fixture's Read captures the output, so printed_ has the messages of the last call only.
 */
#include "kestrel/language/tree_reader.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "kestrel/records/taxa.hpp"
#include "kestrel/trees/polytomous_tree.hpp"
#include "kestrel/trees/testing/poly_tree_text.hpp"

namespace kestrel {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Four taxa; "2" is the name of the fourth.
class TreeReaderTest : public testing::Test {
 protected:
  // The names stand in the global taxa, so they have to be there before Read, and the destructor
  // clears them for the tests that follow.
  TreeReaderTest() {
    taxa.numTaxa = 4;
    taxa.taxaNames = {"ape", "bat", "cat", "2"};
  }
  ~TreeReaderTest() override { taxa = {}; }

  Status Read(const std::string& text, const TranslateTable& table = {}) {
    testing::internal::CaptureStdout();
    const Status status = TreeReader(table).Read(text, *tree_);
    printed_ = testing::internal::GetCapturedStdout();
    return status;
  }
  // Nodes by their place among the opening brackets and commas, the root first.
  const PolyNode& Node(int place) const { return tree_->nodes[place]; }

  PolyTreePtr tree_ = AllocatePolyTree(4);
  std::string printed_;
};

struct TreeCase {
  std::string name, text, topology;
  bool isRooted, isClock;
};
class SoundTreeTest : public TreeReaderTest, public testing::WithParamInterface<TreeCase> {};

TEST_P(SoundTreeTest, IsRead) {
  ASSERT_EQ(Read(GetParam().text), NO_ERROR) << printed_;
  EXPECT_EQ(tree_->name, "t");
  EXPECT_EQ(TextOf(*tree_, tree_->hasBrlens ? Lengths::kShown : Lengths::kHidden),
            GetParam().topology);
  EXPECT_EQ(tree_->isRooted, GetParam().isRooted);
  EXPECT_EQ(tree_->isClock, GetParam().isClock);
}
// The unrooted case also has a name in other letter case and no ';' at the end. In (1,(2,3)) no
// taxon is called 1 or 3, so these count as places, ape and cat, while 2 is the fourth taxon by
// its name. The last case puts comments in front of '=', behind it, at nodes and behind the tree,
// one of them nested.
INSTANTIATE_TEST_SUITE_P(
    Trees, SoundTreeTest,
    testing::Values(
        TreeCase{"Unrooted", "t = ((APE,bat),cat,2)", "((ape,bat),cat,2)", NO, NO},
        TreeCase{"RootedByShape", "t=[&U]((ape,bat),(cat,2));", "((ape,bat),(cat,2))", YES, NO},
        TreeCase{"DeclaredRooted", "t = [&R] ((ape,bat),(cat,2));", "((ape,bat),(cat,2))", YES,
                 YES},
        // A number is a taxon's name before it is a taxon's number.
        TreeCase{"Numbers", "t = (1,(2,3));", "(ape,(2,cat))", YES, NO},
        TreeCase{"Lengths", "t = (ape:1e-1,(bat:2,cat:.5):0.25);", "(ape:0.1,(bat:2,cat:0.5):0.25)",
                 YES, NO},
        TreeCase{"ForeignComments",
                 "t [&lnP=-1.5] = [&x [y]] (ape:[&z]1[&a],([&b]bat:2,3[&c]:3):4) [end] ;",
                 "(ape:1,(bat:2,cat:3):4)", YES, NO}),
    [](const auto& test) { return test.param.name; });

struct RefusedCase {
  std::string name, text, message;
};
class RefusedTreeTest : public TreeReaderTest, public testing::WithParamInterface<RefusedCase> {};

TEST_P(RefusedTreeTest, HasItsMessage) {
  EXPECT_EQ(Read(GetParam().text), ERROR);
  // The message has to be printed with its indent of three blanks and to end its line. Of a
  // message in two lines, one is enough.
  EXPECT_THAT(printed_, HasSubstr("   " + GetParam().message + "\n"));
}
// The two repeated numbers go different ways: no taxon is called 1, so it is reported as a number,
// but 2 is the name of the fourth taxon, reported as 4. The count of events is too large for a
// 32-bit int. Where the root lacks its population size, the ';' is what is refused, as only a
// comment may follow.
INSTANTIATE_TEST_SUITE_P(
    Trees, RefusedTreeTest,
    testing::Values(
        RefusedCase{"SingleChild", "t = ((ape),bat,cat);",
                    "taxon is surrounded with brackets or there is a clade surrounded by double "
                    "brackets."},
        RefusedCase{"RepeatedName", "t = ((ape,bat),Ape);",
                    "Taxon name 'Ape' already used in tree"},
        RefusedCase{"RepeatedNumber", "t = ((1,bat),1);",
                    "Taxon name 1 has already been used in tree 't'"},
        RefusedCase{"RepeatedNumberName", "t = ((2,bat),2);",
                    "Taxon 4 has already been used in tree 't'"},
        RefusedCase{"UnknownName", "t = (ape,dog);", "Could not find taxon 'dog' in list of taxa"},
        RefusedCase{"UnknownNumber", "t = (ape,5);", "Taxon number 5 is out of range"},
        RefusedCase{
            "Support", "t = ((ape,bat)98:1,2,cat);",
            "Tree 't' has the label '98' on an inner node. Remove such labels, which may be"},
        RefusedCase{"TooManyNodes", "t = ((((((((ape", "Too many nodes on tree 't'"},
        RefusedCase{"UnrootedShape", "t = [&R] ((1,2),3,bat);",
                    "the given tree has unrooted structure."},
        RefusedCase{"UnrootedClock", "t = [&clockrate=1] ((1,2),3,bat);",
                    "Tree has clock rate but is not rooted"},
        RefusedCase{"RelaxedWithoutClock", "t [&B r] = ((1,2),3);",
                    "Tree has relaxed clock rates but is not a clock tree"},
        RefusedCase{"TwoPopSizeSets", "t [&N a] [&N b] = (1,2);",
                    "Cannot hold more than one population size set"},
        RefusedCase{"UnknownRates", "t = [&R] (1:1[&B r 1],2:1);",
                    "Could not find effective branch length set 'r'"},
        RefusedCase{"UnknownEvents", "t = [&R] (1:1[&E e 0],2:1);", "Could not find event set 'e'"},
        RefusedCase{"TooManyEvents", "t [&E e] = [&R] (1:1[&E e 99999999999],2:1);",
                    "Wrong number of events (99999999999) for event set 'e'"},
        RefusedCase{"OpenBracket", "t = ((1,2),3;", "Instead found ';' in tree 't'"},
        RefusedCase{"RootWithoutPopSize", "t [&N p] = [&R] (1:1[&N p 1],2:1[&N p 1]);",
                    "Instead found ';' in tree 't'"},
        RefusedCase{"TextBehind", "t = (1,2) 3;", "Instead found '3' in tree 't'"}),
    [](const auto& test) { return test.param.name; });

TEST_F(TreeReaderTest, ReadsRelaxedClockValuesOfSamples) {
  ASSERT_EQ(Read("gen.500[&E e{1,2}][&B e{1,2}] = [&R] [&clockrate=1.5e-02] "
                 "((1:1[&E e{1,2} 2][&B e{1,2} 0.5],2:1[&E e{1,2} 0][&B e{1,2} 0.25]):1"
                 "[&E e{1,2} 1: (0.5 2)][&B e{1,2} 3],3:2[&E e{1,2} 0][&B e{1,2} 4]);"),
            NO_ERROR)
      << printed_;
  EXPECT_TRUE(tree_->isRelaxed && tree_->clockRateGiven);
  EXPECT_DOUBLE_EQ(tree_->clockRate, 0.015);
  const int ape = 0;
  const int cat = 2;
  // Node 0 is the root, so node 1 is the clade that opens first inside it.
  const int clade = Node(1).index;
  const BranchLengthSet& rates = tree_->bSets.at(0);
  EXPECT_EQ(rates.name, "e{1,2}");
  EXPECT_EQ(rates.effectiveBrLen[ape], 0.5);
  EXPECT_EQ(rates.effectiveBrLen[cat], 4.0);
  EXPECT_EQ(rates.effectiveBrLen[clade], 3.0);
  const EventSet& events = tree_->eSets.at(0);
  EXPECT_EQ(events.events[ape].size(), 2);  // counted only
  ASSERT_EQ(events.events[clade].size(), 1);
  EXPECT_EQ(events.events[clade][0].position, 0.5);
  EXPECT_EQ(events.events[clade][0].rateMult, 2.0);
}

TEST_F(TreeReaderTest, ReadsPopulationSizesUpToTheRoot) {
  ASSERT_EQ(Read("t [&N p{all}] = [&R] ((1:1[&N p{all} 1],2:1[&N p{all} 2]):1[&N p{all} 3],3:2"
                 "[&N p{all} 4])[&N p{all} 5];"),
            NO_ERROR)
      << printed_;
  std::vector<KesFlt> sizes;
  // The pass has children before their ancestor, so the sizes come in the order in which they are
  // written, the root's last.
  for (const PolyNode* node : tree_->allDownPass) sizes.push_back(tree_->popSize[node->index]);
  EXPECT_THAT(sizes, ElementsAre(1, 2, 3, 4, 5));
}

TEST_F(TreeReaderTest, CallsTipsByTheTable) {
  TranslateTable table;
  table.isTranslateDef = YES;
  table.transTo = {"1", "2", "x", "4"};
  table.transFrom = {"2", "CAT", "bat", "ape"};
  CompareWithTaxa(table);
  // The token 1 stands for the taxon "2", 2 for cat, X for bat in spite of its case, and 4 for
  // ape.
  ASSERT_EQ(Read("t = ((1,2),X,4);", table), NO_ERROR) << printed_;
  EXPECT_EQ(TextOf(*tree_), "((2,cat),bat,ape)");
  // Although first in the table, this tip has the index that its taxon has among the taxa.
  EXPECT_EQ(tree_->root->left->left->index, 3);
  EXPECT_EQ(Read("t = ((1,2),bat,4);", table), ERROR);
  EXPECT_EQ(printed_, "   Could not find token 'bat' in taxon translation table\n");

  // Species or some of the taxa: the places in the table count.
  table.transTo = {"1", "2", "3"};
  table.transFrom = {"cat", "yak", "ape"};
  CompareWithTaxa(table);
  ASSERT_EQ(Read("t = ((1,2),3);", table), NO_ERROR) << printed_;
  EXPECT_EQ(TextOf(*tree_), "((cat,yak),ape)");
  // No taxon is called yak, so ape has 2, its place in the table, and not the 0 it has among the
  // taxa. The root follows the three entries with 3.
  EXPECT_EQ(tree_->root->left->sib->index, 2);
  EXPECT_EQ(tree_->root->index, 3);
}

}  // namespace
}  // namespace kestrel
