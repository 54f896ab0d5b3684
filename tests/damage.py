#!/usr/bin/env python3
"""Tries new damage on every reader of outside files, for as long as you like.

    tests/damage.py build/asan SECONDS [WORD...]

Each test that damages files runs that long, as many at once as there are processors. With words,
only those run whose names contain one. Build with the sanitizers first. README.md tells how to try
a bad copy again.
"""

import collections
import concurrent.futures
import json
import os
import re
import subprocess
import sys

COPIES = re.compile(r"(\d+) damaged copies from DAMAGE_SEED")
BAD_COPY = re.compile(r"DAMAGE_SEED=\d+$", re.MULTILINE)
FINDINGS = re.compile(r"DAMAGE_SEED=\d+$|Failure$|[Aa]ctual: |ERROR: |runtime error: ")
MOST_FINDINGS = 20

Result = collections.namedtuple("Result", "status output copies")


def tests_that_damage(build):
    """Their commands, by name."""
    listed = subprocess.run(
        ["ctest", "--test-dir", build, "-L", "damage", "--show-only=json-v1"],
        stdout=subprocess.PIPE,
        check=True,
    )
    tests = json.loads(listed.stdout)["tests"]
    of_the_helper_itself = "DamagedInput."
    return {
        test["name"]: test["command"]
        for test in tests
        if not test["name"].startswith(of_the_helper_itself)
    }


def run(command, seconds_a_file):
    """The copies are counted file by file."""
    done = subprocess.run(
        command,
        env={**os.environ, "DAMAGE_SECONDS": str(seconds_a_file)},
        stdout=subprocess.PIPE,
        stderr=subprocess.STDOUT,
    )
    output = done.stdout.decode(errors="replace")
    return Result(done.returncode, output, [int(count) for count in COPIES.findall(output)])


def damage(name, command, seconds):
    """Tells what it found. True when all copies were survived. Skips tests that damage nothing."""
    attempt = run(command, 0)  # may miss what a test expects of all copies together
    if attempt.status == 0 and not attempt.copies:
        return True
    found = BAD_COPY.search(attempt.output)
    result = attempt if found else run(command, seconds / max(len(attempt.copies), 1))
    print(f"{name}: {sum(result.copies)} damaged copies, status {result.status}", flush=True)
    if result.status != 0:
        lines = result.output.splitlines()
        findings = [line for line in lines if FINDINGS.search(line)] or lines
        print("\n".join(f"    {line}" for line in findings[-MOST_FINDINGS:]), flush=True)
    return result.status == 0


def main():
    build, seconds, *words = sys.argv[1:]
    with concurrent.futures.ThreadPoolExecutor(os.cpu_count()) as pool:
        runs = [
            pool.submit(damage, name, command, float(seconds))
            for name, command in tests_that_damage(build).items()
            if not words or any(word in name for word in words)
        ]
        if not runs:
            sys.exit("No such tests; are they built?")
        sys.exit(not all([run.result() for run in runs]))


if __name__ == "__main__":
    main()
