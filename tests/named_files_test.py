#!/usr/bin/env python3
"""Finds sources that our documents name, by any part of their path, and that are no longer there."""

import os
import re
import sys
from pathlib import Path


def is_foreign(folder):
    """A build, which may have fetched sources, or another clone."""
    return (folder / "CMakeCache.txt").exists() or (folder / ".git").exists()


def files_of(project):
    for folder, folders, names in os.walk(project):
        folders[:] = [name for name in folders if name != "build" and not name.startswith(".")
                      and not is_foreign(Path(folder, name))]
        yield from (Path(folder, name).relative_to(project) for name in names
                    if not name.startswith("."))


def main():
    project = Path(__file__).resolve().parent.parent
    files = list(files_of(project))
    ends = {"/".join(file.parts[at:]).removesuffix(".in")
            for file in files for at in range(len(file.parts))}
    named = [(file, name) for file in files if file.suffix == ".md"
             for name in re.findall(r"`(?:\.\./)*([\w./-]+\.(?:cpp|h))`",
                                    (project / file).read_text("utf-8"))]
    missing = [f"{file}: {name}" for file, name in named
               if name not in ends and not name.startswith("NAME")]
    print(f"{len(named)} names", *missing, sep="\n")
    return 1 if missing else 0


sys.exit(main())
