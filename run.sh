#!/usr/bin/env bash
# Builds what has changed and starts the modeller, or the page viewer:
#     ./run.sh [FILE]
#     ./run.sh about [TITLE]
set -euo pipefail
root=$(cd "$(dirname "$0")" && pwd -P)

program=korvane
if [ "${1:-}" = about ]; then program=about; shift; fi

build() {
  cd "$root"
  # What was built in another folder is of no use after a move.
  grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$root" build/CMakeCache.txt || rm -rf build
  # The packages are looked at again only when the list of them has changed.
  if [ ! build/packages -nt tools/setup.sh ]; then
    tools/setup.sh
    mkdir -p build && touch build/packages
  fi
  [ -f build/build.ninja ] || cmake -S . -B build -G Ninja -DKORVANE_TESTS=OFF >/dev/null
  if [ ! -x "build/$program" ]; then
    echo "Building. The first time takes some minutes."
    ninja -C build korvane about # tells how far it is
  fi
  ninja -C build --quiet korvane about | { grep -v "no work to do" || true; }
}
(build)
exec "$root/build/$program" "$@"
