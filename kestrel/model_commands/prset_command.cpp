/*
 * Takes the prset command one token at a time and passes each to the reader or table entry of its
 * option. Once the command ends, it reports the targets and sets up the analysis anew from the
 * global seed.
 */
#include "kestrel/model_commands/prset_command.hpp"

#include <optional>

#include "kestrel/base/settings.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/model_commands/prset_lists.hpp"
#include "kestrel/model_commands/prset_rows.hpp"

namespace kestrel {

Status DoPrsetParm(std::string_view parmName, const std::string& tkn) {
  // A status here means that the token has been dealt with, whether taken or refused; without one
  // it belongs to a prior option.
  const std::optional<Status> status =
      TakeCommonToken(parmName, tkn, "A matrix must be specified before the model can be defined");
  if (status) return *status;
  // Readers come first because an option such as Symdirihyperpr is in the option table too, and
  // the table alone would not take its Infinity.
  if (const ValueReader take = FindPriorReader(parmName)) return take(tkn);
  if (const ModelOption* const option = FindPriorOption(parmName)) return TakeToken(*option, tkn);
  return ERROR;  // Seqerror and Calwaitpr can't be set
}

Status DoPrset() {
  ReportTargets("prior model", "");
  return SetUpAnalysis(settings.globalSeed);
}

}  // namespace kestrel
