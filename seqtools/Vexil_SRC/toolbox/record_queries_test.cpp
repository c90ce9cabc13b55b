/*
 * Checks the readers of conditions and field lists, the option table and the record sort. Messages
 * on standard error are part of the results, so the tests capture them and compare them whole.
 * GetCond and GetArgs run from lists of cases that pair an input with what it must give.
 */
#include "seqtools/Vexil_SRC/toolbox/record_queries.hpp"

#include <numeric>
#include <stdexcept>

#include <gtest/gtest.h>

#include "seqtools/Vexil_SRC/toolbox/option_table.hpp"
#include "seqtools/Vexil_SRC/toolbox/record_order.hpp"

namespace vexil {
namespace {

// An empty message marks a case that must succeed; the test derives the expected result, 1 or 0,
// from it.
struct ConditionCase {
  std::string name, text;
  std::optional<VexilCondition> condition;
  std::string message;
};
class GetCondTest : public testing::TestWithParam<ConditionCase> {};

TEST_P(GetCondTest, ReadsAConditionOrTellsWhatIsWrong) {
  std::optional<VexilCondition> condition;
  testing::internal::CaptureStderr();
  EXPECT_EQ(GetCond(GetParam().text, condition), GetParam().message.empty() ? 1 : 0);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), GetParam().message);
  EXPECT_EQ(condition, GetParam().condition);
}
// "Plain" shows that the run of signs ends at '-', so "-5" stays the value. "SingleEqualsSign" and
// "ReversedSigns" use valid signs that form no known comparison, and "OnlyAKey" leaves the
// comparison empty.
INSTANTIATE_TEST_SUITE_P(
    Texts, GetCondTest,
    testing::Values(
        ConditionCase{"Quoted", "name==\"a b\"", VexilCondition{"==", 2, "a b"}, ""},
        ConditionCase{"Plain", "offset>=-5", VexilCondition{">=", 14, "-5"}, ""},
        ConditionCase{"KeyWithUnderscore", "orig_strand!=1", VexilCondition{"!=", 20, "1"}, ""},
        ConditionCase{"None", "null", std::nullopt, ""},
        ConditionCase{"SingleEqualsSign", "name=a", std::nullopt, "Invalid condition.\n"},
        ConditionCase{"ReversedSigns", "offset=>1", std::nullopt, "Invalid condition.\n"},
        ConditionCase{"OnlyAKey", "name", std::nullopt, "Invalid condition.\n"},
        ConditionCase{"UnknownKey", "foo-bar==1", std::nullopt, "Field foo-bar not found.\n"}),
    [](const auto& test) { return test.param.name; });

TEST(GetFieldsTest, ReadsAList) {
  std::vector<int> numbers;
  EXPECT_EQ(GetFields("name,sequence", numbers), 2);
  EXPECT_EQ(numbers, (std::vector{2, 4}));
  EXPECT_EQ(GetFields("all", numbers), 25);
  EXPECT_EQ(numbers, std::vector{-1});
  // One capture covers both calls, so the messages come joined. "name," fails on the empty element
  // after the comma, hence the two spaces in its message.
  testing::internal::CaptureStderr();
  EXPECT_EQ(GetFields("name,", numbers), 0);
  EXPECT_EQ(GetFields("walk,foo,name", numbers), 0);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "Field  not found.\nField foo not found.\n");
}

struct ArgumentsCase {
  std::string name;
  std::vector<const char*> arguments;
  int result;
  std::string value;  // of the option -f afterwards
  std::string message;
};
class GetArgsTest : public testing::TestWithParam<ArgumentsCase> {};

TEST_P(GetArgsTest, FillsTheTable) {
  std::vector<VexilOption> table = {{"input file", 'F', 'f', ""}, {"width", 'T', 'w', "60"}};
  std::vector<const char*> command = {"prog"};
  command.insert(command.end(), GetParam().arguments.begin(), GetParam().arguments.end());
  testing::internal::CaptureStderr();
  EXPECT_EQ(GetArgs(table, static_cast<int>(command.size()), command.data()), GetParam().result);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), GetParam().message);
  EXPECT_EQ(table[0].value, GetParam().value);
}
// "Value" passes -F for the row 'f', since letters match in either case. "RequiredValueMissing"
// passes the program's name alone, which makes GetArgs print the list; -f gets no default line
// there because its value is empty.
INSTANTIATE_TEST_SUITE_P(
    CommandLines, GetArgsTest,
    testing::Values(ArgumentsCase{"Value", {"-w5", "-Fname"}, 1, "name", ""},
                    ArgumentsCase{"QuotedValue", {"-f'a b'"}, 1, "a b", ""},
                    ArgumentsCase{"UnknownLetter", {"-x1"}, 0, "", "Invalid argument tag in -x1\n"},
                    ArgumentsCase{"NoMark", {"name"}, 0, "", "Arguments must start with -"},
                    ArgumentsCase{"RequiredValueMissing",
                                  {},
                                  0,
                                  "",
                                  "\nprog   arguments:\n\n  -f  input file \n"
                                  "  -w  width   [Optional]\n    default = 60\n\n"}),
    [](const auto& test) { return test.param.name; });

// The null argv is not read, as the table's size is checked first.
TEST(GetArgsTest, RefusesATableWithoutRows) {
  testing::internal::CaptureStderr();
  EXPECT_EQ(GetArgs({}, 0, nullptr), 0);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "GetArgs:  Invalid number of args.\n");
}

TEST(RecordOrderTest, SortsByBothKeys) {
  std::vector<VexilRecord> records(6);
  const std::vector<std::string> barcodes = {"P-123", "122", "124", "P-122", "P", "122"};
  for (std::size_t i = 0; i < records.size(); ++i) {
    records[i].barcode = barcodes[i];
    // Offsets run from 2,000,000,000 down to -2,000,000,000. The 3,200,000,000 between records 1
    // and 5 doesn't fit in 32 bits, so comparing by a 32-bit subtraction would fail here.
    records[i].offset = 2'000'000'000 - 800'000'000 * static_cast<std::int64_t>(i);
  }
  std::vector<int> indices(records.size());
  std::iota(indices.begin(), indices.end(), 0);
  hepsort(records, "barcode", "offset", indices);
  // Record 4 has an empty number and comes first; 5, 3 and 1 share 122 and follow by rising
  // offset; then come 123 and 124.
  EXPECT_EQ(indices, (std::vector{4, 5, 3, 1, 0, 2}));
}

TEST(RecordOrderTest, DatesGoOnAfterTheYear1999) {
  VexilRecord older;
  VexilRecord newer;
  // Years count from 1900, so these are the last day of 1999 and the first of 2000; the year must
  // outweigh month and day.
  older.autorad_date = {99, 12, 31, 0, 0, 0};
  newer.autorad_date = {100, 1, 1, 0, 0, 0};
  EXPECT_LT(CompKey(older, newer, "autorad-date", ""), 0);
  EXPECT_GT(CompKey(newer, older, "autorad_date", ""), 0);
  EXPECT_THROW(CompKey(older, newer, "colour", ""), std::runtime_error);
  // Both names are empty, and this tie is what brings the unknown secondary key into play.
  EXPECT_THROW(CompKey(older, newer, "name", "colour"), std::runtime_error);
}

}  // namespace
}  // namespace vexil
