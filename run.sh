#!/usr/bin/env bash
# Installs what is missing, builds the release, and draws: ./run.sh [drawing [picture.png]]
set -euo pipefail
here=$(dirname "$(readlink -f "$0")")

"$here/tools/install_packages.sh"

echo "== Building the release (build/release)"
(cd "$here" && cmake --preset release >/dev/null && cmake --build build/release | tail -n 1)

"$here/build/release/bin/render_page" "${1:-$here/examples/samples/shapes.qvx}" \
    "${2:-$here/build/picture.png}"
