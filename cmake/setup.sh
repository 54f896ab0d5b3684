# Shell functions that ./run, ./test and .ci/run share. They work from the root of the tree.
set -o pipefail  # a build fails through the pipe that shows its progress

say() {
    printf '== %s\n' "$*"
}

# Runs a command, and shows what it printed only when it fails.
quietly() {
    local output
    output=$("$@" 2>&1) || {
        printf '%s\n' "$output"
        return 1
    }
}

# Installs the packages of packages.txt that are missing; `--no-tests` leaves out those that only
# tests need. Asks dpkg only: quick when nothing is.
install_packages() {
    local wanted missing=() package root=()
    wanted=$(sed 's/#.*//' packages.txt)
    if [ "${1:-}" = --no-tests ]; then
        wanted=$(sed '/^# Only tests/,$d; s/#.*//' packages.txt)
    fi
    for package in $wanted; do
        dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null | grep -qx installed ||
            missing+=("$package")
    done
    if [ ${#missing[@]} -eq 0 ]; then
        return
    fi
    say "Installing ${missing[*]}"
    if [ "$(id -u)" -ne 0 ]; then
        root=(sudo)
    fi
    if ! {
        quietly "${root[@]}" apt-get update -qq &&
            quietly "${root[@]}" env DEBIAN_FRONTEND=noninteractive \
                apt-get install -y -qq --no-install-recommends "${missing[@]}"
    }; then
        say "That failed. An administrator can install them with this command:"
        echo "apt-get update && apt-get install --no-install-recommends ${missing[*]}"
        return 1
    fi
}

# Reads Ninja's output and tells how far it is: on one line in a terminal, and with a line every
# 15 seconds elsewhere.
show_progress() {
    local line told=$SECONDS status='^\[([0-9]+)/([0-9]+)\] (Building|Linking|Generating)'
    while IFS= read -r line; do
        if ! [[ $line =~ $status ]]; then
            continue
        elif [ -t 1 ]; then
            printf '\r   %s of %s steps\e[K' "${BASH_REMATCH[1]}" "${BASH_REMATCH[2]}"
        elif ((SECONDS - told >= 15)); then
            printf '   %s of %s steps\n' "${BASH_REMATCH[1]}" "${BASH_REMATCH[2]}"
            told=$SECONDS
        fi
    done
    if [ -t 1 ]; then
        printf '\r\e[K'
    fi
}

# CMake refuses a build folder that was configured elsewhere, as in a checkout that was moved or
# copied. Of such a one only what the maker decided is kept, and the next configuration begins anew.
forget_other_place() {
    local folder=build/$1 cache=build/$1/CMakeCache.txt
    if [ -f "$cache" ] && ! {
        [ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$cache")" -ef . ] &&
            [ "$(sed -n 's/^CMAKE_CACHEFILE_DIR:INTERNAL=//p' "$cache")" -ef "$folder" ]
    }; then
        say "This folder was moved or copied, so it is configured anew"
        sed -i '/^MAKER_/!d' "$cache"
        rm -rf "$folder/CMakeFiles"
    fi
}

# Builds a preset: the targets that follow its name, or everything. The log is shown only when it
# fails. In CI a warning is an error.
build() {
    local preset=$1 targets=("${@:2}") log=build/$1.log strict=OFF
    if [ -n "${CI:-}" ]; then
        strict=ON
    fi
    say "Building ${targets[*]:-everything} ($preset)"
    mkdir -p build
    : >"$log"  # ends here where this user may not write, as after a build by root
    forget_other_place "$preset"
    if ! {
        cmake --preset "$preset" -DSUITE_WERROR=$strict &&
            NINJA_STATUS='[%f/%t] ' cmake --build --preset "$preset" --target "${targets[@]:-all}"
    } 2>&1 | tee "$log" | show_progress; then
        tail -n 60 "$log"
        return 1
    fi
}
