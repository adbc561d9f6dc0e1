#!/usr/bin/env bash
# Builds what has changed and starts the modeller, or the page viewer:
#     ./run.sh [FILE]
#     ./run.sh about [TITLE]
set -euo pipefail
root=$(cd "$(dirname "$0")" && pwd)

program=korvane
if [ "${1:-}" = about ]; then program=about; shift; fi

build() {
  cd "$root"
  # The packages are looked at again only when the list of them has changed.
  if [ ! build/packages -nt tools/setup.sh ]; then
    tools/setup.sh
    mkdir -p build && touch build/packages
  fi
  if [ ! -f build/build.ninja ]; then
    echo "Building. The first time takes some minutes."
    cmake -S . -B build -G Ninja -DKORVANE_TESTS=OFF >/dev/null
  fi
  ninja -C build --quiet korvane about | { grep -v "no work to do" || true; }
}
(build)
exec "$root/build/$program" "$@"
