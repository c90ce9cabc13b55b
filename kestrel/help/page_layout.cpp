/*
 * Lays out help texts in lines with a margin of three blanks on both sides. PageText reads a text
 * line by line, gathers words in words_ and, when a paragraph ends, has Filled or Option break
 * them and appends the padded lines to page_. PrintPageText prints the finished page in one call,
 * while the other functions print single lines.
 */
#include "kestrel/help/page_layout.hpp"

#include <algorithm>

#include "common/format.hpp"
#include "kestrel/base/printing.hpp"

namespace kestrel {
namespace {

constexpr std::size_t kColumns = 75;
constexpr std::size_t kOptionColumn = 18;  // where descriptions start

// Words in lines of at most kColumns, the first behind `start`, the others behind `indent`.
std::string Filled(std::string start, const std::string& indent, std::string_view words) {
  std::string lines;
  std::string line = std::move(start);
  bool isEmpty = true;
  while (!words.empty()) {
    const std::size_t end = std::min(words.find(' '), words.size());
    const std::string_view word = words.substr(0, end);
    words.remove_prefix(std::min(end + 1, words.size()));
    // The 1 is the blank before the word. A word too long for any line is not split but stands
    // alone and runs over.
    if (!isEmpty && line.size() + 1 + word.size() > kColumns) {
      lines += line + '\n';
      line = indent;
      isEmpty = true;
    }
    if (!isEmpty) line += ' ';
    line += word;
    isEmpty = false;
  }
  return lines + line;
}

std::string Option(std::string_view words) {
  const std::size_t colon = words.find(": ");
  std::string name(words.substr(0, colon));
  // "Name" is padded to 15 characters, and "-- " brings the description to column 18. A longer
  // name keeps one blank and moves the column, also for its further lines. The words must contain
  // ": ".
  name.resize(std::max(name.size() + 1, kOptionColumn - 3), ' ');
  name += "-- ";
  return Filled(name, std::string(name.size(), ' '), words.substr(colon + 2));
}

std::string TextLine(std::string_view line) {
  return common::Format("   %-*s   \n", static_cast<int>(kColumns), std::string(line).c_str());
}

// Paragraphs end at a blank line, and before each line with a mark of its own.
class PageText {
 public:
  std::string Lay(std::string_view text) {
    while (!text.empty()) {
      const std::size_t end = std::min(text.find('\n'), text.size());
      Take(text.substr(0, end));
      text.remove_prefix(std::min(end + 1, text.size()));
    }
    End();
    return std::move(page_);
  }

 private:
  void Take(std::string_view line) {
    if (line.starts_with("> ")) {
      End();
      // Skipping Filled keeps the spacing as typed, but also means that nothing limits the length.
      page_ += TextLine("   " + std::string(line.substr(2)));
    } else if (line.empty()) {
      End();
      page_ += TextLine("");
    } else {
      if (line.starts_with("= ") || line.starts_with("# ")) End();
      if (!words_.empty()) words_ += ' ';
      words_ += line;
    }
  }

  void End() {
    if (words_.empty()) return;
    // This is a view into words_, so words_ may be cleared only after filled is built.
    const std::string_view words = words_;
    const std::string filled = words.starts_with("= ")   ? Option(words.substr(2))
                               : words.starts_with("# ") ? Filled("   ", "      ", words.substr(2))
                                                         : Filled("", "", words);
    words_.clear();
    std::size_t start = 0;
    // With <= the last line, which has no break behind it, is handled too; start then passes the
    // size and ends the loop.
    while (start <= filled.size()) {
      const std::size_t end = std::min(filled.find('\n', start), filled.size());
      page_ += TextLine(filled.substr(start, end - start));
      start = end + 1;
    }
  }

  std::string page_;
  std::string words_;
};

}  // namespace

void PrintRule() { KestrelPrint("%s", TextLine(std::string(kColumns, '-')).c_str()); }
void PrintBlankLine() { KestrelPrint("%s", TextLine("").c_str()); }
void PrintTextLine(std::string_view line) { KestrelPrint("%s", TextLine(line).c_str()); }

void PrintCentredTitle(std::string_view title) {
  constexpr int kWidth = 70;
  const int length = static_cast<int>(title.size());
  // At least one blank stays on each side, even for titles wider than the field.
  const int left = std::max((kWidth - length) / 2, 1);
  const int right = std::max(kWidth - left - length, 1);
  KestrelPrint("      %*c%s%*c      \n", left, ' ', std::string(title).c_str(), right, ' ');
}

void PrintPageText(std::string_view text) { KestrelPrint("%s", PageText().Lay(text).c_str()); }

}  // namespace kestrel
