#!/usr/bin/env bash
# Installs the Debian packages that the build needs and that are missing, through sudo when the
# caller isn't root. Further packages are named as arguments.
set -euo pipefail

packages=(g++ cmake ninja-build pkg-config libpixman-1-dev libfreetype-dev libfontconfig-dev
          zlib1g-dev libpng-dev fonts-liberation fonts-dejavu-core "$@")
missing=()
for package in "${packages[@]}"; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' ||
        missing+=("$package")
done
[ "${#missing[@]}" -gt 0 ] || exit 0

echo "== Installing ${missing[*]}"
root=()
[ "$(id -u)" = 0 ] || root=(sudo)
"${root[@]}" apt-get update -qq
"${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
    "${missing[@]}" >/dev/null
