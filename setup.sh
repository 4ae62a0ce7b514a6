# Sourced by run.sh and test.sh: installs the packages that are missing, and builds.
packages=(g++ cmake ninja-build ccache lld pkg-config libgtest-dev
    libepoxy-dev libegl-dev libgl-dev libegl1 libgl1-mesa-dri
    glslang-dev spirv-tools libspirv-cross-c-shared-dev
    libpng-dev libjpeg-dev libfreetype-dev libfontconfig-dev zlib1g-dev libpugixml-dev
    libbullet-dev libsdl2-dev libopenal-dev
    qt6-base-dev qt6-qpa-plugins qt6-wayland libx11-dev
    fonts-liberation fonts-nanum fonts-ipafont-gothic
    xvfb)

# Two at a time would write the same files: who comes second waits until the first has built.
exec 9<.
flock -n 9 || { echo "Another program is being built. This one is next."; flock 9; }

install_packages()
{
    local missing=()
    for package in "${packages[@]}"; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q "install ok installed" || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    echo "Installing: ${missing[*]}"
    local sudo=
    if [ "$(id -u)" -ne 0 ]; then
        sudo=sudo
        command -v sudo >/dev/null || { echo "These packages are missing, and only root can install them: ${missing[*]}" >&2; exit 1; }
    fi
    $sudo apt-get update -qq
    $sudo env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null ||
        { echo "The packages could not be installed." >&2; exit 1; }
}

configure()     # folder, further settings
{
    local folder=$1 output
    shift
    output=$(cmake -S . -B "$folder" -G Ninja "$@" 2>&1) || { echo "$output" >&2; exit 1; }
}

build()     # folder, targets; none: everything
{
    local folder=$1 jobs memory name
    shift
    # What was deleted from the start folder is made anew.
    while read -r _ name; do
        [ -e "$folder/run/$name" ] || rm -f "$folder/data/made"
    done < <(cat "$folder/run/.made" 2>/dev/null)
    # A copied source may keep the time of the original, which is older than the last build.
    [ -z "$(find data -cnewer "$folder/data/made" -print -quit 2>/dev/null)" ] || rm -f "$folder/data/made"
    # A compiler takes up to 400 MB.
    jobs=$(nproc)
    memory=$(awk '/^MemAvailable:/ { print int($2 / 400000) }' /proc/meminfo)
    [ "${memory:-$jobs}" -lt "$jobs" ] && jobs=$((memory > 0 ? memory : 1))
    # Precompiled headers hold paths: nothing is shared between folders. What is compiled while a header changes is not kept.
    export CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_BASEDIR= CCACHE_HASHDIR=1
    ninja -C "$folder" -j "$jobs" "$@" || exit 1
    exec 9<&-
}
