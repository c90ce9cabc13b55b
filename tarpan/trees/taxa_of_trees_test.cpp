/*
 * Checks which names and counts come out of tree files, and which files end the run. Each test
 * writes its text to one file, which serves both as the bootstrap file and as the tree file.
 */
#include "tarpan/trees/taxa_of_trees.hpp"

#include <gmock/gmock.h>

#include "common/testing/folder_test.hpp"
#include "tarpan/base/run_end.hpp"
#include "tarpan/records/run_files.hpp"

namespace tarpan {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class TaxaOfTreesTest : public common::FolderTest {
 protected:
  TaxaOfTreesTest() { runFiles.bootStrapFile = runFiles.tree_file = path_; }
  // runFiles is global, so it is cleared to keep the path from later tests.
  ~TaxaOfTreesTest() override { runFiles = {}; }

  std::string path_ = Path("trees");
  OneThread threads_;
  treeInstance tr_{threads_};
};

TEST_F(TaxaOfTreesTest, FindsTheNamesThatTheReaderFinds) {
  // A comment may hold a semicolon, and so may a quoted name, without ending the tree. Brackets
  // within a label belong to it, as in D[x], and the 0.9 behind a closing bracket is no taxon.
  Write("trees", "[a;b] ((A:1,'b;(c' ),\n D[x],E)0.9:1;\n(E,(D,A),'b;(c');");
  testing::internal::CaptureStdout();
  extractTaxaFromTopology(tr_);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("Found a total of 4 taxa in first"));
  EXPECT_THAT(tr_.taxonNames, ElementsAre("", "A", "b;(c", "D[x]", "E"));
}

TEST_F(TaxaOfTreesTest, CountsTreesAndTaxa) {
  // The [;] at the end is a comment and must not count as a third tree.
  Write("trees", "((A:1,'b;(c' ),\n D[x],E)0.9:1;\n(E,(D,A),'b;(c');[;]\n");
  testing::internal::CaptureStdout();
  const File file = getNumberOfTrees(tr_, path_, {});
  EXPECT_EQ(tr_.treeCount, 2);
  EXPECT_EQ(std::fgetc(file.get()), '(');
  EXPECT_EQ(countTaxaInTopology(), 8);
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              HasSubstr("\n\nFound 2 trees in File " + path_ + "\n\n"));
}

TEST_F(TaxaOfTreesTest, RefusesToCountTheTaxaOfNoTree) {
  Write("trees", "\n");
  testing::internal::CaptureStdout();
  EXPECT_THROW(countTaxaInTopology(), RunEnd);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("There is no tree in file"));
}

struct BadFileCase {
  std::string name, text, message;
};
class BadTreeFileTest : public TaxaOfTreesTest, public testing::WithParamInterface<BadFileCase> {};

TEST_P(BadTreeFileTest, EndsTheRun) {
  Write("trees", GetParam().text);
  testing::internal::CaptureStdout();
  EXPECT_THROW(
      {
        extractTaxaFromTopology(tr_);
        getNumberOfTrees(tr_, path_, {});
      },
      RunEnd);
  EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr(GetParam().message));
}
// LastTreeCutOff gets through the first call, since its first tree is whole and has four taxa; the
// count of all trees then ends the run. ZeroByte gives the length, 10, because the string would
// otherwise stop at the zero byte.
INSTANTIATE_TEST_SUITE_P(
    Files, BadTreeFileTest,
    testing::Values(
        BadFileCase{"Empty", "\n", "There is no tree"},
        BadFileCase{"TaxonTwice", "(A,B,C,B);", "A taxon labelled by B appears twice"},
        BadFileCase{"TooFew", "(A,B,C);", "TOO FEW SPECIES, tree contains only 3 species\n"},
        BadFileCase{"LastTreeCutOff", "(A,B,(C,D));\n(A,B,(C,D))", "doesn't end with ';'"},
        BadFileCase{"ZeroByte", std::string("(A,B\0,C,D)", 10), "doesn't end with ';'"}),
    [](const auto& test) { return test.param.name; });

}  // namespace
}  // namespace tarpan
