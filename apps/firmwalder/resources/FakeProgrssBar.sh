#!/bin/sh
# Shows on the console that an installation goes on, until it is stopped or its program is gone.
# Leaves an empty line behind for what comes then, and keeps out of files and pipes.
[ -t 1 ] || exit 0
program=$PPID
trap 'printf "\r\033[K"; exit 0' TERM
while kill -0 "$program" 2>/dev/null; do
    for bar in '=     ' '==    ' '===   ' '====  ' '===== ' '======'; do
        printf '\r[%s] Updating the device' "$bar"
        sleep 0.5
    done
done
