// Codes the gaps of aligned DNA sequences as further characters of a NEXUS matrix.

#include <cstdio>
#include <exception>
#include <new>

#include "common/outside_program.hpp"
#include "seqtools/indelcoder/simple_method.hpp"

int main() {
  try {
    indelcoder::DNA dna;
    indelcoder::Simple_Method method(indelcoder::MatrixFormat::MATRIX_FORMAT);
    dna.GetStrands('b');
    method.Setup(&dna);
    method.Analysis();
    if (!method.GenerateOutFile()) return 1;
    common::RunProgram({"clear"});
    return 0;
  } catch (const std::bad_alloc&) {
    std::fputs("Memory Allocation Error.", stdout);
  } catch (const std::exception& error) {
    std::fputs(error.what(), stdout);
  }
  return 1;
}
