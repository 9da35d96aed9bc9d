#!/usr/bin/env bash
# Installs the Debian packages that are missing.
#
#   install-packages.sh run     the packages that quickstart.sh needs
#   install-packages.sh build   the packages for building all programs and libraries (default)
#   install-packages.sh test    all these, and the packages for the tests: servers, a browser, other PDF readers
set -euo pipefail

libraries=(
    g++ cmake ninja-build ca-certificates
    libicu-dev libssl-dev libxml2-dev libcurl4-openssl-dev libldap-dev zlib1g-dev
    pkg-config libfreetype-dev libfontconfig-dev libharfbuzz-dev poppler-data
    libjpeg62-turbo-dev libpng-dev libtiff-dev libopenjp2-7-dev
    fonts-liberation fonts-ipafont-mincho
)
run=("${libraries[@]}" openssl poppler-utils)
build=(
    "${libraries[@]}"
    qt6-base-dev qt6-translations-l10n
    clang libc++-dev libc++abi-dev
    default-jdk-headless
)
test=(
    "${build[@]}" "${run[@]}"
    git python3 ccache binutils
    clang-format clang-tidy libclang-rt-dev llvm libgtest-dev libgmock-dev libbenchmark-dev
    libnss3-tools libxml2-utils slapd qpdf python3-pikepdf mupdf-tools locales
    fonts-noto-cjk fonts-noto-core fonts-urw-base35 fonts-ipafont-gothic fonts-dejavu-core fonts-lohit-deva libharfbuzz-bin
    netpbm img2pdf libjpeg-turbo-progs libtiff-tools libopenjp2-tools jbig2dec
    libgsf-bin file zip unzip
    xvfb xdotool x11-utils
    chromium xdg-utils desktop-file-utils
    libpdfbox2-java libbcprov-java libbcpkix-java libbcmail-java libjaxb-api-java
)

case "${1-build}" in
    run) packages=("${run[@]}") ;;
    build) packages=("${build[@]}") ;;
    test) packages=("${test[@]}") ;;
    *)
        echo "usage: $0 [run|build|test]" >&2
        exit 2
        ;;
esac

missing=()
for package in $(printf '%s\n' "${packages[@]}" | sort -u); do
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
