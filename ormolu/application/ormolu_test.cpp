/*
 * Tests the built program from outside, on an X server of its own. Each test writes a tree file,
 * starts the program on it, presses keys in windows found by their titles, and checks saved files,
 * pixels or the printed page. The program runs in another thread at its own pace, so a step must
 * wait for its window or file before the next one. Keys follow the order and the underlined
 * letters of the menus, so changes there can break tests.
 */
#include <algorithm>
#include <chrono>
#include <future>
#include <regex>

#include <gmock/gmock.h>
#include <wx/mstream.h>
#include <wx/sstream.h>
#include <wx/zstream.h>

#include "common/testing/program_test.hpp"
#include "common/testing/wait_until.hpp"
#include "common/testing/window_manager.hpp"
#include "common/testing/x_server.hpp"

namespace ormolu {
namespace {

using common::WaitUntil;
using testing::AllOf;
using testing::Contains;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

constexpr unsigned long kBlack = 0, kWhite = 0xffffff;

// All numbers behind each place where the pattern matches.
std::vector<std::vector<double>> Numbers(const std::string& text, const std::string& pattern) {
  std::vector<std::vector<double>> found;
  const std::regex expression(pattern);
  for (std::sregex_iterator match(text.begin(), text.end(), expression), end; match != end;
       ++match) {
    std::vector<double>& numbers = found.emplace_back();
    // Group 0 is the whole match, so the numbers begin at 1. Each group must hold a number, as
    // std::stod throws otherwise.
    for (std::size_t i = 1; i < match->size(); ++i) numbers.push_back(std::stod((*match)[i]));
  }
  return found;
}

// The program as built, with someone at the keys.
class OrmoluTest : public common::ProgramTest {
 protected:
  // Returns at once. The outcome stays in run_ until Quit fetches it.
  void Start(const std::string& file) {
    run_ = std::async(std::launch::async, [this, file] {
      // The settings stay in memory and HOME is the test's own folder, so the user's desktop
      // settings don't matter.
      return Run({"Ormolu", file}, "",
                 {"DISPLAY=" + server_.Name(), "HOME=" + Path(""), "GSETTINGS_BACKEND=memory",
                  "NO_AT_BRIDGE=1", "LC_ALL=C"});
    });
  }
  void Quit() {
    Press("Toolbar", {"Control_L+x"});
    ASSERT_EQ(run_.wait_for(std::chrono::seconds(60)), std::future_status::ready);
    // Leaves run_ empty, so that a test can call Start again.
    const common::Outcome outcome = run_.get();
    EXPECT_EQ(outcome.status, 0) << outcome.errors;
  }
  // A failed ASSERT leaves this function but not the test, which goes on with its next step.
  void Press(const std::string& window, const std::vector<std::string>& keys) {
    ASSERT_TRUE(user_.FindWindow(window)) << window;
    for (const std::string& key : keys) user_.PressKeys(key);
  }
  // Waits until the dialog is gone, or the next keys could still land in it.
  void Answer(const std::string& dialog, const std::vector<std::string>& keys = {"Return"}) {
    Press(dialog, keys);
    ASSERT_TRUE(WaitUntil([&] { return !user_.IsShown(dialog); })) << dialog;
  }
  void AnswerWithPath(const std::string& dialog, const std::string& path) {
    // Selects the proposed name, so that typing replaces it.
    Press(dialog, {"Control_L+a"});
    user_.Type(path);
    Answer(dialog);
  }
  // What the program writes into a file that it is about to make.
  std::string WaitForFile(const std::string& name) const {
    // ASSERT can't be used in a function that returns a value.
    EXPECT_TRUE(WaitUntil([&] { return Exists(name); })) << name;
    return Read(name);
  }
  // The trees of a saved file: all but the lines with the time.
  std::string SaveAs(const std::string& window, const std::string& name) {
    Press(window, {"Control_L+Shift_L+s"});
    AnswerWithPath("Save As", Path(name));
    EXPECT_TRUE(user_.FindWindow(name)) << "the window has the file's name";
    const std::string text = WaitForFile(name);
    // Without a tree line find gives npos, for which substr would throw. The smaller number, the
    // size, gives an empty string.
    return text.substr(std::min(text.find("\ttree"), text.size()));
  }
  std::string SavePicture(const std::string& window, const std::string& name) {
    // Four steps up from the end of the File menu: Print Preview, Page Setup, Print, Save As
    // Picture. Separators don't count.
    Press(window, {"Alt_L+f", "Up", "Up", "Up", "Up", "Return"});
    AnswerWithPath("Save Picture as", Path(name));
    return WaitForFile(name);
  }

