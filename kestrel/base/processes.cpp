#include "kestrel/base/processes.hpp"

#include <cstdlib>

#include <mpi.h>

namespace kestrel {
namespace {

constexpr int kTag = 0;

bool started = false;  // NOLINT(cppcoreguidelines-avoid-non-const-global-variables)

// Starting the message layer takes half a second, and a process that runs alone doesn't need it.
// The launchers tell a process its rank in the environment.
bool WasLaunched() {
  for (const char* name : {"OMPI_COMM_WORLD_RANK", "PMIX_RANK", "PMI_RANK"}) {
    if (std::getenv(name) != nullptr) return true;
  }
  return false;
}

void Require(int result, const char* message) {
  if (result != MPI_SUCCESS) throw FatalError(message);
}

int Count(std::size_t size) {
  if (size > 0x7FFFFFFF) throw FatalError("A message between processes is too long\n");
  return static_cast<int>(size);
}

template <class T>
void Reduce(std::span<T> values, MPI_Datatype type, MPI_Op operation) {
  if (!started) return;
  void* const data = values.data();
  const int count = Count(values.size());
  const int result = IsRoot()
                         ? MPI_Reduce(MPI_IN_PLACE, data, count, type, operation, 0, MPI_COMM_WORLD)
                         : MPI_Reduce(data, nullptr, count, type, operation, 0, MPI_COMM_WORLD);
  Require(result, "Problem summing over the processes\n");
}

}  // namespace

void StartProcesses(int& argc, char**& argv) {
  if (!WasLaunched()) return;
  Require(MPI_Init(&argc, &argv), "Problem initializing MPI\n");
  started = true;
  Require(MPI_Comm_size(MPI_COMM_WORLD, &processes.num_procs),
          "Problem getting the number of processors\n");
  Require(MPI_Comm_rank(MPI_COMM_WORLD, &processes.proc_id), "Problem getting processors rank\n");
}

void FinishProcesses() {
  if (started) MPI_Finalize();
  started = false;
}

void AbortProcesses(int status) {
  if (started) MPI_Abort(MPI_COMM_WORLD, status);
  std::exit(status);
}

void WaitForAll() {
  if (started) Require(MPI_Barrier(MPI_COMM_WORLD), "Problem at command barrier\n");
}

bool AnyFailed(bool failed) {
  int count = failed ? 1 : 0;
  SumToAll({&count, 1});
  return count > 0;
}

void Broadcast(std::string& text) {
  if (!started) return;
  int length = Count(text.size());
  Require(MPI_Bcast(&length, 1, MPI_INT, 0, MPI_COMM_WORLD),
          "Problem broadcasting command string\n");
  text.resize(length);
  Require(MPI_Bcast(text.data(), length, MPI_CHAR, 0, MPI_COMM_WORLD),
          "Problem broadcasting command string\n");
}

void SumToRoot(std::span<int> values) { Reduce(values, MPI_INT, MPI_SUM); }
void SumToRoot(std::span<std::int64_t> values) { Reduce(values, MPI_INT64_T, MPI_SUM); }
void SumToRoot(std::span<double> values) { Reduce(values, MPI_DOUBLE, MPI_SUM); }
void MaxToRoot(std::span<double> values) { Reduce(values, MPI_DOUBLE, MPI_MAX); }

void SumToAll(std::span<int> values) {
  if (!started) return;
  Require(MPI_Allreduce(MPI_IN_PLACE, values.data(), Count(values.size()), MPI_INT, MPI_SUM,
                        MPI_COMM_WORLD),
          "Problem summing over the processes\n");
}

void SendTo(int process, std::string_view bytes) {
  Require(MPI_Send(bytes.data(), Count(bytes.size()), MPI_CHAR, process, kTag, MPI_COMM_WORLD),
          "Problem sending to another process\n");
}

std::string ReceiveFrom(int process) {
  MPI_Status status;
  Require(MPI_Probe(process, kTag, MPI_COMM_WORLD, &status),
          "Problem receiving from another process\n");
  int length = 0;
  MPI_Get_count(&status, MPI_CHAR, &length);
  std::string bytes(length, '\0');
  Require(MPI_Recv(bytes.data(), length, MPI_CHAR, process, kTag, MPI_COMM_WORLD, &status),
          "Problem receiving from another process\n");
  return bytes;
}

std::string ExchangeWith(int partner, std::string_view bytes) {
  MPI_Request request;
  Require(MPI_Isend(bytes.data(), Count(bytes.size()), MPI_CHAR, partner, kTag, MPI_COMM_WORLD,
                    &request),
          "Problem sending to another process\n");
  std::string theirs = ReceiveFrom(partner);
  MPI_Wait(&request, MPI_STATUS_IGNORE);
  return theirs;
}

}  // namespace kestrel
