#!/usr/bin/env python3
"""How fast and how frugal downloads are, compared with the `curl` tool.

    tests/download_benchmark.py build/release/bin/probe [MEGABYTES]

Each side downloads the same file from a server on this machine and computes its MD5 digest. The
best of several rounds counts, for the machine may have other things to do.
"""

import json
import os
import pathlib
import subprocess
import sys
import tempfile
import time

ROUNDS = 5


def run(command):
    """Seconds, and the most memory that it took, in megabytes."""
    start = time.monotonic()
    process = subprocess.Popen(command, stdout=subprocess.DEVNULL)
    _, status, usage = os.wait4(process.pid, 0)
    if status != 0:
        sys.exit(f"{command} failed")
    return time.monotonic() - start, usage.ru_maxrss / 1024


def main():
    probe = sys.argv[1]
    megabytes = int(sys.argv[2]) if len(sys.argv) > 2 else 1024
    os.environ["no_proxy"] = "localhost"
    with tempfile.TemporaryDirectory() as name:
        folder = pathlib.Path(name)
        (folder / "files").mkdir()
        with (folder / "files" / "big").open("wb") as file:
            file.truncate(megabytes << 20)
        script = pathlib.Path(__file__).with_name("update_server.py")
        server = subprocess.Popen([script, folder], stdout=subprocess.PIPE)
        port = json.loads(server.stdout.readline())["http"]

        address, target = f"http://localhost:{port}/files/big", str(folder / "copy")
        sides = {
            "ours": [[probe, "http", "download", address, target], [probe, "md5", "file", target]],
            "curl": [["curl", "-s", "-o", target, address], ["md5sum", target]],
        }
        best = {side: [float("inf")] * 2 for side in sides}
        memory = {}
        for _ in range(ROUNDS):
            for side, commands in sides.items():
                for step, command in enumerate(commands):
                    seconds, memory[side, step] = run(command)
                    best[side][step] = min(best[side][step], seconds)
                os.remove(target)
        server.terminate()

    for side, (download, digest) in best.items():
        print(
            f"{side}: download {download:.2f} s, digest {digest:.2f} s, "
            f"{megabytes / (download + digest):.0f} MB/s, {memory[side, 0]:.0f} MB of memory"
        )
    print(f"Ours: {1000 * sum(best['ours']):.0f} ms")
    print(f"Curl: {1000 * sum(best['curl']):.0f} ms")


if __name__ == "__main__":
    main()
