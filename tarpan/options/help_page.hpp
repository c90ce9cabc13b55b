#pragma once

namespace tarpan {

// Name, version and makers.
extern const char* const kVersionInfo;
void printVersionInfo();

// The analyses that -f chooses from.
void printMinusFUsage();

// Every option and what it does.
void printHelpPage();

}  // namespace tarpan
