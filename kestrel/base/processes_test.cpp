/*
 * Checks the functions once in a process that runs alone and once among three real processes. For
 * the second case the test program starts itself again under mpirun, where each process runs the
 * disabled test and must go through the collective calls in the same order.
 */
#include "kestrel/base/processes.hpp"

#include <array>

#include <gtest/gtest.h>

#include "common/format.hpp"
#include "common/testing/program_test.hpp"

namespace kestrel {
namespace {

TEST(Processes, OneProcessTalksToNobody) {
  std::string text = "line";
  Broadcast(text);
  std::array<double, 1> values = {1.5};
  SumToRoot(values);
  WaitForAll();
  EXPECT_TRUE(IsRoot());
  EXPECT_EQ(text, "line");
  EXPECT_EQ(values[0], 1.5);
  EXPECT_TRUE(AnyFailed(true));
  EXPECT_FALSE(AnyFailed(false));
}

// Runs on each of the three processes that the next test starts.
TEST(Processes, DISABLED_Member) {
  int argc = 0;
  char** argv = nullptr;
  StartProcesses(argc, argv);
  const int id = processes.proc_id;
  // The sums and the pairing below count on exactly three processes.
  ASSERT_EQ(processes.num_procs, 3);

  std::string text = id == 0 ? std::string("from the root") : "";
  Broadcast(text);
  EXPECT_EQ(text, "from the root");

  std::array<int, 2> values = {1, id};
  SumToRoot(values);
  // Process 0 gets 1 + 1 + 1 and 0 + 1 + 2, both 3; the others keep what they gave.
  EXPECT_EQ(values, id == 0 ? (std::array{3, 3}) : (std::array{1, id}));

  EXPECT_TRUE(AnyFailed(id == 2));
  EXPECT_FALSE(AnyFailed(false));

  if (id != 0) {
    const std::string greeting = common::Format("hello %d", id);
    // 3 - id pairs process 1 with process 2, and both send at the same time.
    EXPECT_EQ(ExchangeWith(3 - id, greeting), common::Format("hello %d", 3 - id));
  }
  if (id == 1) SendTo(0, std::string(100'000, 'x'));
  if (id == 0) {
    EXPECT_EQ(ReceiveFrom(1), std::string(100'000, 'x'));
  }
  FinishProcesses();
}

using ProcessesTest = common::ProgramTest;

TEST_F(ProcessesTest, ExchangeMessages) {
  const std::string self = std::filesystem::read_symlink("/proc/self/exe");
  const common::Outcome run =
      Run({"mpirun", "--oversubscribe", "-np", "3", self, "--gtest_also_run_disabled_tests",
           "--gtest_filter=Processes.DISABLED_Member"},
          "",
          {"OMPI_ALLOW_RUN_AS_ROOT=1", "OMPI_ALLOW_RUN_AS_ROOT_CONFIRM=1",
           "ASAN_OPTIONS=detect_leaks=0"});
  EXPECT_EQ(run.status, 0) << run.output << run.errors;
}

}  // namespace
}  // namespace kestrel
