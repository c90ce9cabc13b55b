/*
 * Builds the help page from constant sections of text that contain marks in angle brackets. Usage
 * takes the sections in order, and Filled replaces the marks: first the list of branch tests,
 * which comes from the table kSupportTests, then the program's details, and at last the marks for
 * bold and underlined text. These become terminal escape sequences, or nothing if the environment
 * variable OS is set. The sections share no state, so text can move between them as long as the
 * marks stay intact.
 */
#include "sorrel/options/help_page.hpp"

#include <cstdlib>
#include <string>

#include "common/format.hpp"
#include "sorrel/base/console.hpp"
#include "sorrel/search/branch_supports.hpp"
#include "sorrel/trees/progress.hpp"

namespace sorrel {
namespace {

using common::Format;

// <b> begins bold text, <u> underlined text; </> ends both.
constexpr const char* kStart = R"(<b>NAME</>
	- Sorrel <version> - 
	<title>.
	<makers>.
	Please cite the program with its version when you publish results.

<b>SYNOPSIS:</>
	<b>sorrel [command args]</>

	All the options below are optional (except '<b>-i</>' if you want to use the command-line interface).

<b>Command options:</>
)";

// Like the sections after it, this one begins with a line break, which gives the blank line before
// its first entry. It ends right after <tests>, because the lines put there bring their own tabs
// and line breaks.
constexpr const char* kDataOptions = R"(
	<b>-i (or --input) <u>seq_file_name</>
		<u>seq_file_name</> is the name of the nucleotide or amino-acid sequence file in PHYLIP format.

	<b>-d (or --datatype) <u>data_type</>
		<u>data_type</> is 'nt' for nucleotide (default) and 'aa' for amino-acid sequences.

	<b>-q (or --sequential)</>
		Changes interleaved format (default) to sequential format.

	<b>-n (or --multiple) <u>nb_data_sets</>
		<u>nb_data_sets</> is an integer corresponding to the number of data sets to analyse.

	<b>-p (or --pars)</>
		Use a minimum parsimony starting tree. This option is taken into account when the '-u' option
		is absent and when tree topology modifications are to be done.

	<b>-b (or --bootstrap) <u>int</>
		<u>int</> >  0: <u>int</> is the number of bootstrap replicates.
<tests>)";

// A raw string ends at the first closing parenthesis that is directly followed by a double quote.
// The quoted frequencies in this text must therefore never come right after a parenthesis.
constexpr const char* kModelOptions = R"(
	<b>-m (or --model) <u>model</>
		<u>model</> : substitution model name.
		- <u>Nucleotide</>-based models: <u>HKY85</> (default) | <u>JC69</> | <u>K80</> | <u>F81</> | <u>F84</> | <u>TN93</> | <u>GTR</> | <u>custom (*)</>
		(*) : for the custom option, a string of six digits identifies the model. For instance, 000000
		      corresponds to F81 (or JC69 provided the distribution of nucleotide frequencies is uniform).
		      012345 corresponds to GTR. This option can be used for encoding any model that is a nested within GTR.
		- <u>Amino-acid</>-based models: <u>LG</> (default) | <u>WAG</> | <u>JTT</> | <u>MtREV</> | <u>Dayhoff</> | <u>DCMut</> | <u>RtREV</> | <u>CpREV</> | <u>VT</>
		  <u>Blosum62</> | <u>MtMam</> | <u>MtArt</> | <u>HIVw</> | <u>HIVb</> | <u>custom</>

	<b>-f <u>e</>, <u>m</>, or "<u>fA fC fG fT</>"
		<u>e</> : the character frequencies are determined as follows:
		    - Nucleotide sequences: (Empirical) the equilibrium base frequencies are estimated by counting
		      the occurrences of the different bases in the alignment.
		    - Amino-acid sequences: (Empirical) the equilibrium amino-acid frequencies are estimated by counting
		      the occurrences of the different amino-acids in the alignment.

		<u>m</> : the character frequencies are determined as follows:
		    - Nucleotide sequences: (ML) the equilibrium base frequencies are estimated using maximum likelihood
		    - Amino-acid sequences: (Model) the equilibrium amino-acid frequencies are estimated using
		      the frequencies defined by the substitution model.

		"<u>fA fC fG fT</>" : only valid for nucleotide-based models. fA, fC, fG and fT are floating numbers that
		correspond to the frequencies of A, C, G and T respectively.

	<b>-t (or --ts/tv) <u>ts/tv_ratio</>
		<u>ts/tv_ratio</> : transition/transversion ratio. DNA sequences only.
		Can be a fixed positive value (ex:4.0) or <u>e</> to get the maximum likelihood estimate.

	<b>-v (or --pinv) <u>prop_invar</>
		<u>prop_invar</> : proportion of invariable sites.
		Can be a fixed value in the [0,1] range or <u>e</> to get the maximum likelihood estimate.

	<b>-c (or --nclasses) <u>nb_subst_cat</>
		<u>nb_subst_cat</> : number of relative substitution rate categories. Default : <u>nb_subst_cat</>=4.
		Must be a positive integer.

	<b>-a (or --alpha) <u>gamma</>
		<u>gamma</> : distribution of the gamma distribution shape parameter.
		Can be a fixed positive value or <u>e</> to get the maximum likelihood estimate.
)";

