include(GoogleTest)
find_package(GTest)
find_package(benchmark)
find_package(X11 REQUIRED)

# Only tests and benchmarks need these: the programs can be built where they are missing.
foreach(library GTest::gtest GTest::gmock GTest::gmock_main benchmark::benchmark_main X11::Xtst)
  if(NOT TARGET ${library})
    add_library(${library} INTERFACE IMPORTED)
  endif()
endforeach()

set(QUILLON_WARNINGS -Wall -Wextra -Wshadow -Wformat=2 -Wnon-virtual-dtor -Woverloaded-virtual -Wvla
                     -Wno-psabi -Werror)

# Off for clang-tidy, which wants each file by itself.
option(QUILLON_JOIN_TESTS "Compile all test files of a component as one" ON)

# add_component(NAME [SOURCES file...] [DEPENDS component...] [LIBRARIES outside-library...]
#               [TESTS file...] [TEST_LIBRARIES library...] [PROGRAMS target...]
#               [BENCHMARKS file...])
#
# A library of one folder. A component without sources has headers only. Its tests become the
# program NAME_test, its benchmarks NAME_bench. PROGRAMS are built before the tests run, which find
# them in the folder that the macro PROGRAM_FOLDER names.
#
# Several test files are compiled as one, since each would read the same headers again: names in the
# unnamed namespaces of one test program must differ.
function(add_component name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" ""
                        "SOURCES;DEPENDS;LIBRARIES;TESTS;TEST_LIBRARIES;PROGRAMS;BENCHMARKS")
  if(arg_UNPARSED_ARGUMENTS)
    message(FATAL_ERROR "add_component(${name}): unknown arguments ${arg_UNPARSED_ARGUMENTS}")
  endif()
  if(arg_SOURCES)
    add_library(${name} STATIC ${arg_SOURCES})
    target_include_directories(${name} PUBLIC "${PROJECT_SOURCE_DIR}")
    target_compile_options(${name} PRIVATE ${QUILLON_WARNINGS} -Wconversion -Wno-sign-conversion)
    target_link_libraries(${name} PUBLIC ${arg_DEPENDS} ${arg_LIBRARIES})
  else()
    add_library(${name} INTERFACE)
    target_include_directories(${name} INTERFACE "${PROJECT_SOURCE_DIR}")
    target_link_libraries(${name} INTERFACE ${arg_DEPENDS} ${arg_LIBRARIES})
  endif()

  if(arg_TESTS)
    set(leaks "suppressions=${PROJECT_SOURCE_DIR}/cmake/leaks.txt:print_suppressions=0")
    add_executable(${name}_test ${arg_TESTS})
    target_compile_options(${name}_test PRIVATE ${QUILLON_WARNINGS} ${QUILLON_TEST_OPTIONS})
    target_link_libraries(${name}_test PRIVATE ${name} ${arg_TEST_LIBRARIES} GTest::gmock_main)
    set_target_properties(${name}_test PROPERTIES UNITY_BUILD ${QUILLON_JOIN_TESTS} RUNTIME_OUTPUT_DIRECTORY
                                                                 "${PROJECT_BINARY_DIR}/tests")
    if(arg_PROGRAMS)
      target_compile_definitions(${name}_test PRIVATE
                                 PROGRAM_FOLDER="${CMAKE_RUNTIME_OUTPUT_DIRECTORY}")
      add_dependencies(${name}_test ${arg_PROGRAMS})
    endif()
    gtest_discover_tests(${name}_test TEST_PREFIX "${name}." TEST_SUFFIX "${QUILLON_TEST_SUFFIX}"
                         DISCOVERY_MODE PRE_TEST NO_PRETTY_VALUES DISCOVERY_TIMEOUT 60
                         TEST_FILTER "-*DISABLED_*"
                         PROPERTIES TIMEOUT 600 ENVIRONMENT "LSAN_OPTIONS=${leaks}")
  endif()

  if(arg_BENCHMARKS)
    add_executable(${name}_bench ${arg_BENCHMARKS})
    target_compile_options(${name}_bench PRIVATE ${QUILLON_WARNINGS})
    target_link_libraries(${name}_bench PRIVATE ${name} benchmark::benchmark_main)
    set_target_properties(${name}_bench PROPERTIES RUNTIME_OUTPUT_DIRECTORY
                                                   "${PROJECT_BINARY_DIR}/benchmarks")
  endif()
endfunction()

add_custom_target(programs)

# add_program(NAME SOURCES file... [DEPENDS component...] [LIBRARIES outside-library...]
#             [DEFINITIONS macro...])
#
# A program of the collection: built into bin/ and installed under its name.
function(add_program name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "SOURCES;DEPENDS;LIBRARIES;DEFINITIONS")
  add_executable(${name} ${arg_SOURCES})
  target_include_directories(${name} PRIVATE "${PROJECT_SOURCE_DIR}")
  target_compile_options(${name} PRIVATE ${QUILLON_WARNINGS} -Wconversion -Wno-sign-conversion)
  target_compile_definitions(${name} PRIVATE ${arg_DEFINITIONS})
  target_link_libraries(${name} PRIVATE ${arg_DEPENDS} ${arg_LIBRARIES})
  add_dependencies(programs ${name})
  install(TARGETS ${name} RUNTIME DESTINATION bin)
endfunction()
