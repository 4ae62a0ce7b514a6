#!/usr/bin/env bash
# ./test.sh [--sanitize] [ctest arguments]: builds everything and runs every test.
set -u
cd "$(dirname "$0")"
. ./setup.sh
install_packages

folder=build
settings=()
if [ "${1:-}" = --sanitize ]; then
    shift
    folder=build-sanitize
    settings=(-DTW_SANITIZE=ON)
fi
configure $folder "${settings[@]}"
build $folder

# Tests need no screen, graphics card or sound card, and leave the user's settings alone.
export TARNWELL_UNATTENDED=1 LIBGL_ALWAYS_SOFTWARE=1
TARNWELL_HOME=$(mktemp -d)
export TARNWELL_HOME
trap 'rm -rf "$TARNWELL_HOME"' EXIT
ctest --test-dir $folder --output-on-failure -j"$(nproc)" "$@"
