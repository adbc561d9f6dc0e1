#!/usr/bin/env bash
# Measures ours beside the library one would pick instead, in one run: ./bench.sh [GROUP ...]
set -euo pipefail
cd -P "$(dirname "$0")"
tools/setup.sh bench >&2
grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$PWD" build-bench/CMakeCache.txt || rm -rf build-bench
[ -f build-bench/build.ninja ] || cmake -S . -B build-bench -G Ninja -DKORVANE_BENCH=ON -DKORVANE_TESTS=OFF >/dev/null
groups=("$@")
[ $# -gt 0 ] || mapfile -t groups < <(sed -n 's/^korvane_bench(\([a-z0-9_]*\).*/\1/p' bench/CMakeLists.txt)
for group in "${groups[@]}"; do
  [ -f "bench/$group.cpp" ] || { echo "bench.sh: there is no group '$group'" >&2; exit 2; }
done
ninja -C build-bench "${groups[@]/#/bench_}" >build-bench/build.log || { cat build-bench/build.log >&2; exit 1; }
for group in "${groups[@]}"; do "build-bench/bench/bench_$group"; done
