#!/usr/bin/env bash
# From a fresh machine to an installed build and a first use of it.
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")"

scripts/install-packages.sh

cmake --preset release -DQUILLMARK_TESTS=OFF >/dev/null
cmake --build --preset release
stage=$PWD/build/stage
rm -rf "$stage"
cmake --install build/release --prefix "$stage" >/dev/null

cmake -S docs/example -B build/example -G Ninja -DCMAKE_PREFIX_PATH="$stage" >/dev/null
cmake --build build/example
copy=build/example/README-copy.md
rm -f "$copy"
build/example/copy README.md "$copy"
cmp README.md "$copy"

echo
echo "Built, installed into build/stage and used from a program of its own: QuillMark can read and write" \
    "files and web addresses so far; it can't sign or verify PDF files yet."
