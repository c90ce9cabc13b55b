/*
 * Supplies the built-in help for commands that describe and select data: blocks, matrices,
 * character and taxon sets, partitions, constraints and trees. The texts sit in a table fixed at
 * compile time, and one function at the end hands it out as a read-only view, so nothing is
 * loaded, parsed or allocated here. Inside a text, a line that begins with "> " is syntax or
 * sample input, a line that begins with "= " opens the description of an option, and the rest is
 * running prose. Pages cite one another by command name, so renaming a command or a sample name
 * means searching the other pages too.
 */
#include <array>

#include "kestrel/help/help_pages.hpp"

namespace kestrel {

namespace {

// The number of pages is deduced by std::to_array, so a page is added by writing its entry, here
// in alphabetical order. Raw literals keep the backslash of samples such as 1-720\3, which an
// ordinary literal would turn into a control character. Their line breaks and leading blanks are
// text as well, hence the unindented lines. The three charsets under Begin start at 1, 2 and 3 and
// step by 3, so they end at 718, 719 and 720: 240 characters each, 720 in all, none twice. The
// Partition page builds by_codon from these names, so change both together.
constexpr auto kPages = std::to_array<HelpPage>({
    {"Begin", R"(
This command opens a block in a file. Kestrel reads data, characters, taxa and trees blocks and
blocks of its own; it skips all others up to their end. The format is

> begin <data or kestrel>;

A data block for four taxa and ten DNA sites looks like this:

> #NEXUS
> begin data;
>    dimensions ntax=4 nchar=10;
>    format datatype=dna;
>    matrix
>    taxon_1 AACGATTCGT
>    taxon_2 AAGGATTCCA
>    taxon_3 AACGACTCCT
>    taxon_4 AAGGATTCCT
>    ;
> end;

A Kestrel block holds any commands that can be given at the prompt:

> begin kestrel;
>    charset 1st_pos = 1-720\3;
>    charset 2nd_pos = 2-720\3;
>    charset 3rd_pos = 3-720\3;
> end;
)"},
    {"Calibrate", R"(
This command dates a terminal or an interior node of clock trees. An interior node is named by a
constraint, which must be defined first. The format is

> calibrate <node_name> = <age_prior>

where the prior is one of these:

> fixed(<age>)
> uniform(<min_age>,<max_age>)
> offsetexponential(<min_age>,<rate>)
> unconstrained

The last form removes a calibration. Several nodes can be dated in one command. Ages are counted
backwards from the present, in the time unit of the clock rate. To take effect, calibrations need
'prset nodeagepr=calibrated' and a clock model; a dated interior node also needs its constraint
among those of 'prset topologypr=constraints'. For example,

> calibrate fossil = fixed(12.5) apes = uniform(20,30);
)"},
    {"Charset", R"(
This command defines a character set: a name for a group of characters, which can be used
wherever a list of characters is expected. The format is

> charset <name> = <character numbers>

A hyphen gives a range, a full stop stands for the last character, and a backslash with a number
takes every n-th character of a range. For example, the third codon positions are

> charset 3rd_pos = 3-.\3;
)"},
    {"Charstat", R"(
This command shows the status of all characters: their type, whether they are included, their
division and their ordering. The format is

> charstat

The listing stops every 100 characters until the return key is hit, unless autoclose is on (see
'help set').
)"},
    {"Constraint", R"(
This command defines a topology constraint. The format is

> constraint <name> [hard|negative|partial] = <taxon list> [:<taxon list>]

= hard: The taxa of the list must form a clade in every sampled tree. This is the default.
= negative: The taxa must not form a clade.
= partial: The taxa of the first list must be separated from those of the second by a branch; all
other taxa may be on either side of it. Such constraints are also known as backbone constraints.

For example,

> constraint apes = human chimp gorilla;
> constraint not_apes negative = human lemur;
> constraint backbone partial = human chimp : lemur tarsier;

Taxa can be given by name, number or taxset. Constraints take effect only when they are chosen,
as in 'prset topologypr=constraints(apes,backbone)'.
)"},
    {"Ctype", R"(
This command sets the ordering of standard characters. The format is

> ctype <ordering>:<characters>

= unordered: A change between any two states is a single step. This is the default.
= ordered: A change goes through all states in between.
= irreversible: States can only increase. Such characters cannot be analysed.

For example,

> ctype ordered: 2-5 9;
)"},
    {"Databreaks", R"(
This command tells where neighbouring characters of the matrix are not neighbours in the genome.
The rates of characters on either side of a break are independent under the autocorrelated gamma
model ('lset rates=adgamma'). The format is

> databreaks <break 1> <break 2> <break 3> ...

where each number is the last character before a break.
)"},
    {"Delete", R"(
This command removes taxa from the analysis; the data stay in memory. The format is

> delete <name and/or number and/or taxset> ...

'delete all' removes every taxon. Use 'restore' to bring taxa back.
)"},
    {"Dimensions", R"(
This command is part of a data, characters or taxa block. It gives the size of the matrix. The
format is

> dimensions ntax=<number> nchar=<number>

= Ntax: Number of taxa.
= Nchar: Number of characters.
)"},
    {"End", R"(
This command ends a block. The format is

> end;
)"},
    {"Endblock", R"(
This is an older form of 'end', which ends a block.
)"},
    {"Exclude", R"(
This command excludes characters from the analysis. The formats are

> exclude <number> <number> <number>
> exclude <number> - <number>
> exclude <charset>

A backslash behind a range takes every n-th character, as in 'exclude 2-.\3'; 'exclude all'
excludes everything. Use 'include' to bring characters back.
)"},
    {"Format", R"(
This command is part of a data or characters block. It describes the characters of the matrix.
The format is

> format datatype=<name> ... <parameter>=<option>

= Datatype: Dna, Rna, Protein, Restriction, Standard, Continuous or Mixed. It cannot be left
out.
= Interleave: Whether the rows of the matrix come in several blocks (Yes/No).
= Gap: The symbol of a gap.
= Missing: The symbol of missing data.
= Matchchar: The symbol that stands for the state of the first taxon.
= Symbols: Accepted for the sake of other programs and ignored.
= Equate: Not supported. A format command with such macros is refused.

Restriction characters have the states 0 (absent) and 1 (present). Standard characters have the
states 0 to 9. Continuous characters are real numbers; they can be read, but not analysed. A
mixed matrix tells the type of each stretch of characters:

> format datatype=mixed(dna:1-800,standard:801-830) interleave=yes;
)"},
    {"Include", R"(
This command includes characters that were excluded before. The formats are

> include <number> <number> <number>
> include <number> - <number>
> include <charset>

'include all' includes everything.
)"},
    {"Matrix", R"(
This command is part of a data or characters block. It holds the data: a row for each taxon, with
its name and then its characters. Names must not contain blanks. For example,

>    matrix
>    taxon_1 AACGATTCGT
>    taxon_2 AAGGATTCCA
>    ;

In an interleaved matrix the rows come in blocks, with the taxa in the same order in each:

>    matrix
>    taxon_1 AACGA
>    taxon_2 AAGGA
>
>    taxon_1 TTCGT
>    taxon_2 TTCCA
>    ;

In a matrix of mixed data the characters of all types follow each other in a row. An entry with
several possible states stands in braces or parentheses, as in {AG}.
)"},
    {"Outgroup", R"(
This command chooses the outgroup, at which unrooted trees are rooted when they are printed. The
format is

> outgroup <number>/<taxon name>

The first taxon is the outgroup until another one is chosen.
)"},
    {"Pairs", R"(
This command defines pairs of nucleotides, such as those in the stems of ribosomal RNA, for the
doublet model ('lset nucmodel=doublet'). The format is

> pairs <NUC1>:<NUC2>, <NUC1>:<NUC2>,..., <NUC1>:<NUC2>;

where the numbers are those of the characters. For example,

> pairs 30:56, 31:55, 32:54;
)"},
    {"Partition", R"(
This command defines a partition of the characters into divisions, which can have models of their
own. The format is

> partition <name> = <num parts>:<chars in first>, ...,<chars in last>

Every character must be in one division. For example, with the charsets of 'help begin',

> partition by_codon = 3:1st_pos,2nd_pos,3rd_pos;

The partition is not used before it is chosen with 'set partition=by_codon'.
)"},
    {"Restore", R"(
This command brings deleted taxa back into the analysis. The format is

> restore <name and/or number and/or taxset> ...

'restore all' restores every taxon.
)"},
    {"Speciespartition", R"(
This command defines a partition of the tips into species, for analyses of a species tree. The
format is

> Speciespartition <name> = <species name>:<taxon list> ,...,<sp nm>:<tx lst>

Every taxon must be in one species. For example,

> speciespartition by_bird = wren:1-3, finch:4 6, tit:5;

The partition is not used before it is chosen with 'set speciespartition=by_bird'.
)"},
    {"Taxastat", R"(
This command shows the status of all taxa: whether they are deleted, and which one is the
outgroup. The format is

> taxastat
)"},
    {"Taxlabels", R"(
This command is part of a taxa block. It defines the names of the taxa, in the order in which the
other blocks number them:

> begin taxa;
>    dimensions ntax=3;
>    taxlabels wren finch tit;
> end;
)"},
    {"Taxset", R"(
This command defines a taxon set: a name for a group of taxa, which can be used in the lists of
taxa of constraint, delete, restore and further taxsets, but not in speciespartition. The format is

> taxset <name> = <taxon names or numbers>
)"},
    {"Translate", R"(
This command is part of a trees block. It defines other names for the taxa, usually numbers, which
the trees of the block then use. The format is

> translate
>    1 wren,
>    2 finch,
>    3 tit;
)"},
    {"Tree", R"(
This command is part of a trees block. It defines a tree in Newick format: neighbours stand
between parentheses, separated by commas, and a branch length may follow behind a colon:

> tree birds = (wren:0.1,finch:0.2,(tit:0.1,lark:0.3):0.05);

A tree with three branches at its base is unrooted; a rooted tree has two. The trees can serve as
start values (see 'help startvals'), and a topology or branch lengths can be fixed to them (see
'help prset').
)"},
    {"Usertree", R"(
This is the older way to define a single tree. The format is

> usertree = <tree in Newick format>

Use the tree command of a trees block instead.
)"},
});

}  // namespace

// The span points into kPages and copies no page. That is sound because kPages has static storage
// duration and lives until the program ends; a table local to this function would leave the caller
// with a dangling view. The elements are const, so callers can read the pages but not edit them.
// The return type does not carry the number of pages, so adding or removing one leaves the
// signature as it is.
std::span<const HelpPage> DataPages() { return kPages; }

}  // namespace kestrel
