/*
 * Hands the arguments to RunMarram and turns an exception that escapes it into a message and exit
 * status 1.
 */
#include <cstdio>
#include <exception>
#include <string>
#include <vector>

#include "marram/program/driver.hpp"

int main(int argc, char** argv) try {
  return marram::RunMarram(std::vector<std::string>(argv, argv + argc));
} catch (const std::exception& error) {
  std::printf("%s...exiting Marram\n", error.what());
  return 1;
}