  // Its destructor waits for the program to end. Declared first, it is destroyed last, when the
  // server is gone; otherwise a failed test would hang here.
  std::future<common::Outcome> run_;
  common::XServer server_;  // goes first, and the program with it
  common::XUser user_{server_.Name()};
};

TEST_F(OrmoluTest, ReadsWhatItHasSaved) {
  // Saving turns the blank in 'Apis m.' into an underscore, quotes the label 95 and gives the root
  // the length 0. The second tree has no lengths and gets none. Reading that file and saving again
  // must change nothing.
  Write("bees.ph", "((Apis_cerana:1,'Apis m.':2)95:0.5,Bombus:3);\n(Apis_cerana,Bombus);\n");
  Start("bees.ph");
  const std::string trees = SaveAs("bees.ph", "bees.tre");
  EXPECT_EQ(trees,
            "\ttree tree_1 = [&R] ((Apis_cerana:1,Apis_m.:2)'95':0.5,Bombus:3):0;\n"
            "\ttree tree_2 = [&R] (Apis_cerana,Bombus);\nend;\n");
  Quit();
  Start("bees.tre");
  EXPECT_EQ(SaveAs("bees.tre", "again.tre"), trees);
  Quit();
}

TEST_F(OrmoluTest, ShowsTheFileInFrontOfTheMainWindow) {
  const common::WindowManager manager(server_.Name());
  Write("Käfer.tre", "((Ant,Bee),Cat);\n");
  Start("Käfer.tre");
  const std::vector<std::string> mainWindow = {"Toolbar"};
  std::vector<std::string> titles;
  ASSERT_TRUE(WaitUntil([&] { return !(titles = manager.Titles()).empty(); }));
  ASSERT_THAT(titles, Contains("Toolbar")) << "the last to come gets the keys";
  // They reach the file, which closes, and only then the main window.
  ASSERT_TRUE(WaitUntil([&] { return manager.Titles().size() == 2; }));
  // Pressed again on each try, as the file's window may not have the focus yet. Ctrl+W isn't a key
  // of the main window, so the file would stay open if that one had the focus.
  ASSERT_TRUE(WaitUntil([&] {
    user_.PressKeys("Control_L+w");
    return manager.Titles() == mainWindow;
  }));
  // Unlike Quit, this looks for no window: the main window must have got the focus by itself.
  ASSERT_TRUE(WaitUntil([&] {
    user_.PressKeys("Control_L+x");
    return run_.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
  }));
  EXPECT_EQ(run_.get().status, 0);
}

using Line = std::vector<double>;  // x and y of both ends

// Neither upright nor level: from (10, 20) to (30, 20) is level and doesn't count.
bool IsSlanted(const Line& line) { return line[0] != line[2] && line[1] != line[3]; }

class PictureTest : public OrmoluTest {
 protected:
  void Save(const std::string& name) {
    picture_ = SavePicture("bees.tre", name);
    lines_ = Numbers(picture_, "d=\"M(\\d+) (\\d+) L(\\d+) (\\d+)\"");
    // Guards the checks below, since all_of and a count of 0 would also hold for an empty list.
    ASSERT_GE(lines_.size(), 5U);
  }
  // Compares it with the window.
  void SaveAndLook(const std::string& name) {
    Save(name);
    EXPECT_TRUE(user_.FindWindow("bees.tre"));
    EXPECT_TRUE(WaitUntil([&] { return ShowsLines(); })) << name;
  }
  // The upright lines have whole pixels, below the menus and tools.
  bool ShowsLines() {
    const int top = user_.FindColor(2, 0, kWhite);
    return std::ranges::all_of(lines_, [&](const Line& line) {
      // Looks at the middle of each straight line: for (10, 20) to (10, 60) that is the pixel 10,
      // top + 40. Slanted lines are passed over, as their middle needn't be plain black.
      return IsSlanted(line) ||
             user_.ColorAt(static_cast<int>(line[0] + line[2]) / 2,
                           top + static_cast<int>(line[1] + line[3]) / 2) == kBlack;
    });
  }