// The limits named here are enforced when the options are read: random starts with the default NNI
// search end the run, and so does "-o t", which is why t appears only together with l.
constexpr const char* kSearchOptions = R"(
	<b>-s (or --search) <u>move</>
		Tree topology search operation option.
		Can be either <u>NNI</> (default, fast) or <u>SPR</> (a bit slower than NNI) or <u>BEST</> (best of NNI and SPR search).

	<b>-u (or --inputtree) <u>user_tree_file</>
		<u>user_tree_file</> : starting tree filename. The tree must be in Newick format.

	<b>-o <u>params</>
		This option focuses on specific parameter optimisation.
		<u>params</>=<u>tlr</> : tree topology (t), branch length (l) and rate parameters (r) are optimised.
		<u>params</>=<u>tl</>  : tree topology and branch length are optimised.
		<u>params</>=<u>lr</>  : branch length and rate parameters are optimised.
		<u>params</>=<u>l</>   : branch length are optimised.
		<u>params</>=<u>r</>   : rate parameters are optimised.
		<u>params</>=<u>n</>   : no parameter is optimised.

	<b>--rand_start</>
		This option sets the initial tree to random.
		It is only valid if SPR searches are to be performed.

	<b>--n_rand_starts <u>num</>
		<u>num</> is the number of initial random trees to be used.
		It is only valid if SPR searches are to be performed.

	<b>--r_seed <u>num</>
		<u>num</> is the seed used to initiate the random number generator.
		Must be an integer.
)";

// The asterisk stands for the name of the sequence file. A run ID is set before the extension, so
// the ID "x" turns "a.phy_sorrel_lk.txt" into "a.phy_sorrel_lk_x.txt".
constexpr const char* kOutputOptions = R"(
	<b>--print_site_lnl</>
		Print the likelihood for each site in file *_sorrel_lk.txt.

	<b>--print_trace</>
		Print each phylogeny explored during the tree search process
		in file *_sorrel_trace.txt.

	<b>--run_id <u>ID_string</>
		Append the string <u>ID_string</> at the end of each Sorrel output file.
		This option may be useful when running simulations involving Sorrel.

	<b>--quiet</>
		No interactive question (for running in batch mode).
)";

constexpr const char* kEnd = R"(
<b>PHYLIP-LIKE INTERFACE</>

	You can also use Sorrel with no argument, in this case change the value of
	a parameter by typing its corresponding character as shown on screen.

<b>EXAMPLES</>

	DNA interleaved sequence file, default parameters :
	  <b>./sorrel -i seqs1</>

	AA interleaved sequence file, default parameters :
	  <b>./sorrel -i seqs2 -d aa</>

	AA sequential sequence file, with customization :
	  <b>./sorrel -i seqs3 -q -d aa -m JTT -c 4 -a e</>

)";

// Replaces each occurrence of mark in place, from left to right. The mark must not be empty, as an
// empty one is found at every position and the loop would not end.
void ReplaceAll(std::string& text, const std::string& mark, const std::string& by) {
  for (std::size_t at = text.find(mark); at != std::string::npos; at = text.find(mark, at)) {
    text.replace(at, mark.size(), by);
    // Goes on behind the inserted text, so a replacement that contains the mark itself is not
    // replaced again without end.
    at += by.size();
  }
}

// Makes one line for each test that has a help text. The index in kSupportTests with its sign
// turned is the value to type after '-b', so entry 3 is listed as -3; moving entries in the table
// changes what users have to type.
std::string SupportTestLines() {
  std::string text;
  for (int kind = 0; kind < kSupportTestCount; ++kind) {
    const char* const help = kSupportTests[kind].inHelp;
    // The width of 2 lines up " 0" with "-1". The marks <u> and </> are left for Filled to
    // replace.
    if (help != nullptr) text += Format("\t\t<u>int</> = %2d: %s.\n", -kind, help);
  }
  return text;
}

std::string Filled(std::string text) {
  // Windows sets OS by default, while other systems usually don't. Only its presence counts, not
  // its value.
  const bool plain = std::getenv("OS") != nullptr;
  // Has to come before <u> and </> are replaced, because the inserted lines contain both.
  ReplaceAll(text, "<tests>", SupportTestLines());
  ReplaceAll(text, "<version>", kVersion);
  ReplaceAll(text, "<title>", kTitle);
  ReplaceAll(text, "<makers>", kMakers);
  // Each sequence starts with 00, which resets the style. An underlined part inside bold text
  // therefore ends the bold, and a single </> is enough after both.
  ReplaceAll(text, "<b>", plain ? "" : "\033[00;01m");
  ReplaceAll(text, "<u>", plain ? "" : "\033[00;04m");
  ReplaceAll(text, "</>", plain ? "" : "\033[00;00m");
  return text;
}

}  // namespace

void Usage() {
  for (const char* section :
       {kStart, kDataOptions, kModelOptions, kSearchOptions, kOutputOptions, kEnd}) {
    // The text goes through "%s" so that a percent sign in it is printed and not read as a format.
    Sorrel_Printf("%s", Filled(section).c_str());
  }
  // Usage is declared noreturn, so Exit must not come back. The empty text adds nothing after the
  // page.
  Exit("");
}

}  // namespace sorrel
