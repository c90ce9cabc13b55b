/*
 * Supplies the help for commands that concern the program as a whole: information about it,
 * running files, logging, general settings, listings of what is in memory, and leaving. A constant
 * table pairs each command name with its text, and the accessor below it exposes the table without
 * copying. The texts are plain literals with no link to the code that carries out the commands. A
 * changed range, option or default therefore has to be entered here by hand, for example the
 * limits 3 to 15 given for Precision.
 */
#include <array>

#include "kestrel/help/help_pages.hpp"

namespace kestrel {

namespace {

// One-line pages use ordinary literals with a written \n at both ends, which gives them the same
// shape as the raw literals, whose text starts and ends with a line break. A raw literal ends at
// the first closing parenthesis that is directly followed by a double quote, so samples in the
// texts are put in single quotes. Under Set, two options work together: with nowarnings=no the
// user is asked about an existing file; with nowarnings=yes, autoreplace=yes replaces it and
// autoreplace=no writes behind its end. Keep both descriptions in step.
constexpr auto kPages = std::to_array<HelpPage>({
    {"About", "\nThis command provides some general information about the program.\n"},
    {"Acknowledgments", "\nThis command shows the authors' acknowledgments.\n"},
    {"Citations", R"(
This command shows a thorough list of citations you may consider using
when publishing the results of a Kestrel analysis.
)"},
    {"Disclaimer", R"(
This command shows the disclaimer of the program. In short, it says that the program comes without
any warranty, and that its authors cannot be held responsible for any damage that the program, or
what you do with it, may cause to your computer, to your data or to the conclusions that you draw
from your results.
)"},
    {"Execute", R"(
This command executes a file: its data blocks are read, and the commands of its Kestrel blocks are
carried out. The format is

> execute <file name>

The name is relative to the working directory (see 'help set'). A name with blanks stands between
double quotes.
)"},
    {"Help", R"(
This command lists all commands, or describes one of them. The formats are

> help
> help <command>
)"},
    {"Log", R"(
This command writes everything that appears on the screen into a file as well. The format is

> log start/stop filename=<name> append/replace

= Start/Stop: Starts or stops logging.
= Append/Replace: What to do with an existing file of that name: write behind its end, or replace
it.
)"},
    {"Manual", R"(
This command writes the description of all commands, with their present settings, into a text
file. An existing file is never replaced. The format is

> manual filename=<name>
)"},
    {"Quit", R"(
This command ends the program. The format is

> quit
)"},
    {"Set", R"(
This command sets general conditions of the program. The format is

> set <parameter>=<value> ... <parameter>=<value>

= Seed: Seed of the random numbers. Runs with the same seeds and settings give the same samples.
= Swapseed: Seed of the random numbers that choose swaps between heated chains.
= Dir: Working directory, to which all file names are relative.
= Partition: The character partition to use. It is chosen by its name or its number.
= Speciespartition: The partition of tips into species to use.
= Autoclose: If set to 'yes', the program asks nothing at the end of a run and does not pause in
long listings.
= Nowarnings: If set to 'yes', the program does not ask before it replaces or extends files.
= Autoreplace: What happens to existing files when warnings are off: they are replaced, or, if set
to 'no', new results are written behind their end.
= Quitonerror: If set to 'yes', the program ends at the first error.
= Scientific: Whether numbers in output files are written with an exponent.
= Precision: Number of decimals in output files, 3 to 15.
= Usebeagle: Whether likelihoods are computed by the BEAGLE library.
= Beagledevice: The device that BEAGLE uses, CPU or GPU. 'showbeagle' lists those that are there.
= Beagleprecision: The precision of BEAGLE's calculations, single or double.
= Beaglescaling: Whether BEAGLE rescales likelihoods always, or only when they get too small
(dynamic).
= Beaglesse: Whether BEAGLE uses vector instructions.
= Beagleopenmp: Whether BEAGLE uses OpenMP threads.
)"},
    {"Showbeagle", "\nThis command shows available BEAGLE resources.\n"},
    {"Showmatrix", "\nThis command shows the character matrix currently in memory.\n"},
    {"Showmcmctrees", R"(
This command shows the current tree of every chain. These are the trees that the next analysis
starts from, unless 'mcmcp starttree' says otherwise.
)"},
    {"Showusertrees", R"(
This command shows the trees that were read from trees blocks.
)"},
    {"Version", "\nThis command shows the release version of the program.\n"},
});

}  // namespace

// The table is constexpr and thus initialized at compile time, so this can be called even from the
// constructor of a static object in another source file, with no concern for the order of
// initialization. The span keeps the order of the table, and each call gives a view of the same
// elements.
std::span<const HelpPage> GeneralPages() { return kPages; }

}  // namespace kestrel
