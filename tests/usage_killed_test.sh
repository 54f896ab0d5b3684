#!/bin/sh
# Usage records outlive a program that is killed while it writes them. Takes the build folder.
set -eu

probe=$1/bin/probe
home=$(mktemp -d)
trap 'rm -rf "$home"' EXIT
export HOME="$home" XDG_CONFIG_HOME="$home" XDG_CACHE_HOME="$home" XDG_DATA_HOME="$home"

answer() {
    printf '%s\n' "journal open $("$probe" where usage)" "journal run '$1'" | "$probe" - | sed -n 3p
}

"$probe" usage event first >"$home/answers"
for delay in 0.3 0.5 0.7; do
    yes 'usage event again' | "$probe" - >>"$home/answers" &
    sleep $delay
    kill -9 $!
    wait $! || true
    test "$(answer 'pragma integrity_check')" = ok
    test "$(answer 'select count(*) from usage_history')" -ge "$(grep -c ok "$home/answers")"
done
