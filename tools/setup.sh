#!/usr/bin/env bash
# Installs the Debian packages that building and running need, and only those that are missing.
#   tools/setup.sh          to build and run
#   tools/setup.sh tests    also to run the tests, sanitizers and fuzz targets
#   tools/setup.sh bench    also the libraries that the measurements compare with
set -euo pipefail

packages=(g++ cmake ninja-build ccache pkg-config qt6-base-dev qt6-wayland libx11-dev libopenjp2-7-dev
  libgl-dev libopengl-dev libegl-dev libegl-mesa0 libgl1-mesa-dri libsdl2-dev
  libfreetype-dev libfontconfig-dev zlib1g-dev fonts-dejavu-core fonts-liberation)
for part in "$@"; do
  case "$part" in
    tests) packages+=(libgtest-dev libpng-dev clang libclang-rt-dev) ;;
    bench) packages+=(libpng-dev liblua5.4-dev libopenjp2-tools libgts-dev libbullet-dev libopenmpt-dev libcgal-dev libembree-dev libassimp-dev libmypaint-dev libcal3d12-dev) ;;
    *) echo "setup.sh: unknown part '$part'" >&2; exit 2 ;;
  esac
done

missing=()
for package in "${packages[@]}"; do
  [ "$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
done
[ ${#missing[@]} -gt 0 ] || exit 0

echo "Installing: ${missing[*]}"
as_root=()
if [ "$(id -u)" != 0 ]; then
  command -v sudo >/dev/null || { echo "These packages are missing; install them as root and start again." >&2; exit 1; }
  as_root=(sudo)
fi
"${as_root[@]}" apt-get update -qq
"${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
