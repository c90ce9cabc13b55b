/*
 * Reads the partition command, which puts every character into one numbered division, and makes a
 * stored partition the current one. DoPartitionParm takes "name = count: list, list" token by
 * token, with parser.expecting as its state and the division numbers gathering in
 * setDefinition.list. DoPartition checks the finished list and only then appends it to
 * characters.partitionId, a row per character and a column per partition. Defining doesn't select:
 * SetPartition does that, and gives the divisions fresh model records.
 */
#include "kestrel/data/character_partitions.hpp"

#include <algorithm>
#include <utility>

#include "kestrel/base/memory.hpp"
#include "kestrel/base/printing.hpp"
#include "kestrel/base/text.hpp"
#include "kestrel/data/set_lists.hpp"
#include "kestrel/language/parser.hpp"
#include "kestrel/model/analysis_setup.hpp"
#include "kestrel/records/characters.hpp"
#include "kestrel/records/model_info.hpp"
#include "kestrel/records/model_params.hpp"

namespace kestrel {
namespace {

// A comma may follow a number here, as it separates the divisions.
constexpr ListStyle kPartition = {"Character", "partition", kAfterNumber | Expecting(TOKEN_COMMA)};

// How many divisions the partition command says that it defines.
int numAnnounced = 0;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

Status StartPartition(const std::string& name) {
  if (name.size() > kLongestName) {
    return Refuse("Partition name is too long. Max 100 characters\n");
  }
  int index = 0;
  if (CheckString(characters.partitionNames, name, index) == NO_ERROR) {
    return Refuse("Partition name '%s' has been used previously\n", name.c_str());
  }
  setDefinition.tempSetName = name;
  setDefinition.list.Start(characters.numChar, kPartition);
  // Marks that the number of divisions is still to come. DoPartitionParm uses it to tell that
  // number from the characters in the lists.
  parser.foundFirst = NO;
  parser.expecting = Expecting(TOKEN_EQUALS);
  PrintMessage("Defining partition called %s\n", name.c_str());
  return NO_ERROR;
}

Status TakeNumberOfDivisions(const std::string& tkn) {
  const std::optional<int> number = ReadInteger(tkn);
  if (!number) return Refuse("Improperly formatted partition\n");
  numAnnounced = *number;
  parser.foundFirst = YES;
  parser.expecting = Expecting(TOKEN_COLON);
  return NO_ERROR;
}

Status StartNextDivision() {
  if (setDefinition.list.NextGroup() != NO_ERROR) return ERROR;
  // Group is already the number of the division that now starts. With 2 announced, a third one
  // passes here and is left to CheckDivisions, which can name the number found; a fourth gives 3 >
  // 2 and stops. Subtracting on the left avoids the overflow that numAnnounced + 1 would have at
  // the largest int.
  if (setDefinition.list.Group() - 1 > numAnnounced) {
    return Refuse("Too many partitions of the data (expecting %d)\n", numAnnounced);
  }
  parser.expecting = kFirstItem;
  return NO_ERROR;
}

// Every character is in a division, every division has characters, and they are of one data type.
Status CheckDivisions(std::span<const int> divisions) {
  // Has to come first: a 0 would give the index -1 in the loops below.
  const auto missing = std::ranges::find(divisions, 0);
  if (missing != divisions.end()) {
    return Refuse("Character %d not included in partition\n",
                  static_cast<int>(missing - divisions.begin()) + 1);
  }
  const int found = setDefinition.list.Group();
  if (found != numAnnounced) {
    return Refuse("Did not find correct number of partitions (expecting %d, found %d)\n",
                  numAnnounced, found);
  }
  // Holds the type of the first character in each division, with 0 for a division that has none
  // yet. This needs charType to be nonzero for every character. The size is the number found, so a
  // huge announced number allocates nothing.
  std::vector<int> types(found);
  for (int c = 0; c < characters.numChar; ++c) {
    int& type = types[divisions[c] - 1];
    if (type == 0) type = characters.charInfo[c].charType;
  }
  // A division can lose its characters to a later one: in "3 6, thirds, ..." the set thirds holds
  // 3 and 6 again and takes both, which leaves division 1 empty.
  const auto empty = std::ranges::find(types, 0);
  if (empty != types.end()) {
    return Refuse("Could not find a single character for division %d\n",
                  static_cast<int>(empty - types.begin()) + 1);
  }
  // A second pass, so that an empty division is reported before mixed types. In "1-5, 6-8" with
  // nucleotides up to 6, division 2 gets its type from character 6, and character 7 differs.
  for (int c = 0; c < characters.numChar; ++c) {
    if (types[divisions[c] - 1] != characters.charInfo[c].charType) {
      return Refuse("There are two different data types for partition division %d\n", divisions[c]);
    }
  }
  return NO_ERROR;
}

// Divisions are numbered from 1 without gaps, so the largest number is the count; without
// characters it is 0.
int CountDivisions(int partition) {
  int count = 0;
  for (const std::vector<int>& divisions : characters.partitionId) {
    count = std::max(count, divisions[partition]);
  }
  return count;
}

}  // namespace

Status DoPartitionParm(std::string_view /*parmName*/, const std::string& tkn) {
  if (!characters.defMatrix) {
    return Refuse("A matrix must be specified before partitions can be defined\n");
  }
  switch (parser.expecting) {
    case Expecting(TOKEN_PARAMETER):
      return StartPartition(tkn);
    case Expecting(TOKEN_EQUALS):
      parser.expecting = Expecting(TOKEN_NUMBER);
      return NO_ERROR;
    case Expecting(TOKEN_COLON):
      parser.expecting = kFirstItem;
      return NO_ERROR;
    case Expecting(TOKEN_COMMA):
      return StartNextDivision();
    case Expecting(TOKEN_WORD):
      return setDefinition.list.TakeCharset(tkn);
    default:
      // Numbers, and the signs that join them, arrive here. The first is the number of divisions,
      // since nothing else is expected behind the '='.
      return parser.foundFirst ? setDefinition.list.TakeToken(tkn) : TakeNumberOfDivisions(tkn);
  }
}

Status DoPartition() {
  SetList& list = setDefinition.list;
  // The last items may still be pending when the command ends, so they are added before the list
  // is checked.
  if (list.AddPending() != NO_ERROR || CheckDivisions(list.Ids()) != NO_ERROR) return ERROR;
  for (int c = 0; c < characters.numChar; ++c) {
    // Rows and names grow by one entry each, so the same index finds a partition in both.
    characters.partitionId[c].push_back(list.Ids()[c]);
  }
  characters.partitionNames.push_back(setDefinition.tempSetName);
  return NO_ERROR;
}

Status SetPartition(int p) {
  // All of it is there before any of the old goes.
  const int divisions = CountDivisions(p);
  std::vector<ModelParams> newParams;
  std::vector<ModelInfo> newSettings;
  Links newLinks;
  // Covers a failed allocation as well as a size that a vector can't have. Only local records have
  // been touched so far, so the current partition stays usable.
  try {
    newParams.resize(divisions);
    newSettings.resize(divisions);
    for (std::vector<int>& row : newLinks.linkTable) row.resize(divisions);
    for (std::vector<int>& row : newLinks.activeParams) row.resize(divisions);
  } catch (const std::exception&) {
    ReportOutOfMemory();
    return Refuse("Could not allocate modelParams or modelSettings\n");
  }
  ReportLosses();
  FreeModel();  // it points into the old records
  // Nothing is allocated for the divisions from here on: the vectors prepared above are moved into
  // place, and the number and sizes change together.
  characters.partitionNum = p;
  characters.numCurrentDivisions = divisions;
  modelParams = std::move(newParams);
  modelSettings = std::move(newSettings);
  links = std::move(newLinks);
  return NO_ERROR;
}

Status CheckDefaultPartition() {
  for (int c = 0; c < static_cast<int>(characters.partitionId.size()); ++c) {
    // Column 0 is the default partition. Its numbers are held against numDivisions, not against
    // the divisions of the current partition.
    const int division = characters.partitionId[c][0];
    if (division < 1 || division > characters.numDivisions) {
      return Refuse("The partition for site %d is incorrect\n", c + 1);
    }
  }
  return NO_ERROR;
}

}  // namespace kestrel
