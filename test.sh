#!/usr/bin/env bash
# Installs what is missing, checks the formatting, builds and runs every test in one ctest run.
# Arguments name the build trees to use: ./test.sh release
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")"

trees=("$@")
[ ${#trees[@]} -gt 0 ] || trees=(release sanitize fuzz)

scripts/install-packages.sh test

find src tests docs \( -name '*.cpp' -o -name '*.h' -o -name '*.c' \) -print0 |
    xargs -0 -r clang-format --dry-run -Werror

for tree in "${trees[@]}"; do
    cmake --preset "$tree" -DCMAKE_COMPILE_WARNING_AS_ERROR=ON >/dev/null
    cmake --build --preset "$tree"
done

mkdir -p build/all
printf 'subdirs(' >build/all/CTestTestfile.cmake
printf '"../%s" ' "${trees[@]}" >>build/all/CTestTestfile.cmake
echo ')' >>build/all/CTestTestfile.cmake

log=build/all/output.txt
code=0
ctest --test-dir build/all -j "$(nproc)" --output-on-failure 2>&1 | tee "$log" || code=$?
# ctest may list other things after the line with the result. So this line is printed again at the end.
grep -E '^[0-9]+% tests passed' "$log" | tail -n 1
exit "$code"
