#!/usr/bin/env bash
# Builds what has changed and starts the program: ./run.sh [about] [arguments]
set -euo pipefail
cd "$(dirname "$0")"

program=about
if [ "${1:-}" = about ]; then shift; fi

# The packages are looked at again only when the list of them has changed.
if [ ! build/packages -nt tools/setup.sh ]; then
  tools/setup.sh
  mkdir -p build && touch build/packages
fi
if [ ! -f build/build.ninja ]; then
  echo "Building. The first time takes some minutes."
  cmake -S . -B build -G Ninja -DKORVANE_TESTS=OFF >/dev/null
fi
ninja -C build --quiet "$program" | { grep -v "no work to do" || true; }
exec "build/$program" "$@"
