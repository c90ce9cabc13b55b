#pragma once

namespace kestrel {

void InitializeKestrel();    // tables and settings as at the start
void ReinitializeKestrel();  // data, run and summary settings as at the start
void GetTimeSeed();          // seeds all random streams from the clock
void PrintHeader();

}  // namespace kestrel
