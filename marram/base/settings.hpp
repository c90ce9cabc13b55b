#pragma once

#include <string>

namespace marram {

// What the command line asks for.
struct Settings {
  bool MyCall = true;           // call the bases
  bool ReadDirectly = true;     // read the chromatogram itself, not a text dump of it
  bool CombineWithGapQ = true;  // lower a quality where a base may be missing beside it
  bool Q_OUTPUT = true;         // write quality files
  bool VERBOSE = false;         // print progress messages
  bool ShowRect = false;        // display the rectangle traces
  bool WRITEABI = false;        // make the trace picture
  bool ASCIICODE = false;       // write the coded files
  bool WRITEABI_Calls = false;  // write the chromatogram's own calls too
  bool WRITE_MRM_LOC = false;   // write the peak locations too
  bool SHOW_SUM = false;        // display the summed trace
  bool DRAW_GAP_Q = false;      // draw and write gap qualities
  bool PhredCall = false;       // run phred and read its calls
  bool WRITE_PHD_FILE = false;
  bool DefaultPHDFileName = false;  // named after the chromatogram
  bool GRAPHICS = false;            // open the trace window
  bool SAVE_BASE_PROB = false;      // write the base probabilities
  bool REV_COMP = false;            // reverse-complement the chromatogram
  bool is3700Sequencer = false;
  bool findSub = false;          // a search string was given
  bool WRITE_FASTA_DIR = false;  // output files go to fasta_dir_name
  bool DUMP_OUTPUT = false;      // write the sequence and quality files

  std::string index_file;      // chromatogram index
  std::string fasta_dir_name;  // ends with a separator
  std::string phd_dir_name;
  std::string my_phd_file_name;
  std::string abi_gif_name;
  std::string search_string;  // upper case
  std::string DISPLAY;        // X display; empty means the default one
  std::string bg_color = "black";
  std::string colA, colC, colG, colT;  // empty: the window's own colours
};

}  // namespace marram
