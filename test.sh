#!/usr/bin/env bash
# Builds and runs all tests, without a display: ./test.sh [--sanitize | --threads] [ctest arguments]
# --sanitize adds the address and undefined-behaviour sanitizers and some seconds of fuzzing.
# --threads runs the tests of the rooms that start threads under the thread sanitizer.
set -euo pipefail
cd -P "$(dirname "$0")"
tools/setup.sh tests

folder=build options=() target=all
if [ "${1:-}" = --sanitize ]; then
  shift
  folder=build-sanitize options=(-DCMAKE_CXX_COMPILER=clang++ -DKORVANE_SANITIZE=ON)
  # The leak checker misjudges the thread-local blocks of loaded drivers, and then crashes itself.
  export ASAN_OPTIONS=detect_leaks=1:intercept_tls_get_addr=0
  export LSAN_OPTIONS=suppressions=$PWD/tests/leaks.txt:print_suppressions=0
  export UBSAN_OPTIONS=print_stacktrace=1
elif [ "${1:-}" = --threads ]; then
  shift
  folder=build-threads options=(-DCMAKE_CXX_COMPILER=clang++ -DKORVANE_THREADS=ON) target=tests/all
  export TSAN_OPTIONS=suppressions=$PWD/tests/races.txt:ignore_noninstrumented_modules=1
fi
grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$PWD" $folder/CMakeCache.txt || rm -rf $folder
grep -qs KORVANE_TESTS:BOOL=ON $folder/CMakeCache.txt ||
  cmake -S . -B $folder -G Ninja -DKORVANE_TESTS=ON "${options[@]}" >/dev/null
ninja -C $folder $target
ctest --test-dir $folder --output-on-failure -j "$(nproc)" "$@"
