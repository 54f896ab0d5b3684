#!/bin/sh
# Shows on the console that an installation goes on, until it is stopped or its program is gone.
program=$PPID
while kill -0 "$program" 2>/dev/null; do
    for bar in '=     ' '==    ' '===   ' '====  ' '===== ' '======'; do
        printf '\r[%s] Updating the device' "$bar"
        sleep 0.5
    done
done
