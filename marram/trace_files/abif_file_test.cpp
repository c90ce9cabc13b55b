/*
 * Checks the ABIF functions against files made by the WriteAbif helper and against files the
 * module writes itself. Most cases start from the same four items, write them to one file in the
 * test's folder and open that. The damaged files are copies of this sound one with a few bytes
 * replaced or the end cut off, so each case differs from it in one respect.
 */
#include "marram/trace_files/abif_file.hpp"

#include <gmock/gmock.h>

#include "common/testing/program_test.hpp"
#include "marram/testing/trace_file_writers.hpp"

namespace marram {
namespace {

using testing::ElementsAre;

class AbifFileTest : public common::ProgramTest {
 protected:
  std::string Path() const { return Folder() / "file"; }

  // Each call overwrites the same file. Handles opened before still work, as they hold their bytes
  // in memory.
  std::unique_ptr<AbifHandle> Open(const std::string& bytes) {
    Write("file", bytes);
    return open_abi_file_detail(Path(), "r", status_);
  }
  AbifOpenStatus status_ = kAbifOpened;
};

// Each item covers another path: 2-byte integers that get swapped, four bytes that just fit in the
// entry, a type that isn't swapped, and five bytes, one too many to fit in the entry.
const std::vector<AbifItem> kItems{
    {"DATA", 9, 4, 2, BigEndian(0x0102, 2) + BigEndian(0xfffe, 2) + BigEndian(3, 2)},
    {"FWO_", 1, 2, 1, "GATC"},
    {"LONG", 1, 5, 4, BigEndian(1, 4) + BigEndian(2, 4)},
    {"NAME", 3, 2, 1, "five5"}};

TEST_F(AbifFileTest, ReadsEntriesWithAndWithoutAPrefix) {
  // Offsets count from behind the prefix, so both rounds must give the same results.
  for (const std::string& prefix : {std::string(), MacBinaryHeader()}) {
    const auto file = Open(prefix + WriteAbif(kItems));
    ASSERT_TRUE(file);
    const auto data = get_abi_tag(*file, create_tag_name("DATA"), 9);
    ASSERT_TRUE(data);
    EXPECT_THAT(data->data, ElementsAre(2, 1, 0xfe, 0xff, 3, 0));  // host order
    EXPECT_EQ(data->count, 3U);
    EXPECT_EQ(get_abi_tag(*file, create_tag_name("FWO_"), 1)->Text(), "GATC");
    EXPECT_EQ(get_abi_tag(*file, create_tag_name("NAME"), 3)->Text(), "five5");
    // Type 5 isn't among the swapped types, so its numbers stay big-endian.
    EXPECT_THAT(get_abi_tag(*file, create_tag_name("LONG"), 1)->data,
                ElementsAre(0, 0, 0, 1, 0, 0, 0, 2));
    EXPECT_FALSE(get_abi_tag(*file, create_tag_name("NAME"), 1));
  }
}

TEST_F(AbifFileTest, ListsEntriesAndFindsThemByLeastNumber) {
  const auto file = Open(WriteAbif(kItems));
  std::vector<std::string> names;
  while (const auto tag = next_abi_tag(*file)) names.push_back(AbifNameText(tag->name));
  EXPECT_THAT(names, ElementsAre("DATA", "FWO_", "LONG", "NAME"));
  rewind_abi_file(*file);
  EXPECT_EQ(next_abi_tag(*file)->number, 9U);

  const AbifName name = create_tag_name("NAME");
  // 0 looks for 1 or more and -2 for 3 or more, which both find number 3; -3 needs at least 4, and
  // 1 must match exactly.
  EXPECT_EQ(get_abi_tag_info(*file, name, 0)->number, 3U);
  EXPECT_EQ(get_abi_tag_info(*file, name, -2)->number, 3U);
  EXPECT_FALSE(get_abi_tag_info(*file, name, -3));
  EXPECT_FALSE(get_abi_tag_info(*file, name, 1));
}

// A copy of a sound file with some bytes replaced, or cut.
struct OpenCase {
  std::string name;
  // Where the replacement bytes go, counted from the start of the file.
  std::size_t offset;
  std::string bytes;
  AbifOpenStatus status;
  // Entries expected in the handle, 0 if none is returned.
  std::size_t entries;
  // The cut comes after the replacement; the default keeps the whole file.
  std::size_t length = std::string::npos;
};
class OpenAbifTest : public AbifFileTest, public testing::WithParamInterface<OpenCase> {};

TEST_P(OpenAbifTest, TellsWhatIsWrong) {
  const OpenCase& test = GetParam();
  std::string bytes = WriteAbif(kItems);
  bytes.replace(test.offset, test.bytes.size(), test.bytes);
  const auto file = Open(bytes.substr(0, std::min(test.length, bytes.size())));
  EXPECT_EQ(status_, test.status);
  EXPECT_EQ(file ? file->entries.size() : 0, test.entries);
}

// Must stand below kItems, because the globals of a file are initialized from top to bottom.
const std::size_t kAllBytes = WriteAbif(kItems).size();
// Bytes 4 and 5 hold the version, and the directory's count, size and offset start at 18, 22 and
// 26. A size of 60 has room for two entries of 28 bytes. An absurd count alone is limited by the
// sound size, so all four entries are still found.
INSTANTIATE_TEST_SUITE_P(
    Files, OpenAbifTest,
    testing::Values(OpenCase{"Sound", 0, "", kAbifOpened, 4},
                    OpenCase{"OtherVersion", 4, "\x01", kAbifOpened, 4},
                    OpenCase{"WrongVersion", 5, "f", kAbifWrongHeader, 0},
                    OpenCase{"WrongMagic", 0, "ABIG", kAbifWrongHeader, 0},
                    OpenCase{"Empty", 0, "", kAbifTooShort, 0, 0},
                    OpenCase{"CutHeader", 0, "", kAbifTooShort, 0, 127},
                    OpenCase{"CutDirectory", 0, "", kAbifShortDirectory, 3, kAllBytes - 1},
                    OpenCase{"NoDirectory", 0, "", kAbifTooShort, 0, kAllBytes - 4 * 28},
                    OpenCase{"SmallDirectory", 22, BigEndian(60, 4), kAbifSmallDirectory, 2},
                    OpenCase{"AbsurdCount", 18, BigEndian(0xffffffff, 4), kAbifSmallDirectory, 4},
                    OpenCase{"AbsurdSizes", 18, std::string(8, '\xff'), kAbifShortDirectory, 4},
                    OpenCase{"AbsurdOffset", 26, BigEndian(0xffffffff, 4), kAbifTooShort, 0}),
    [](const auto& test) { return test.param.name; });

TEST_F(AbifFileTest, GivesNoMoreThanTheFileHolds) {
  std::string bytes = WriteAbif(kItems);
  // The last "DATA" in the file is the name in the directory entry. The count stands 12 bytes
  // behind it, after name, number, type and element size.
  const std::size_t entry = bytes.rfind("DATA");
  bytes.replace(entry + 12, 4, BigEndian(0xffffffff, 4));  // its element count
  // The data size still says 6 bytes, and at 2 bytes an element that makes 3.
  EXPECT_EQ(get_abi_tag(*Open(bytes), create_tag_name("DATA"), 9)->count, 3U);
  bytes.replace(entry + 16, 4, BigEndian(0xffffffff, 4));  // its data size
  const auto file = Open(bytes);
  EXPECT_FALSE(get_abi_tag(*file, create_tag_name("DATA"), 9));
  // The entry for DATA comes first but has lost its data, so listing goes on to the next.
  EXPECT_EQ(AbifNameText(next_abi_tag(*file)->name), "FWO_");
}

TEST_F(AbifFileTest, WritesWhatItReads) {
  const AbifName name = create_tag_name("TEST");
  auto file = open_abi_file(Path(), "w+");
  ASSERT_TRUE(file);
  // Number 2 is put before number 1 to show that closing sorts the directory. The bytes are given
  // in the order of a little-endian host.
  EXPECT_EQ(put_abi_tag(*file, {name, 2, 4, 2, 3}, {1, 0, 2, 0, 3, 0}), 0);
  EXPECT_EQ(put_abi_tag(*file, {name, 1, 2, 1, 2}, {'a', 'b'}), 0);
  EXPECT_EQ(put_abi_tag(*file, {name, 1, 2, 1, 2}, {'c', 'd'}), -1) << "stored already";
  EXPECT_EQ(put_abi_tag(*file, {name, 3, 2, 1, 9}, {'c', 'd'}), -1) << "wrong size";
  EXPECT_THAT(get_abi_tag(*file, name, 2)->data, ElementsAre(1, 0, 2, 0, 3, 0));
  EXPECT_EQ(close_abi_file(file), 0);
  // The first close has set the pointer to null.
  EXPECT_EQ(close_abi_file(file), -1);

  // The length is given because the text contains zero bytes.
  const std::string expected =
      WriteAbif({{"TEST", 1, 2, 1, "ab"}, {"TEST", 2, 4, 2, std::string("\0\1\0\2\0\3", 6)}});
  EXPECT_EQ(Read("file"), expected);
  file = open_abi_file(Path(), "r");
  // No data and a count of 0 agree in size, so only the mode can be the reason for the refusal.
  EXPECT_EQ(put_abi_tag(*file, {name, 3, 2, 1, 0}, {}), -1) << "only reads";
  file = open_abi_file(Path(), "w");
  EXPECT_EQ(put_abi_tag(*file, {name, 1, 2, 1, 2}, {'a', 'b'}), 0);
  EXPECT_FALSE(get_abi_tag(*file, name, 1)) << "only writes";
}

TEST_F(AbifFileTest, ReportsFilesAndModesThatDoNotExist) {
  EXPECT_FALSE(open_abi_file_detail(Folder() / "missing", "r", status_));
  EXPECT_EQ(status_, kAbifNoFile);
  // The folder doesn't exist, and the header saved on opening makes that show at once.
  EXPECT_FALSE(open_abi_file_detail(Folder() / "missing" / "file", "w", status_));
  EXPECT_EQ(status_, kAbifNoFile);
  EXPECT_FALSE(open_abi_file_detail(Path(), "a", status_));
  EXPECT_EQ(status_, kAbifBadMode);
}

}  // namespace
}  // namespace marram
