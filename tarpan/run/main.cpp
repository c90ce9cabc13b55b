/*
 * Starts the program without a function that starts worker threads.
 */
#include "tarpan/run/run_tarpan.hpp"

int main(int argc, char** argv) { return tarpan::RunTarpan(argc, argv, nullptr); }
