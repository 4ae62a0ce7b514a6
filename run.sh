#!/usr/bin/env bash
# ./run.sh [PROGRAM [argument ...]]: builds what changed and starts the program; without a name, the game.
set -u
start=$PWD
cd "$(dirname "$0")"
root=$PWD
. ./setup.sh
install_packages
build build

name=${1:-Quillmarrow}
[ $# -gt 0 ] && shift
program=$(ls -p build/bin | grep -ixF -e "$name")   # in any letter case
if [ -z "$program" ]; then
    echo "There is no program $name. There are:" >&2
    ls -p build/bin | grep -vxE '.*_(test|bench)|makedata|.*/' >&2
    exit 1
fi
# Files are named as seen from where the user stands; the program starts beside its data.
arguments=()
for argument in "$@"; do
    [ -e "$start/$argument" ] && [ "${argument#/}" = "$argument" ] && argument=$start/$argument
    arguments+=("$argument")
done
mkdir -p build/run
cd build/run
exec "$root/build/bin/$program" "${arguments[@]}"
