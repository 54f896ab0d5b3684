#!/usr/bin/env python3
"""Runs the benchmarks and prints, as Markdown, how we compare with others on the same work.

    tests/benchmarks.py build/release [WORD...]

With words, only programs run whose names contain one. `./bench` builds them first. Both sides of a
line are measured in one run of the program; a busy machine disturbs both, but not always alike.
"""

import json
import os
import pathlib
import re
import subprocess
import sys
import tempfile
import typing

TESTS = pathlib.Path(__file__).resolve().parent


class Entry(typing.NamedTuple):
    """Our time for some work beside another one; both are names that the program prints."""

    work: str
    ours: str
    peer: str  # empty if it is less of the same work
    other: str
    most: float  # the ratio that we allow ourselves


def read_entries():
    """The entries of benchmarks.txt, by program."""
    programs = {}
    for line in (TESTS / "benchmarks.txt").read_text().splitlines():
        if line.startswith("    "):
            cells = [cell.strip() for cell in line.split("|")]
            if len(cells) == 4:
                cells.insert(2, "")
            entry = Entry(*cells[:4], most=float(cells[4] or "inf"))
            programs[program].append(entry)
        elif line and not line.startswith("#"):
            program = line
            programs[program] = []
    return programs


# How a program is started that needs more than its name.
COMMANDS = {
    "download_benchmark": [TESTS / "download_benchmark.py", "BIN/probe"],
    "mtp_benchmark": ["BIN/tests/mtp_device", "FOLDER/script", "/dev/null", "BIN/mtp_benchmark"],
}
MTP_SCRIPT = "storage 1 4 card Card\n"

MILLISECONDS = {"ns": 1e-6, "us": 1e-3, "ms": 1, "s": 1000}
SETTINGS = re.compile(r"/(iterations|repeats|min_time|threads):[^/]*|/(real|manual|process)_time")


def reported_times(report):
    """Google Benchmark's measurements by name: by the clock where a benchmark asks for that, else the
    processor's. The fastest repetition counts. A program may also report megabytes of memory."""
    times = {}
    for run in json.loads(report)["benchmarks"]:
        if run["run_type"] != "iteration" or run.get("error_occurred"):
            continue
        by_clock = run["name"].endswith(("/real_time", "/manual_time"))
        name = SETTINGS.sub("", run["name"])
        time = run["real_time" if by_clock else "cpu_time"] * MILLISECONDS[run["time_unit"]]
        times[name] = min(time, times.get(name, time))
        if "peak_MB" in run:
            times[f"{name} memory"] = run["peak_MB"]
    return times


def measure(binaries, program):
    """Milliseconds by name."""
    with tempfile.TemporaryDirectory() as folder:
        (pathlib.Path(folder) / "script").write_text(MTP_SCRIPT)
        command = [
            str(word).replace("BIN", str(binaries)).replace("FOLDER", folder)
            for word in COMMANDS.get(program, [f"BIN/{program}"])
        ]
        report = pathlib.Path(folder) / "report.json"
        environment = {
            **os.environ,
            "BENCHMARK_OUT": str(report),
            "BENCHMARK_OUT_FORMAT": "json",
            "BENCHMARK_REPETITIONS": "3",  # for those that don't set their own number
            "QT_QPA_PLATFORM": "offscreen",
        }
        printed = subprocess.run(
            command, env=environment, stdout=subprocess.PIPE, stderr=subprocess.PIPE, text=True
        )
        if printed.returncode != 0:
            raise RuntimeError(printed.stderr.strip()[-1000:] or f"status {printed.returncode}")
        if report.exists():
            return reported_times(report.read_text())
        return {
            name: float(time)
            for name, time in re.findall(r"^(.+): (\S+) ms$", printed.stdout, re.MULTILINE)
        }


def time_text(milliseconds):
    for unit, size in (("s", 1000), ("ms", 1), ("µs", 1e-3)):
        if milliseconds >= size:
            return f"{milliseconds / size:.3g} {unit}"
    return f"{milliseconds * 1e6:.3g} ns"


def memory_text(megabytes):
    return f"{megabytes:.3g} MB"


def machine():
    memory = re.search(r"MemTotal:\s+(\d+)", pathlib.Path("/proc/meminfo").read_text())
    return f"{os.cpu_count()} processors and {int(memory[1]) / 1e6:.0f} GB of memory"


def print_table(columns, rows):
    print("|" + "|".join(f" {column} " for column in columns) + "|")
    print("|" + "---|" * len(columns))
    for cells in rows:
        print("|" + "|".join(f" {cell} " for cell in cells) + "|")


def row(entry, times):
    ours, other = times[entry.ours], times[entry.other]
    size_text = memory_text if entry.ours.endswith(" memory") else time_text
    ratio = f"{ours / other:.2f}"
    if ours / other > entry.most:
        ratio = f"**{ratio}**"
    most = "" if entry.most == float("inf") else f"{entry.most:g}"
    if not entry.peer:
        return entry.work, ratio, most
    return entry.work, size_text(ours), entry.peer, size_text(other), ratio, most


def main():
    binaries = pathlib.Path(sys.argv[1]).resolve() / "bin"
    words = sys.argv[2:] or [""]
    comparisons, growths = [], []
    programs = read_entries()
    unlisted = {path.name for path in binaries.glob("*_benchmark")} - set(programs)
    failures = [f"{program}: not in benchmarks.txt" for program in sorted(unlisted)]
    for program, entries in programs.items():
        if not any(word in program for word in words):
            continue
        print(f"   {program}", file=sys.stderr)
        try:
            times = measure(binaries, program)
            for entry in entries:
                (comparisons if entry.peer else growths).append(row(entry, times))
        except (OSError, RuntimeError, KeyError) as error:
            failures.append(f"{program}: {error!r}")

    print(f"On {machine()}, with what we miss in bold:\n")
    print_table(("The work", "Our time", "Beside", "Its time", "Ratio", "At most"), comparisons)
    print()
    print_table(("More of the same work", "Costs times", "At most"), growths)
    if failures:
        sys.exit("\n".join(failures))


if __name__ == "__main__":
    main()
