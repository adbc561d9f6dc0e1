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
[ -f build/build.ninja ] || cmake -S . -B build -G Ninja -DKORVANE_TESTS=OFF >/dev/null
ninja -C build --quiet "$program" || exit 1
exec "build/$program" "$@"
