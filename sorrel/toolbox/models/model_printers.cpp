/*
 * Writes matrices and state frequencies to the program's output through Sorrel_Printf. The
 * functions keep no state and change nothing they are given, and the caller must pass spans that
 * hold as many values as the loops read.
 */
#include "sorrel/toolbox/models/model_printers.hpp"

#include "sorrel/base/console.hpp"
#include "sorrel/toolbox/alignment/state_conversion.hpp"

namespace sorrel {

void Print_Square_Matrix_Generic(int n, std::span<const double> matrix) {
  Sorrel_Printf("\n");
  for (int i = 0; i < n; ++i) {
    for (int j = 0; j < n; ++j) Sorrel_Printf("%.3f ", matrix[i * n + j]);
    Sorrel_Printf("\n");
  }
  Sorrel_Printf("\n");
}

void Print_Qmat_AA(std::span<const double> exchangeabilities, std::span<const double> pi) {
  int count = 0;
  // The 190 entries below the diagonal go four to a line, so the last line holds two, and the line
  // break after the loop closes it.
  for (int i = 1; i < 20; ++i) {
    for (int j = 0; j < i; ++j) {
      Sorrel_Printf("daa[%2d*20+%2d] = %10f;  ", i, j, exchangeabilities[i * 20 + j]);
      if (++count % 4 == 0) Sorrel_Printf("\n");
    }
  }
  Sorrel_Printf("\n\n");
  Sorrel_Printf("for (i=0; i<naa; i++)  for (j=0; j<i; j++)  daa[j*naa+i] = daa[i*naa+j];\n\n");
  for (int i = 0; i < 20; ++i) Sorrel_Printf("pi[%d] = %f; ", i, pi[i]);
  Sorrel_Printf("\n");
  Sorrel_Printf(
      "Ala\tArg\tAsn\tAsp\tCys\tGln\tGlu\tGly\tHis\tIle\tLeu\tLys\tMet\tPhe\tPro\tSer\tThr\tTrp\t"
      "Tyr\tVal\n");
}

void Print_Freq(const Phylo_Tree& tree) {
  const Subst_Model& model = *tree.model;
  // An alphabet other than nucleotides counts as 20 states; the state count of the model is not
  // asked.
  const int states = model.alphabet == kNucleotides ? 4 : 20;
  for (int state = 0; state < states; ++state) {
    Sorrel_Printf("%c : %f\n", Reciproc_Assign_State(state, model.alphabet), model.freqs[state]);
  }
}

}  // namespace sorrel
