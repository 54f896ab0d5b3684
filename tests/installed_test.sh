#!/usr/bin/env bash
# Installs the build whose folder is given, and tries whether the program finds what came with it.
set -eu
prefix=$(mktemp -d)
trap 'rm -r "$prefix"' EXIT
install() {
    # As the component that everything belongs to: the list of what an administrator installed from
    # this build stays, since the program is removed by it.
    cmake --install "$1" --prefix "$prefix" --component Unspecified >/dev/null
}
install "$1"

# It knows no device without its resources. The demo takes the folder for that of a build.
cp "$1/CMakeCache.txt" "$prefix"
mkdir "$prefix/bin/tests"
cp "$1/bin/tests/disk_service" "$prefix/bin/tests"
"$(dirname "$0")/demo.py" "$prefix" /autorun | grep "Device to update: Wanderer"

# A program that knows no server tells where an administrator sets one.
cp "$1/bin/probe" "$prefix/bin"
HOME=$prefix XDG_CONFIG_HOME=$prefix/home XDG_CONFIG_DIRS=/nowhere "$prefix/bin/probe" http get a |
    grep "$prefix/etc/xdg/brelko.conf"

# A new version leaves the administrator's settings alone. A package that is made on this computer
# has the file all the same.
grep UpdateWebServer "$prefix/etc/xdg/brelko.conf"
echo "PreventCollection = 1" >"$prefix/etc/xdg/brelko.conf"
DESTDIR=$prefix/package install "$1"
install "$1"
[ "$(cat "$prefix/etc/xdg/brelko.conf")" = "PreventCollection = 1" ]
grep UpdateWebServer "$prefix/package$prefix/etc/xdg/brelko.conf"