  std::string picture_;
  std::vector<Line> lines_;
};

TEST_F(PictureTest, IsTheSameInTheWindowAndInAFile) {
  // The underscore and the control character must both come out as blanks, giving "Cat & co".
  Write("bees.tre", "((Ant:1,Bee:2)95:1,Cat_&\002co:5);\n");
  Start("bees.tre");
  SaveAndLook("slanted.svg");
  // One slanted line for each edge: Ant, Bee, their common branch and Cat.
  EXPECT_EQ(std::ranges::count_if(lines_, IsSlanted), 4);
  EXPECT_THAT(picture_, AllOf(HasSubstr(">Ant</text>"), HasSubstr(">Cat &amp; co</text>")));
  Press("bees.tre", {"Alt_L+t", "r"});
  SaveAndLook("rectangular.svg");
  EXPECT_EQ(std::ranges::count_if(lines_, IsSlanted), 0);
  EXPECT_THAT(picture_, Not(HasSubstr(">0.1</text>")));
  Press("bees.tre", {"Alt_L+t", "p"});
  SaveAndLook("phylogram.svg");
  EXPECT_THAT(picture_, HasSubstr(">0.1</text>")) << "the scale";
  Quit();
}

TEST_F(PictureTest, ShowsTheChosenTreeInTheChosenOrder) {
  Write("bees.tre", "(Ant,Bee);\n(Cat,(Bee,Ant));\n");
  Start("bees.tre");
  Press("bees.tre", {"Alt_L+t", "r", "Alt_L+t", "c"});
  Answer("Choose a tree", {"Down", "Return"});
  Press("bees.tre", {"Alt_L+t", "o"});
  // Down moves from Default to Alphabetical, which turns (Cat,(Bee,Ant)) into ((Ant,Bee),Cat).
  Answer("Tree Order", {"Down", "space", "Return"});
  Press("bees.tre", {"Control_L+bracketleft"});  // twice as high
  Save("picture.svg");
  const auto label = [&](const std::string& name) { return picture_.find(">" + name + "</text>"); };
  EXPECT_LT(label("Ant"), label("Bee"));
  EXPECT_LT(label("Bee"), label("Cat"));
  // A missing Cat would pass the two checks above, because npos is the largest value. A missing
  // Ant or Bee fails them.
  EXPECT_NE(label("Cat"), std::string::npos);
  // The window is created 300 pixels high, so a line that starts lower shows that the zoom worked.
  EXPECT_GT(std::ranges::max(lines_, {}, [](const Line& line) { return line[1]; })[1], 300);
  Quit();
}

// What the first stream of a PDF file draws.
std::string PageOf(const std::string& file) {
  // Skips the 7 characters of the keyword and its line end. The packed data marks its own end, so
  // the rest of the file does no harm.
  const std::size_t start = file.find("stream\n") + 7;
  wxMemoryInputStream packed(file.data() + start, file.size() - start);
  wxZlibInputStream page(packed);
  wxStringOutputStream text;
  page.Read(text);
  return text.GetString().utf8_string();
}

TEST_F(OrmoluTest, PrintsOnTheWholePage) {
  Write("bees.tre", "((Ant,Bee),Cat);\n");
  Start("bees.tre");
  Press("bees.tre", {"Control_L+p"});
  // As soon as the dialog lists its first printer, which is a file.
  ASSERT_TRUE(user_.FindWindow("Print"));
  ASSERT_TRUE(user_.WaitForColor(300, 86, kWhite));
  ASSERT_TRUE(WaitUntil([&] { return user_.ColorAt(48, 86) != kWhite; }));
  Answer("Print", {"Tab", "Down", "Return"});
  // The end mark is written last, so the file is complete once it is there.
  ASSERT_TRUE(WaitUntil([&] { return Read("output.pdf").ends_with("%%EOF\n"); }));
  // Tm places text in a PDF page, and the two numbers before it are the position. There is one for
  // each leaf.
  const auto labels = Numbers(PageOf(Read("output.pdf")), "([\\d.]+) ([\\d.]+) Tm");
  ASSERT_EQ(labels.size(), 3U);
  // An A4 page has 595 x 842 points, the picture a margin of 20.
  EXPECT_THAT(labels.front(), ElementsAre(DoubleNear(555, 10), DoubleNear(24, 5)));
  EXPECT_THAT(labels.back(), ElementsAre(DoubleNear(555, 10), DoubleNear(825, 5)));
  Quit();
}

TEST_F(OrmoluTest, ObeysItsKeysAfterAPreview) {
  Write("bees.tre", "((Ant,Bee),Cat);\n");
  Start("bees.tre");
  Press("bees.tre", {"Alt_L+f", "Up", "Return"});
  Answer("Print Preview", {"Escape"});
  // This is the real check: Ctrl+X works if the main window's content has the focus again after
  // the preview.
  Quit();
}

TEST_F(OrmoluTest, PastesWhatItHasCopied) {
  Write("bees.tre", "((Ant:1,Bee:2)95:1,Cat:5);\n");
  Start("bees.tre");
  // Copy and Copy As Text share the letter c, so the second c moves on to the latter and Return
  // picks it. The text then replaces the picture on the clipboard.
  Press("bees.tre", {"Control_L+c", "Alt_L+e", "c", "c", "Return", "Control_L+n"});
  ASSERT_TRUE(user_.FindWindow("unnamed1"));
  ASSERT_TRUE(WaitUntil([&] {  // as soon as the program knows that there is text
    user_.PressKeys("Control_L+v");
    // The star marks a modified document, so the paste has arrived.
    return user_.IsShown("unnamed1*");
  }));
  EXPECT_THAT(SaveAs("unnamed1*", "pasted.tre"), HasSubstr(" ((Ant:1,Bee:2)'95':1,Cat:5):0;\n"));
  Quit();
}

TEST_F(OrmoluTest, TellsWhatFails) {
  // One closing bracket is missing.
  Write("damaged.tre", "#NEXUS\nbegin trees;\n\ttree a = ((Ant,Bee);\nend;\n");
  Start("damaged.tre");
  Answer("Ormolu Error");
  Answer("ReadTrees");
  Quit();

  Write("bees.tre", "((Ant,Bee),Cat);\n");
  Start("bees.tre");
  Press("bees.tre", {"Control_L+Shift_L+s"});
  // No file can be made in /proc, not even by root, so saving fails for whoever runs the test.
  AnswerWithPath("Save As", "/proc/bees.tre");
  Answer("Ormolu");
  // The failed attempt must leave the trees in place, ready to be saved elsewhere.
  EXPECT_THAT(SaveAs("bees.tre", "elsewhere.tre"), HasSubstr("((Ant,Bee),Cat)"));
  Quit();
}

}  // namespace
}  // namespace ormolu
