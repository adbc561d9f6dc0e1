#!/usr/bin/env bash
# Measures ours beside the library one would pick instead, in one run: ./bench.sh [GROUP ...]
set -euo pipefail
cd -P "$(dirname "$0")"
tools/setup.sh bench
grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$PWD" build-bench/CMakeCache.txt || rm -rf build-bench
[ -f build-bench/build.ninja ] || cmake -S . -B build-bench -G Ninja -DKORVANE_BENCH=ON -DKORVANE_TESTS=OFF >/dev/null
ninja -C build-bench bench
exec build-bench/bench/bench "$@"
