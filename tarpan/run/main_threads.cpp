/*
 * Starts the program and passes startPthreads on for the worker threads.
 */
#include "tarpan/run/run_tarpan.hpp"
#include "tarpan/threads/worker_threads.hpp"

int main(int argc, char** argv) { return tarpan::RunTarpan(argc, argv, tarpan::startPthreads); }
