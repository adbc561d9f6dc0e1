# A room is one folder below src/ and one static library.
#
# Headers are included by the room's path: #include "core/object.h". Each room has an
# include root of its own, which holds a link to that room and nothing else, so a header
# of a room that is not linked cannot be found: a wrong arrow does not compile.
#
# A room in the folder of another is reached through the other's link too; there the linker
# refuses a wrong arrow.
#
#   korvane_room(formats/images USES formats/compression LIBRARIES openjp2)
function(korvane_room room)
  cmake_parse_arguments(ROOM "" "" "USES;LIBRARIES" ${ARGN})
  string(REPLACE "/" "_" name ${room})
  set(library korvane_${name})

  set(include_root ${PROJECT_BINARY_DIR}/rooms/${name})
  get_filename_component(parent ${include_root}/${room} DIRECTORY)
  file(MAKE_DIRECTORY ${parent})
  file(CREATE_LINK ${PROJECT_SOURCE_DIR}/src/${room} ${include_root}/${room} SYMBOLIC)

  korvane_sources(sources ${PROJECT_SOURCE_DIR}/src/${room})
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$") # the entry of a program, not of its library
  add_library(${library} STATIC ${sources})
  target_include_directories(${library} PUBLIC ${include_root})
  target_compile_features(${library} PUBLIC cxx_std_20) # also for a game that uses the room
  target_link_libraries(${library} PRIVATE ${ROOM_LIBRARIES})
  _korvane_link(${library} PUBLIC ${ROOM_USES})
  if(NOT room MATCHES "^platform") # Qt and SDL bring options of their own
    target_precompile_headers(${library} REUSE_FROM room_headers)
  endif()
endfunction()

function(_korvane_link target visibility)
  foreach(room ${ARGN})
    string(REPLACE "/" "_" name ${room})
    target_link_libraries(${target} ${visibility} korvane_${name})
  endforeach()
endfunction()

# The test program of one room: every .cpp in tests/<room>/, one ctest entry a test.
# The small files beside them are found by support/fixtures.h.
# THREADS marks a room that starts threads: the thread sanitizer's build makes only these.
function(korvane_tests room)
  cmake_parse_arguments(TEST "THREADS" "" "USES;LIBRARIES" ${ARGN})
  if(KORVANE_THREADS AND NOT TEST_THREADS)
    return()
  endif()
  string(REPLACE "/" "_" name ${room})
  korvane_sources(sources ${PROJECT_SOURCE_DIR}/tests/${room})
  # The one file that names the folder, so that the others are alike in every clone, and ccache finds them.
  set(fixtures ${PROJECT_BINARY_DIR}/fixtures/${name}.cpp)
  file(CONFIGURE OUTPUT ${fixtures} CONTENT [[#include "support/fixtures.h"
std::string fixture(const std::string& path) { return R"path(@PROJECT_SOURCE_DIR@/tests/@room@/)path" + path; }
]] @ONLY)
  add_executable(test_${name} ${sources} ${fixtures} ${PROJECT_SOURCE_DIR}/tests/main.cpp)
  target_include_directories(test_${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests) # for support/
  target_link_libraries(test_${name} PRIVATE GTest::gtest ${TEST_LIBRARIES})
  _korvane_link(test_${name} PRIVATE ${room} ${TEST_USES})
  if(Qt6::Widgets IN_LIST TEST_LIBRARIES)
    target_precompile_headers(test_${name} REUSE_FROM window_test_headers)
  else()
    target_precompile_headers(test_${name} REUSE_FROM test_headers)
  endif()
  gtest_discover_tests(test_${name} TEST_PREFIX "${room}: " DISCOVERY_MODE PRE_TEST
    PROPERTIES TIMEOUT 300)
endfunction()

# A fuzz target: tests/fuzz/<name>.cpp with LLVMFuzzerTestOneInput. Only clang's sanitizer
# build makes it; ctest runs each for some seconds, by hand it runs as long as one likes.
function(korvane_fuzz name)
  cmake_parse_arguments(FUZZ "" "" "USES" ${ARGN})
  if(NOT KORVANE_SANITIZE)
    return()
  endif()
  add_executable(fuzz_${name} ${PROJECT_SOURCE_DIR}/tests/fuzz/${name}.cpp)
  target_link_options(fuzz_${name} PRIVATE -fsanitize=fuzzer)
  _korvane_link(fuzz_${name} PRIVATE ${FUZZ_USES})
  set(corpus ${PROJECT_BINARY_DIR}/corpus/${name})
  file(MAKE_DIRECTORY ${corpus})
  set(seeds)
  if(IS_DIRECTORY ${PROJECT_SOURCE_DIR}/tests/fuzz/seeds/${name})
    set(seeds ${PROJECT_SOURCE_DIR}/tests/fuzz/seeds/${name})
  endif()
  add_test(NAME "fuzz: ${name}"
    COMMAND fuzz_${name} -max_total_time=10 -timeout=10 -rss_limit_mb=2048 -print_final_stats=0
            -verbosity=0 -artifact_prefix=${PROJECT_BINARY_DIR}/ ${corpus} ${seeds})
endfunction()
