#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace tarpan {

// Each reads the whole argument of an option. A text that makes no sense there ends the run with a
// message; some values that are rarely meant get a warning.

int ReadInteger(char option, const std::string& text);
int ReadCount(char option, const std::string& text);  // from 1 on
std::int64_t ReadSeed(char option, const std::string& text, const char* purpose);
double ReadEpsilon(const std::string& text);
double ReadBootstopThreshold(const std::string& text);
double ReadEpaThreshold(const std::string& text);
int ReadWindowSize(const std::string& text);

std::string ReadFileName(char option, const std::string& text);
std::string ReadRunId(const std::string& text);
std::vector<std::string> ReadOutgroups(const std::string& text);

int ReadSecondaryModel(const std::string& text);   // index into secondaryModelList
int ReadMultiStateModel(const std::string& text);  // ORDERED_MULTI_STATE and the next ones

// The number of a criterion of bootstopping, or -1.
int FindBootstopCriterion(const std::string& text);

}  // namespace tarpan
