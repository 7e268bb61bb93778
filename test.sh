#!/usr/bin/env bash
# Installs what is missing, builds with the address and undefined-behaviour sanitizers, checks the
# plan of the house, and runs every test.
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")"

./tools/install_packages.sh libcairo2-dev libgsf-bin libgtest-dev libreoffice-common locales python3

echo "== Checking that no include climbs the plan of the house"
# Each room, and the rooms below it that it may include.
fail=0
while read -r room below; do
    ! grep -rnE '^#include "' "src/$room" | grep -vE "\"(qvxplatform\.h|qvxrdr32\.h|($room${below:+|$below})/.*)\"" || fail=1
done <<PLAN
platform
resources
storage    platform
geometry   platform|storage/stream
colour     platform|storage|geometry
raster     platform|storage|geometry|colour
engine     platform|storage|geometry|colour|raster
styles     platform|storage|geometry|colour|raster|engine
model      platform|storage|geometry|colour|raster|engine|styles|resources
textengine platform
text       platform|storage|geometry|colour|raster|engine|styles|model|textengine
import     platform|storage|geometry|colour|raster|engine|styles|model|textengine|text
scene3d    platform|storage|geometry|colour|raster|engine|styles|model
api        [a-z0-9]*
PLAN
[ "$fail" = 0 ] || { echo "These includes climb the plan (ARCHITECTURE.md)."; exit 1; }

echo "== Building with sanitizers (build/sanitize)"
cmake --preset sanitize >/dev/null
cmake --build build/sanitize

echo "== Running the tests"
ctest --test-dir build/sanitize --output-on-failure -j"$(nproc)" --timeout 600 "$@"
