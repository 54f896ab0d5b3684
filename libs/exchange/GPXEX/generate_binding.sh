#!/usr/bin/env bash
# Generates the binding of a schema into the current folder: generate_binding.sh SCHEMA COMMAND...
# The schema compiler aborts below a folder with a letter outside ASCII, so it works in another one.
set -eu
results=$PWD
schema=$1
work=$(mktemp -d /tmp/binding-XXXXXX)
trap 'rm -r "$work"' EXIT
cp "$schema" "$work"
cd "$work"
"${@:2}" "$schema"
mv ./*.h ./*.inc "$results"
