/*
 * Writes small trace files, opens them through the library and compares the statuses from
 * validate_tags with the expected ones. Faults that WriteAbif can produce from a list of entries
 * are parameters of one test. Overlapping data needs bytes changed after writing, so it has its
 * own test.
 */
#include "marram/toolbox/abif_validation.hpp"

#include <gtest/gtest.h>

#include "common/testing/program_test.hpp"
#include "marram/testing/trace_file_writers.hpp"

namespace marram {
namespace {

class AbifValidationTest : public common::ProgramTest {
 protected:
  std::unique_ptr<AbifHandle> Open(const std::string& bytes) {
    Write("file", bytes);
    AbifOpenStatus status = kAbifOpened;
    return open_abi_file_detail(Folder() / "file", "r", status);
  }
};

struct CheckCase {
  std::string name;
  std::vector<AbifItem> items;
  std::vector<int> statuses;
};
class ValidateTagsTest : public AbifValidationTest,
                         public testing::WithParamInterface<CheckCase> {};

TEST_P(ValidateTagsTest, JudgesEachEntry) {
  const auto file = Open(WriteAbif(GetParam().items));
  const auto rows = validate_tags(*file);
  std::vector<int> statuses;
  for (const AbifTagCheck& row : rows) statuses.push_back(row.status);
  // A failure must stop the test here: the lines below reach two rows back from the end, and with
  // fewer rows the size minus 2 would wrap round.
  ASSERT_EQ(rows.size(), GetParam().items.size() + 2);
  EXPECT_EQ(AbifNameText(rows[rows.size() - 2].name), "hdr ");
  EXPECT_EQ(AbifNameText(rows.back().name), "tlst");
  statuses.resize(statuses.size() - 2);
  EXPECT_EQ(statuses, GetParam().statuses);
}

// The year takes two bytes, month and day one each: Date(2024, 2, 29) gives 07 E8 02 1D.
std::string Date(int year, char month, char day) {
  return BigEndian(static_cast<std::uint32_t>(year), 2) + month + day;
}

// 2024 has a 29th of February, 2023 has none. "\4text" announces the four characters that follow,
// "\5text" one more than there are. In Order, the second BAAA 1 counts as repeated although BAAA 0
// stands between the two.
INSTANTIATE_TEST_SUITE_P(
    Directories, ValidateTagsTest,
    testing::Values(
        CheckCase{"Sound",
                  {{"AAAA", 1, 4, 2, std::string(6, '\1')},
                   {"AAAA", 2, 18, 1, "\4text"},
                   {"AAAB", 1, 10, 4, Date(2024, 2, 29)},
                   {"AAAB", 2, 11, 4, std::string("\x17\x3b\x3b\0", 4)}},
                  {kTagSound, kTagSound, kTagSound, kTagSound}},
        CheckCase{"Values",
                  {{"AAAA", 1, 10, 4, Date(2023, 2, 29)},
                   {"AAAA", 2, 10, 4, Date(1969, 1, 1)},
                   {"AAAA", 3, 11, 4, std::string("\x18\0\0\0", 4)},
                   {"AAAA", 4, 18, 1, "\5text"}},
                  {kTagValue, kTagValue, kTagValue, kTagValue}},
        CheckCase{"Elements",
                  {{"AAAA", 1, 4, 3, "abc"}, {"AAAA", 2, 12, 1, "ab"}, {"AAAA", 3, 7, 2, "ab"}},
                  {kTagElementSize, kTagElementCount, kTagElementSize}},
        // The last character of a name counts most.
        CheckCase{"Order",
                  {{"AAAB", 1, 2, 1, "a"},
                   {"BAAA", 1, 2, 1, "a"},
                   {"BAAA", 0, 2, 1, "a"},
                   {"BAAA", 1, 2, 1, "a"}},
                  {kTagSound, kTagOrder, kTagNumberZero, kTagRepeated}}),
    [](const auto& test) { return test.param.name; });

TEST_F(AbifValidationTest, FindsEntriesThatShareTheirData) {
  std::string bytes = WriteAbif({{"AAAA", 1, 2, 1, "0123456789"},
                                 {"AAAA", 2, 2, 1, "0123456789"},
                                 {"AAAA", 3, 2, 1, "01234"}});
  // The last AAAA is the third entry's name, and an entry is 28 bytes long, so this is where the
  // second starts.
  const std::size_t second = bytes.rfind("AAAA") - 28;
  // An entry keeps its data offset in the four bytes from 20 on.
  bytes.replace(second + 20, 4, BigEndian(135, 4));  // the first one's data ends at 138
  const auto rows = validate_tags(*Open(bytes));
  EXPECT_EQ(rows[0].status, kTagSound);
  // The later entry of the pair takes the blame, and its index names the earlier one.
  EXPECT_EQ(rows[1].status, kTagOverlaps);
  EXPECT_EQ(rows[1].index, 0);
  EXPECT_EQ(rows[2].status, kTagSound);
}

}  // namespace
}  // namespace marram
