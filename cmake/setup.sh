# Shell functions that ./run, ./test and .ci/run share. They work from the root of the tree.

say() {
    printf '== %s\n' "$*"
}

# Installs the packages of packages.txt that are missing. Asks dpkg only: quick when nothing is.
install_packages() {
    local wanted missing=() package root=()
    wanted=$(sed 's/#.*//' packages.txt)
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
    "${root[@]}" apt-get update -qq
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive \
        apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
}

# Builds a preset. Its log is shown only when it fails. In CI a warning is an error.
build() {
    local preset=$1 log=build/$1.log strict=OFF
    if [ -n "${CI:-}" ]; then
        strict=ON
    fi
    say "Building ($preset)"
    mkdir -p build
    if ! { cmake --preset "$preset" -DSUITE_WERROR=$strict && cmake --build --preset "$preset"; } >"$log" 2>&1; then
        tail -n 60 "$log"
        return 1
    fi
}
