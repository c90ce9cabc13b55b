/*
 * Takes a model name apart from left to right: the kind of data and rate model, an optional I, and
 * for protein data the name of a matrix. ParseModelName gathers the parts in a ModelChoice, or
 * returns none when the text does not fit. modelExists then copies a complete choice into the
 * caller's settings. The text at the end shows users which names to type.
 */
#include "tarpan/options/model_names.hpp"

#include <algorithm>
#include <cstdio>
#include <optional>

#include "tarpan/records/partition_records.hpp"
#include "tarpan/records/protein_names.hpp"

namespace tarpan {
namespace {

// What a model name says, part by part.
struct ModelChoice {
  int modelCode = 0;
  bool estimateInvariant = false;
  int proteinModel = JTT;
  bool empiricalProteinFreqs = false;
};

std::optional<ModelChoice> ParseModelName(std::string_view name) {
  // The first row that the name begins with wins, and its position gives the code: row 0 becomes
  // 1, row 1 becomes 2. Reordering kModelKinds therefore changes the codes.
  const auto* const kind = std::ranges::find_if(
      kModelKinds, [&](const ModelKind& row) { return name.starts_with(row.name); });
  if (kind == kModelKinds.end()) return std::nullopt;
  name.remove_prefix(kind->name.size());
  ModelChoice choice{.modelCode = static_cast<int>(kind - kModelKinds.begin()) + 1};
  choice.estimateInvariant = name.starts_with('I');  // no protein table begins with this letter
  if (choice.estimateInvariant) name.remove_prefix(1);
  // Outside protein data nothing may follow, so GTRGAMMAI passes and GTRGAMMAIX does not. The
  // protein members then keep their defaults.
  if (kind->dataType != AA_DATA) return name.empty() ? std::optional(choice) : std::nullopt;

  const std::optional<ProteinChoice> protein = FindProteinModel(name);
  if (!protein) return std::nullopt;
  choice.proteinModel = protein->protModels;
  choice.empiricalProteinFreqs = !protein->usePredefinedFreqs;
  return choice;
}

}  // namespace

bool modelExists(std::string_view name, analysisDef& adef) {
  // Parsing is finished before the first write to adef, so a rejected name can't leave it half
  // changed.
  const std::optional<ModelChoice> choice = ParseModelName(name);
  if (!choice) return false;
  if (choice->proteinModel == GTR_UNLINKED) {
    std::puts("Advisory: GTR_UNLINKED only has an effect if specified in the partition file");
  }
  adef.modelCode = choice->modelCode;
  adef.estimateInvariant = choice->estimateInvariant;
  adef.proteinModel = choice->proteinModel;
  adef.empiricalProteinFreqs = choice->empiricalProteinFreqs;
  return true;
}

const char* const kModelNames =
    R"(For BINARY data use: BINCAT                or BINGAMMA                or
                     BINCATI               or BINGAMMAI                 
For DNA data use:    GTRCAT                or GTRGAMMA                or
                     GTRCATI               or GTRGAMMAI                 
For AA data use:     PROTCATmatrixName[F]  or PROTGAMMAmatrixName[F]  or
                     PROTCATImatrixName[F] or PROTGAMMAImatrixName[F]   
The AA substitution matrix can be one of the following: 
DAYHOFF, DCMUT, JTT, MTREV, WAG, RTREV, CPREV, VT, BLOSUM62, MTMAM, LG, MTART, MTZOA, PMB, HIVB, HIVW, JTTDCMUT, FLU, GTR

With the optional "F" appendix you can specify if you want to use empirical base frequencies
Please note that for mixed models you can in addition specify the per-gene model in
the mixed model file (see manual for details)
)";

}  // namespace tarpan
