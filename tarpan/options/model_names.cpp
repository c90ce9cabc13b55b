#include "tarpan/options/model_names.hpp"

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>

#include "tarpan/records/partition_records.hpp"

namespace tarpan {
namespace {

// What a model name says, part by part.
struct ModelChoice {
  int modelCode = 0;
  bool estimateInvariant = false;
  int proteinModel = JTT;
  bool empiricalProteinFreqs = false;
};

bool TakePrefix(std::string_view& text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

// The code of a CAT model is odd, that of its GAMMA twin the next one.
int TakeRates(std::string_view& text, int catCode) {
  if (TakePrefix(text, "CAT")) return catCode;
  return TakePrefix(text, "GAMMA") ? catCode + 1 : 0;
}

std::optional<ModelChoice> ParseProteinTable(std::string_view table, ModelChoice choice) {
  const auto find = [&](std::string_view name) {
    return static_cast<int>(std::ranges::find(protModels, name) - protModels.begin());
  };
  choice.proteinModel = find(table);
  if (choice.proteinModel == GTR || choice.proteinModel == GTR_UNLINKED) {
    choice.empiricalProteinFreqs = true;
  } else if (choice.proteinModel == NUM_PROT_MODELS && table.ends_with('F')) {
    choice.proteinModel = find(table.substr(0, table.size() - 1));
    choice.empiricalProteinFreqs = true;
    if (choice.proteinModel >= GTR_UNLINKED) return std::nullopt;
  }
  if (choice.proteinModel == NUM_PROT_MODELS) return std::nullopt;
  return choice;
}

std::optional<ModelChoice> ParseModelName(std::string_view name) {
  struct Kind {
    std::string_view prefix;
    int catCode;
  };
  static constexpr auto kKinds =
      std::to_array<Kind>({{"GTR", 1}, {"BIN", 3}, {"PROT", 5}, {"MULTI", 7}, {"CODON", 9}});
  for (const Kind& kind : kKinds) {
    std::string_view rest = name;
    if (!TakePrefix(rest, kind.prefix)) continue;
    ModelChoice choice{.modelCode = TakeRates(rest, kind.catCode)};
    if (choice.modelCode == 0) return std::nullopt;
    choice.estimateInvariant = TakePrefix(rest, "I");  // no protein table begins with this letter
    if (kind.prefix == "PROT") return ParseProteinTable(rest, choice);
    return rest.empty() ? std::optional(choice) : std::nullopt;
  }
  return std::nullopt;
}

}  // namespace

bool modelExists(std::string_view name, analysisDef& adef) {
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
