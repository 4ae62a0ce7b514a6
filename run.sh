#!/usr/bin/env bash
# ./run.sh [PROGRAM [argument ...]]: builds what the program needs and starts it; without a name, the game.
set -u
start=$PWD
cd "$(dirname "$0")"
root=$PWD
. ./setup.sh
install_packages
configure build

name=${1:-Quillmarrow}
[ $# -gt 0 ] && shift
programs=$(ninja -C build -t targets all | sed -nE 's|^bin/([^/:]+): CXX_EXECUTABLE.*|\1|p' | grep -vxE '.*_(test|bench)|makedata')
program=$(grep -ixF -e "$name" <<<"$programs")   # in any letter case
if [ -z "$program" ]; then
    echo "There is no program $name. There are:" >&2
    echo "$programs" >&2
    exit 1
fi
build build "$program" data

mkdir -p build/run
cd build/run
# Files are named as seen from where the user stands, unless only the start folder has them, in any letter case.
# From here, data/... is the start folder's: what the tools save and the pages name.
arguments=()
for argument in "${@#./}"; do
    if [[ $argument != [/-]* ]] && { [ "$start" != "$root" ] && [ -e "$start/$argument" ] || [ -z "$(find . -ipath "./${argument%/}" -print -quit)" ]; }; then
        argument=$start/$argument
    fi
    arguments+=("$argument")
done
exec "$root/build/bin/$program" "${arguments[@]}"
