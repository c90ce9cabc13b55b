/*
 * Runs the analysis that the command line asks for and turns the exceptions it catches into an
 * exit status.
 */
#include <exception>
#include <new>

#include "sorrel/base/console.hpp"
#include "sorrel/options/command_line.hpp"
#include "sorrel/run/analysis.hpp"

int main(int argc, char** argv) {
  using sorrel::RunEnd;
  try {
    AnalyseDataSets(*sorrel::Get_Input(argc, argv));
    return 0;
  } catch (const RunEnd& end) {
    return ReportRunEnd(end);
  } catch (const std::bad_alloc&) {
    // Stands before the handler of std::exception, which would otherwise take this one too.
    return ReportRunEnd(RunEnd(RunEnd::Kind::kWaitForKey, "\n. Err: low memory\n"));
  } catch (const std::exception& error) {
    return ReportRunEnd(
        RunEnd(RunEnd::Kind::kPlain, std::string("\n. Err: ") + error.what() + "\n"));
  }
}
