#!/usr/bin/env python3
"""Finds keys of texts that are in no table, since the user would read the key in place of the text.

Of keys that are put together while the program runs, tests of their libraries take care.
"""

import re
import sys
from pathlib import Path

LITERAL = r'"(?:[^"\\]|\\.)*"'
KEYS = [
    # Text("key"), but not TextTable_t Text("table")
    rf"(?<!TextTable_t )\b(?:c|[A-Z]\w*)?[Tt]ext\(\s*((?:{LITERAL}\s*)+)[,)]",
    # Resource("table", "key"
    rf"\b(?:localizedText|Get.Resource|Resource\w*)\(\s*L?{LITERAL},\s*L?((?:{LITERAL}\s*)+)[,)]",
    r'("IDS_\w*[^\W_]")',
]
COMMENT = re.compile(r"^[ \t]*//.*", re.MULTILINE)


def text_of(literals):
    return "".join(re.findall(r'"((?:[^"\\]|\\.)*)"', literals))


def main():
    project = Path(__file__).resolve().parent.parent
    files = [path for folder in ("libs", "apps") for path in (project / folder).rglob("[!.]*.*")]
    known = set()
    for table in files:
        if table.suffix == ".strings" and table.parent.name == "en.lproj":
            known.update(re.findall(r'^"((?:[^"\\]|\\.)*)" =', table.read_text("utf-8"),
                                    re.MULTILINE))
    asked = 0
    missing = []
    for path in files:
        if path.suffix not in (".cpp", ".h") or path.stem.endswith(("_test", "testing")):
            continue
        source = COMMENT.sub("", path.read_text("utf-8"))
        for pattern in KEYS:
            for found in re.finditer(pattern, source):
                asked += 1
                key = text_of(found[1])
                if key not in known:
                    line = source.count("\n", 0, found.start()) + 1
                    missing.append(f"{path.relative_to(project)}:{line}: {key}")
    print(f"{asked} keys", *dict.fromkeys(missing), sep="\n")  # two patterns may find the same
    return 1 if missing else 0


sys.exit(main())
