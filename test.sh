#!/usr/bin/env bash
# Installs what is missing, builds with the address and undefined-behaviour sanitizers, checks the
# plan of the house, and runs every test.
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")"

./tools/install_packages.sh libcairo2-dev libgsf-bin libgtest-dev libreoffice-common python3

echo "== Checking that no include climbs the plan of the house"
# A room, and the rooms that it must not include.
up='api|import|scene3d|text|textengine'
fail=0
while read -r room forbidden; do
    [ -d "src/$room" ] || continue
    ! grep -rnE "^#include \"($forbidden)" "src/$room" || fail=1
done <<PLAN
platform   (storage|geometry|engine|raster|styles|model|$up)/
storage    (geometry|engine|raster|styles|model|$up)/
geometry   (storage/(document|services)|engine|raster|styles|model|$up)/
engine     (styles/(gradients|hatches|patterns|arrowheads|effects)|model|$up)/
raster     (styles|model|$up)/
styles     (model|$up)/
model      ($up)/
textengine (storage|geometry|engine|raster|styles|model|api|import|scene3d|text)/
text       (api|import|scene3d)/
import     (api|scene3d)/
scene3d    (api|import|text|textengine)/
PLAN
[ "$fail" = 0 ] || { echo "These includes climb the plan (ARCHITECTURE.md)."; exit 1; }

echo "== Building with sanitizers (build/sanitize)"
cmake --preset sanitize >/dev/null
cmake --build build/sanitize

echo "== Running the tests"
ctest --test-dir build/sanitize --output-on-failure -j"$(nproc)" --timeout 600 "$@"
