#!/usr/bin/env bash
# Installs what is missing, builds the release, and draws.
set -euo pipefail
here=$(dirname "$(readlink -f "$0")")
usage="usage: ./run.sh [drawing [picture.png [width height]]]"

fail() {
    echo "$1" >&2
    exit "${2:-1}"
}

case ${1-} in
-h | --help)
    echo "$usage"
    exit
    ;;
-*) fail "$usage" 2 ;;
esac
case $# in
0 | 1 | 2 | 4) ;;
*) fail "$usage" 2 ;;
esac
drawing=${1:-$here/examples/samples/shapes.qvx}
[ -e "$drawing" ] || fail "$drawing doesn't exist"
[ ! -d "$drawing" ] || fail "$drawing is a folder, not a drawing"
[ -r "$drawing" ] || fail "$drawing may not be read"

"$here/tools/install_packages.sh"

echo "== Building the release (build/release)"
(cd "$here" && cmake --preset release >/dev/null && cmake --build build/release)

"$here/build/release/bin/render_page" "$drawing" "${2:-$here/build/picture.png}" "${@:3}"
