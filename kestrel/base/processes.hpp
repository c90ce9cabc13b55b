#pragma once

#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>

namespace kestrel {

// The program runs as one process, or as several started by mpirun that all execute the same
// commands. With one process every function here returns at once.
struct Processes {
  int proc_id = 0;
  int num_procs = 1;
};
inline Processes processes;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Thrown when the program can't go on. main ends all processes with a non-zero status.
class FatalError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

void StartProcesses(int& argc, char**& argv);  // throws FatalError
void FinishProcesses();                        // every process calls it before it ends
[[noreturn]] void AbortProcesses(int status);  // ends every process at once

// Process 0 alone prints, writes files and reads standard input.
inline bool IsRoot() { return processes.proc_id == 0; }

// Every process calls these at the same point of the command sequence.
void WaitForAll();
bool AnyFailed(bool failed);        // whether it failed on any process
void Broadcast(std::string& text);  // process 0 hands its text to the others
// Process 0 gets the sums over all processes; the others keep their values.
void SumToRoot(std::span<int> values);
void SumToRoot(std::span<std::int64_t> values);
void SumToRoot(std::span<double> values);
void MaxToRoot(std::span<double> values);  // the largest over all processes, likewise
// Every process gets the sums.
void SumToAll(std::span<int> values);

// Messages between two processes. They arrive in the order in which they were sent.
void SendTo(int process, std::string_view bytes);
std::string ReceiveFrom(int process);
std::string ExchangeWith(int partner,
                         std::string_view bytes);  // what the partner sends at the same time

}  // namespace kestrel
