#!/bin/sh
# Tells the user of an error: program, version, part number, source file, line, details.
message="$1 $2 ($3) has come upon an error in $4, line $5.

$6"
if [ -n "$DISPLAY$WAYLAND_DISPLAY" ]; then
    if command -v zenity >/dev/null; then
        exec zenity --error --no-markup --title="$1" --text="$message"
    elif command -v kdialog >/dev/null; then
        exec kdialog --title "$1" --error "$message"
    elif command -v xmessage >/dev/null; then
        exec xmessage -center "$message"
    fi
fi
printf '%s\n' "$message" >&2
