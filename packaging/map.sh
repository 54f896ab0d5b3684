#!/bin/sh
# Draws map.png: two ways from a house in a made-up town to the tea room on the hill, by car and on
# foot. Needs the package pngquant, and `probe`, whose path may be given.
set -eu
cd "$(dirname "$0")/.."
probe=${1:-build/release/bin/probe}
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT

export XDG_DATA_HOME="$folder" QT_QPA_PLATFORM=offscreen
"$probe" - <<END
map make tests/maps/coast.txt $folder/Brelko/Maps
data do insert House -0.00204,-0.00920
data do insert 'Tea room' 0.00107,0.00807
data do route Drive House 'Tea room'
data do route Walk House 'Tea room'
data do follow Drive 2949121 1
data do follow Walk 2949121 3
data do color Walk 13
data save $folder/trips
draw map 2949121 0,0 430 960 540 $folder/map.png 0 $folder/trips
END
pngquant --speed 1 --strip --force --output packaging/map.png 256 "$folder/map.png"
