#!/usr/bin/env bash
# What a change changes: the same input through older code and through the code as it stands here.
#     ./compare.sh [REV] [PART ...]     REV is the newest commit unless given
#     ./compare.sh OLD..NEW [PART ...]  two commits beside each other
# The last line is the number of differences.
set -euo pipefail
cd -P "$(dirname "$0")"
tools/setup.sh >&2
house=$PWD/build-compare
mkdir -p "$house"

# FOLDER TARGET ...
build() {
  grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$1" "$1/build/CMakeCache.txt" || rm -rf "$1/build"
  { [ -f "$1/build/build.ninja" ] || cmake -S "$1" -B "$1/build" -G Ninja -DKORVANE_TESTS=OFF
    ninja -C "$1/build" "${@:2}"; } >"$house/build.log" || { cat "$house/build.log" >&2; exit 1; }
}

# The folder with the code of a commit, built with the program of today.
older() {
  local folder=$house/$1
  if [ ! -d "$folder" ]; then
    echo "Building $1. The first time takes some minutes." >&2
    rm -rf "$house/new" && mkdir "$house/new"
    git archive "$1" | tar -x -C "$house/new"
    rm -rf "$house/new/tools/compare"
    ln -s "$PWD/tools/compare" "$house/new/tools/compare"
    grep -q tools/compare "$house/new/CMakeLists.txt" ||
      echo 'add_subdirectory(tools/compare EXCLUDE_FROM_ALL)' >>"$house/new/CMakeLists.txt"
    mv "$house/new" "$folder"
  fi
  folder=$(realpath "$folder") # a link may lead to a copy that is built already
  CCACHE_BASEDIR=$folder build "$folder" compare
}
commit() { git rev-parse -q --verify --short "$1^{commit}"; }

build "$PWD" compare differences
mapfile -t parts < <(build/tools/compare/compare)
is_part() { printf '%s\n' "${parts[@]##* }" | grep -qxF -- "$1"; }

old=HEAD now=$PWD
if [ $# -gt 0 ] && ! is_part "$1"; then
  old=${1%%..*}
  [[ $1 != *..* ]] || now=$house/$(commit "${1#*..}")
  shift
fi
old=$(commit "$old") || { echo "compare.sh: there is no such commit or part" >&2; exit 2; }
for part in "$@"; do
  is_part "$part" || { echo "compare.sh: there is no part '$part', but:" "${parts[@]##* }" >&2; exit 2; }
done
older "$old"
[ "$now" = "$PWD" ] || older "${now##*/}"

findings=$(mktemp -d)
trap 'rm -rf "$findings"' EXIT
mkdir "$findings/old" "$findings/now"
run() { # SIDE FOLDER PART SLICE
  printf "'%s/build/tools/compare/compare' %s %d '%s' '%s'" \
    "$2" "$3" "$4" "$findings/$1/$3.$4" "$PWD/program"
}
for row in "${parts[@]}"; do
  read -r slices turns part <<<"$row"
  [ $# -eq 0 ] || printf '%s\n' "$@" | grep -qxF -- "$part" || continue
  for ((slice = 0; slice < slices; ++slice)); do
    before=$(run old "$house/$old" "$part" $slice) after=$(run now "$now" "$part" $slice)
    if [ "$turns" = 1 ]; then
      printf '%s\n' "$before" "$after"
    else
      job=true
      for ((turn = 0; turn < turns; ++turn)); do job+=" && $before && $after"; done
      echo "$job"
    fi
  done
done | xargs -d '\n' -P "$(nproc)" -I {} sh -c {} >"$house/run.log" 2>&1 ||
  { echo "compare.sh: a part was stopped from outside, so nothing is compared; see $house/run.log" >&2; exit 2; }

rm -rf "$house/report" && mkdir "$house/report"
build/tools/compare/differences "$findings/old" "$findings/now" "$house/report"
