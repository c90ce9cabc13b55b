/*
 * Resets and copies records by assigning whole values, so a field added to VexilRecord is covered
 * without a change here.
 */
#include "seqtools/Vexil_SRC/vexil_record.hpp"

namespace vexil {

void InitRecord(VexilRecord& record) { record = {}; }

void CleanRecord(VexilRecord& record) {
  // Saved first, because InitRecord sets it back to false.
  const bool hadSequence = record.hasSequence;
  InitRecord(record);
  record.hasSequence = hadSequence;
}

void AppendComments(VexilRecord& record, const std::string& text) { record.comments += text; }

void CopyRecord(VexilRecord& destination, const VexilRecord& source) { destination = source; }

void FreeRecord(std::unique_ptr<VexilRecord>& record) { record.reset(); }

}  // namespace vexil
