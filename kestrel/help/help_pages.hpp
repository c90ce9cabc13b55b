#pragma once

#include <span>
#include <string_view>

namespace kestrel {

// The text of a command's help page, in the form that PrintPageText takes.
struct HelpPage {
  std::string_view name;
  std::string_view text;
  std::string_view more = {};  // behind it: what several pages share
};

std::span<const HelpPage> DataPages();     // commands that describe data, sets and trees
std::span<const HelpPage> ModelPages();    // models, priors, start values, proposals
std::span<const HelpPage> RunPages();      // runs and their summaries
std::span<const HelpPage> GeneralPages();  // everything else

}  // namespace kestrel
