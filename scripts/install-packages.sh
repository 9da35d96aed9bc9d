#!/usr/bin/env bash
# Installs the Debian packages that building and testing need. The one list of them is here.
set -euo pipefail

packages=(
    # building
    g++ cmake ninja-build git python3 ca-certificates
    libicu-dev libssl-dev libxml2-dev libcurl4-openssl-dev libldap-dev zlib1g-dev
    # testing
    clang clang-format clang-tidy libclang-rt-dev llvm libgtest-dev libgmock-dev libbenchmark-dev
    libnss3-tools libxml2-utils openssl slapd qpdf poppler-utils locales
    default-jdk-headless libpdfbox2-java libbcprov-java libbcpkix-java libbcmail-java
)

missing=()
for package in "${packages[@]}"; do
    state=$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null || true)
    [ "$state" = installed ] || missing+=("$package")
done
[ ${#missing[@]} -eq 0 ] && exit 0

elevate=()
if [ "$(id -u)" -ne 0 ]; then
    if ! command -v sudo >/dev/null; then
        echo "These packages are missing, and installing them needs root or sudo:" >&2
        echo "  ${missing[*]}" >&2
        exit 1
    fi
    elevate=(sudo)
fi
echo "Installing: ${missing[*]}"
"${elevate[@]}" apt-get update -qq
"${elevate[@]}" env DEBIAN_FRONTEND=noninteractive \
    apt-get install -y -qq --no-install-recommends "${missing[@]}"
