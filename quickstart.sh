#!/usr/bin/env bash
# Installs the needed packages, builds QuillMark and signs a PDF file. Another program must call the signature valid.
set -euo pipefail
cd "$(dirname "$(readlink -f "$0")")"

scripts/install-packages.sh run

cmake --preset release -DQUILLMARK_TESTS=OFF -DQUILLMARK_WINDOWS=OFF -DQUILLMARK_JAVA=OFF \
    -DQUILLMARK_FACADE=OFF >/dev/null
cmake --build --preset release
stage=$PWD/build/stage
rm -rf "$stage"
cmake --install build/release --prefix "$stage" >/dev/null

cmake -S docs/example -B build/example -G Ninja -DCMAKE_PREFIX_PATH="$stage" >/dev/null
cmake --build build/example

# Makes a key and a self-signed certificate for the signer, and a certificate store that trusts this certificate.
export LC_ALL=C
work=$PWD/build/quickstart
rm -rf "$work"
export XDG_CONFIG_HOME=$work/config XDG_DATA_HOME=$work/data QUILLMARK_STORE=$work/store
mkdir -p "$QUILLMARK_STORE/ROOT"
password=quickstart
openssl req -x509 -newkey rsa:2048 -nodes -subj "/CN=QuillMark Quickstart" -days 365 \
    -keyout "$work/key.pem" -out "$work/certificate.pem" 2>/dev/null
openssl pkcs12 -export -inkey "$work/key.pem" -in "$work/certificate.pem" -passout "pass:$password" \
    -out "$work/signer.p12"
fingerprint=$(openssl x509 -in "$work/certificate.pem" -noout -fingerprint -sha1 | sed 's/.*=//; s/://g')
openssl x509 -in "$work/certificate.pem" -outform DER -out "$QUILLMARK_STORE/ROOT/$fingerprint.crt"

wyncmd=$stage/bin/WynCmd
sign=(-sign -addnew Signature1 -sf Signature1 1 300 60 540 130 -sign-type n256 -ap-type wgt -graphic-type name
    -sign-flag trust -p12-file "$password $work/signer.p12")
cp docs/example/sample.pdf "$work/sample.pdf"
"$wyncmd" "${sign[@]}" -in "$work/sample.pdf" -out "$work/signed.pdf"

build/example/sign "$work/signer.p12" "$password" "$work/sample.pdf" "$work/example.pdf"

echo
echo "What WynCmd says about the signed file:"
"$wyncmd" -verify -all -vrfy-flag trust -in "$work/signed.pdf" | tee "$work/wyncmd.txt"
echo
echo "What pdfsig, an independent reader, says:"
pdfsig -nocert "$work/signed.pdf" | tee "$work/pdfsig.txt"
for verdict in 'wyncmd.txt:Verify [1] : Valid.' 'wyncmd.txt:Certificates [1] : Valid.' \
    'pdfsig.txt:Signature is Valid.' 'pdfsig.txt:Total document signed'; do
    grep -qF "${verdict#*:}" "$work/${verdict%%:*}" || {
        echo "The signature is not valid: \"${verdict#*:}\" is missing." >&2
        exit 1
    }
done

cat <<END

Built and installed into build/stage. In build/quickstart are

  certificate.pem  the signer's certificate (with its key in signer.p12, password "$password")
  sample.pdf       a document
  signed.pdf       the same, signed and valid

To sign and to verify a file of your own:

  $(printf '%q ' env QUILLMARK_STORE="$QUILLMARK_STORE" "$wyncmd" "${sign[@]}")-in YOURS.pdf -out SIGNED.pdf
  $(printf '%q ' env QUILLMARK_STORE="$QUILLMARK_STORE" "$wyncmd" -verify -all -vrfy-flag trust)-in SIGNED.pdf

docs/commandLine.md tells more.
END
