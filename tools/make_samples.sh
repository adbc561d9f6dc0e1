#!/bin/sh
# Writes the sample scenes into program/Data/Samples. Run ./run.sh or ./test.sh once before.
set -eu
cd "$(dirname "$0")/.."
cmake --build build --target make_samples

# The modeller writes settings and backups into its folder, so it gets a copy.
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cp -r program/. "$folder"
rm -rf "$folder/korvane.cfg" "$folder/Ad"
cp -r tools/games "$folder"
tools/make_sounds.py
samples=$PWD/program/Data/Samples
maker=$PWD/build/make_samples
mkdir -p "$samples"
cd "$folder"
KORVANE_FOLDER=$folder QT_QPA_PLATFORM=offscreen "$maker" "$samples"
cp furniture.png furniture.3d "$samples"
