#!/usr/bin/env bash
# Installs the build whose folder is given, and tries whether the program finds what came with it.
set -eu
prefix=$(mktemp -d)
trap 'rm -r "$prefix"' EXIT
cmake --install "$1" --prefix "$prefix" >/dev/null

# It knows no device without its resources.
cp "$1/CMakeCache.txt" "$prefix"  # so that it is taken for a build
"$(dirname "$0")/demo.py" "$prefix" /autorun | grep "Device to update: Wanderer"

# A program that knows no server tells where an administrator sets one.
cp "$1/bin/probe" "$prefix/bin"
HOME=$prefix XDG_CONFIG_HOME=$prefix/home XDG_CONFIG_DIRS=/nowhere "$prefix/bin/probe" http get a |
    grep "$prefix/etc/xdg/brelko.conf"
