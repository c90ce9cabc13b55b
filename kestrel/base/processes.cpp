/*
 * Carries sums, texts and messages between the processes through MPI. StartProcesses sets
 * `started` only under a launcher, and without it the collective functions return at once and
 * leave the values as they are. Most operations are started in their non-blocking form and then
 * polled by Finish, so that a waiting process can give its processor away. A failed call becomes a
 * FatalError through Require.
 */
#include "kestrel/base/processes.hpp"

#include <chrono>
#include <cstdlib>
#include <thread>

#include <mpi.h>

namespace kestrel {
namespace {

constexpr int kTag = 0;

// True from a successful MPI_Init until FinishProcesses; it guards the collective calls and the
// way the program ends.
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

// Asks again until the answer is yes. A process that waits for long leaves the processor to those
// that have work, as there may be more processes than processors.
template <class Question>
void WaitFor(Question isDone) {
  using Clock = std::chrono::steady_clock;
  const Clock::time_point start = Clock::now();
  while (!isDone()) {
    const Clock::duration waited = Clock::now() - start;
    // The longer limit is tested first. A wait of 20 microseconds asks again at once, one of 1
    // millisecond yields, and one of 3 milliseconds sleeps between questions.
    if (waited > std::chrono::milliseconds(2)) {
      std::this_thread::sleep_for(std::chrono::microseconds(10));
    } else if (waited > std::chrono::microseconds(50)) {
      std::this_thread::yield();
    }
  }
}

// `request` must be a reference: the call that fills it is itself an argument here, and a copy
// could be taken before that call ran. The buffers of the operation have to stay in place until
// this returns.
void Finish(int result, MPI_Request& request, const char* message) {
  Require(result, message);
  WaitFor([&] {
    int isDone = 0;
    Require(MPI_Test(&request, &isDone, MPI_STATUS_IGNORE), message);
    return isDone != 0;
  });
}

int Count(std::size_t size) {
  // MPI counts are of type int, and this is the largest one; a greater size would not survive the
  // cast.
  if (size > 0x7FFFFFFF) throw FatalError("A message between processes is too long\n");
  return static_cast<int>(size);
}

template <class T>
void Reduce(std::span<T> values, MPI_Datatype type, MPI_Op operation) {
  if (!started) return;
  void* const data = values.data();
  const int count = Count(values.size());
  MPI_Request request{};
  // Process 0 gives and receives in the same buffer. The others only give, so they need no receive
  // buffer and their values stay unchanged.
  Finish(MPI_Ireduce(IsRoot() ? MPI_IN_PLACE : data, IsRoot() ? data : nullptr, count, type,
                     operation, 0, MPI_COMM_WORLD, &request),
         request, "Problem summing over the processes\n");
}

}  // namespace

void StartProcesses(int& argc, char**& argv) {
  if (!WasLaunched()) return;
  Require(MPI_Init(&argc, &argv), "Problem initializing MPI\n");
  // Set before the two queries, so that AbortProcesses goes through MPI even when one of them
  // throws.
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
  // Ends the other processes too; a process that runs alone goes straight to the exit.
  if (started) MPI_Abort(MPI_COMM_WORLD, status);
  std::exit(status);
}

void WaitForAll() {
  if (!started) return;
  MPI_Request request{};
  Finish(MPI_Ibarrier(MPI_COMM_WORLD, &request), request, "Problem at command barrier\n");
}

bool AnyFailed(bool failed) {
  int count = failed ? 1 : 0;
  // Adds up the failures: with two failed processes out of three, each gets 2. A process that runs
  // alone keeps its own 0 or 1.
  SumToAll({&count, 1});
  return count > 0;
}

void Broadcast(std::string& text) {
  if (!started) return;
  constexpr const char* kMessage = "Problem broadcasting command string\n";
  int length = Count(text.size());
  MPI_Request request{};
  // The length goes first, because the others must make room before the text arrives. On process 0
  // the resize changes nothing.
  Finish(MPI_Ibcast(&length, 1, MPI_INT, 0, MPI_COMM_WORLD, &request), request, kMessage);
  text.resize(length);
  Finish(MPI_Ibcast(text.data(), length, MPI_CHAR, 0, MPI_COMM_WORLD, &request), request, kMessage);
}

// The MPI type must match the element type of the span, as MPI sees only an untyped pointer.
void SumToRoot(std::span<int> values) { Reduce(values, MPI_INT, MPI_SUM); }
void SumToRoot(std::span<std::int64_t> values) { Reduce(values, MPI_INT64_T, MPI_SUM); }
void SumToRoot(std::span<double> values) { Reduce(values, MPI_DOUBLE, MPI_SUM); }
void MaxToRoot(std::span<double> values) { Reduce(values, MPI_DOUBLE, MPI_MAX); }

void SumToAll(std::span<int> values) {
  if (!started) return;
  MPI_Request request{};
  Finish(MPI_Iallreduce(MPI_IN_PLACE, values.data(), Count(values.size()), MPI_INT, MPI_SUM,
                        MPI_COMM_WORLD, &request),
         request, "Problem summing over the processes\n");
}

void SendTo(int process, std::string_view bytes) {
  MPI_Request request{};
  Finish(MPI_Isend(bytes.data(), Count(bytes.size()), MPI_CHAR, process, kTag, MPI_COMM_WORLD,
                   &request),
         request, "Problem sending to another process\n");
}

std::string ReceiveFrom(int process) {
  MPI_Status status;
  // The receiver doesn't know the length. It waits until a message is there, without taking it,
  // and reads the length from its status.
  WaitFor([&] {
    int isThere = 0;
    Require(MPI_Iprobe(process, kTag, MPI_COMM_WORLD, &isThere, &status),
            "Problem receiving from another process\n");
    return isThere != 0;
  });
  int length = 0;
  MPI_Get_count(&status, MPI_CHAR, &length);
  std::string bytes(length, '\0');
  // MPI keeps the order of messages with the same sender and tag, so this takes the one just
  // probed, provided that no other thread receives meanwhile.
  Require(MPI_Recv(bytes.data(), length, MPI_CHAR, process, kTag, MPI_COMM_WORLD, &status),
          "Problem receiving from another process\n");
  return bytes;
}

std::string ExchangeWith(int partner, std::string_view bytes) {
  MPI_Request request{};
  // Both partners start sending, then receive, and only then wait for their own message to leave.
  // If each waited for that first, two long messages could block each other forever. `bytes` must
  // stay unchanged until the end.
  const int sending = MPI_Isend(bytes.data(), Count(bytes.size()), MPI_CHAR, partner, kTag,
                                MPI_COMM_WORLD, &request);
  std::string theirs = ReceiveFrom(partner);
  Finish(sending, request, "Problem sending to another process\n");
  return theirs;
}

}  // namespace kestrel
