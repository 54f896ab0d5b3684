#!/usr/bin/env python3
"""Starts Firmwalder with a made-up device and an update server that has news for it.

Everything lies in a temporary folder, also the program's settings, and goes when the program ends.
"""

import json
import os
import pathlib
import plistlib
import re
import signal
import struct
import subprocess
import sys
import tempfile
import threading
import time
import typing

HOST = "updates.example"
TESTS = pathlib.Path(__file__).resolve().parent


class Product(typing.NamedTuple):
    """A piece of software on the device."""

    part_number: str
    name: str
    installed: str
    offered: str
    region: int
    kilobytes: int
    changes: str

    @property
    def file(self):
        return self.name.lower().replace(" ", "-") + ".rgn"


SYSTEM = Product(
    "006-B9999-00",
    "System software",
    "3.05",
    "3.20",
    14,
    2400,
    "<h3>Changes from 3.05 to 3.20</h3><ul>"
    "<li>Finds its position sooner after a long journey.</li>"
    "<li>The track recording goes on when the battery is changed.</li>"
    "<li>Corrected the altitude that was shown while standing still.</li></ul>",
)
VOICES = Product(
    "006-D9998-00",
    "Voices",
    "1.10",
    "1.30",
    15,
    900,
    "<ul><li>Two new voices.</li><li>Street names are easier to understand.</li></ul>",
)
SYMBOLS = Product(
    "006-D9997-00",
    "Map symbols",
    "2.00",
    "2.10",
    16,
    300,
    "<ul><li>Symbols for huts and springs.</li></ul>",
)
PRODUCTS = [SYSTEM, VOICES, SYMBOLS]

WHAT_TO_TRY = """A made-up device, "Wanderer", is connected, and a made-up server has new software for it.
Press "Update…", or cancel half way. A few seconds after an update the device restarts by itself,
even where the window asks you to eject or disconnect it. Then press "Search Again": it has its new
version, and there is additional software for it. Nothing here is real."""

LICENCE = """<h2>Software License Agreement</h2>
<p>This is a demonstration. The software that you are about to install does nothing, and the device
that it goes to does not exist.</p>
<p>A real agreement stands here word for word, as the maker publishes it.</p>"""


def update_file(product):
    """An update file as devices take them, with one region."""

    def record(kind, data):
        return struct.pack("<Ic", len(data), kind) + data

    data = (product.name.encode() + b"\n") * (product.kilobytes * 1024 // (len(product.name) + 1))
    region = struct.pack("<HII", product.region, 0, len(data)) + data
    version = struct.pack("<H", 100)
    return b"KvZx" + version + record(b"D", version) + record(b"R", region)


class Server:
    def __init__(self, folder):
        files = folder / "files"
        files.mkdir(parents=True)
        (files / "licence.html").write_text(LICENCE)
        for product in PRODUCTS:
            (files / product.file).write_bytes(update_file(product))
        (folder / "offers.json").write_text(json.dumps(self.offers()))

        command = [sys.executable, str(TESTS / "update_server.py"), str(folder), "--https", HOST]
        self.process = subprocess.Popen(command, stdout=subprocess.PIPE, start_new_session=True)
        port = json.loads(self.process.stdout.readline())["https"]
        self.environment = {
            "SSL_CERT_FILE": str(folder / "certificate.pem"),
            "NET_CONNECT_TO": f"{HOST}:443:127.0.0.1:{port}",
            "no_proxy": HOST,
        }

    def offers(self):
        """News for each product. Its file comes slowly, or there would be no progress to see."""
        return {
            "host": HOST,
            "units": {
                product.part_number: [
                    {
                        "version": product.offered,
                        "file": product.file,
                        "description": product.name,
                        "changes": product.changes,
                    }
                ]
                for product in PRODUCTS
            },
            "trouble": {"/files/" + product.file: {"rate": 400} for product in PRODUCTS},
        }


class Volume:
    """A device that looks like a memory stick. It installs what was copied to it when it restarts:
    once it was ejected, or when no more files come and the window asks the user to do that."""

    SECONDS_UNTIL_EJECTED = 6
    SECONDS_TO_RESTART = 4

    def __init__(self, folder, schema_host):
        self.schema_host = schema_host
        self.versions = {product: product.installed for product in PRODUCTS}
        self.folder = folder / "WANDERER"
        (self.folder / "Brelko").mkdir(parents=True)
        self.describe()
        self.environment = mount(folder, self.folder)
        self.mounts = folder / "mountinfo"
        self.mounted = self.mounts.read_text()
        threading.Thread(target=self.restart_for_ever, daemon=True).start()

    def describe(self):
        """Writes the file by which such a device tells what it is."""
        updates = "".join(
            f"<UpdateFile><PartNumber>{product.part_number}</PartNumber>"
            "<Version><Major>{}</Major><Minor>{}</Minor></Version>".format(*version.split("."))
            + f"<Description>{product.name}</Description><Path>Brelko</Path>"
            f"<FileName>{product.file}</FileName></UpdateFile>"
            for product, version in self.versions.items()
        )
        unfinished = self.folder / "description"
        unfinished.write_text(
            f'<Device xmlns="http://{self.schema_host}/xmlschemas/BrelkoDevice/v2">'
            f"<Model><PartNumber>{SYSTEM.part_number}</PartNumber>"
            f"<SoftwareVersion>{self.versions[SYSTEM].replace('.', '')}</SoftwareVersion>"
            "<Description>Wanderer</Description></Model><Id>3890123456</Id>"
            f"<MassStorageMode>{updates}</MassStorageMode></Device>"
        )
        unfinished.rename(self.folder / "Brelko/BrelkoDevice.xml")

    def restart_for_ever(self):
        while True:
            time.sleep(1)
            files = {product: self.folder / "Brelko" / product.file for product in PRODUCTS}
            files = {product: file for product, file in files.items() if file.exists()}
            latest = max((file.stat().st_ctime for file in files.values()), default=time.time())
            is_ejected = not self.mounts.read_text()
            if is_ejected or time.time() - latest > self.SECONDS_UNTIL_EJECTED:
                self.restart_with(files)

    def restart_with(self, files):
        self.mounts.write_text("")
        time.sleep(self.SECONDS_TO_RESTART)
        for product, file in files.items():
            file.unlink()
            self.versions[product] = product.offered
        self.describe()
        self.mounts.write_text(self.mounted)
        news = ", ".join(f"{product.name} {product.offered}" for product in files)
        print(f'The device has restarted with {news}. Press "Search Again".', flush=True)


def mount(folder, volume=None):
    """A device tree and a list of mounts with that volume and none of the real ones."""
    disk = folder / "sys/devices/usb1/1-2/1-2:1.0/block/sda"
    (disk / "sda1").mkdir(parents=True)
    (disk / "removable").write_text("1\n")
    (disk / "sda1/partition").write_text("1\n")
    (folder / "sys/dev/block").mkdir(parents=True)
    (folder / "sys/dev/block/8:1").symlink_to(disk / "sda1")
    line = f"30 20 8:1 / {volume} rw shared:7 - vfat /dev/made_up1 rw\n" if volume else ""
    (folder / "mountinfo").write_text(line)
    return {"PLAT_MOUNTINFO": str(folder / "mountinfo"), "PLAT_SYSFS": str(folder / "sys")}


def start_disk_service(program, folder):
    """So that the program can eject the volume. It ends with its input, and so with us."""
    return subprocess.Popen(
        [program, folder / "mountinfo"],
        env=os.environ | {"TEST_TMPDIR": str(folder)},
        stdin=subprocess.PIPE,
        stdout=subprocess.PIPE,
        stderr=subprocess.DEVNULL,  # the bus would like to have more files
        start_new_session=True,
    )


def unit_script(folder, updated=frozenset()):
    """Writes what the unit on USB says of itself when it has got those updates, and gives the path.

    With each update it restarts and goes on to another such script. tests/usb_unit/script.h tells
    how to read them."""
    path = folder / "-".join(["unit", *sorted(str(product.region) for product in updated)])
    version = {p: p.offered if p in updated else p.installed for p in PRODUCTS}
    regions = "".join(
        f' {p.region:02x}00 u16:{version[p].replace(".", "")} u32:0'
        f' "{p.part_number}" "{p.part_number}" "{p.name}"'
        for p in PRODUCTS
    )
    restarts = "".join(
        f"on 20.45 {p.region:02x}00\n vanish\n wait 4000\n"
        f" become {path if p in updated else unit_script(folder, updated | {p})}\n return\n"
        for p in PRODUCTS
    )
    path.write_text(
        f'on 20.254\n send 20.255 u16:9999 u16:{version[SYSTEM].replace(".", "")}'
        f' "Wanderer Software Version {version[SYSTEM]}"\n'
        " send 20.253 list:P000,L001,A010,A100,D110,A600,D600,A601,A700,D700,A900,A918,D918\n"
        f"on 20.10 u16:151\n send 20.247{regions}\n{restarts}"
    )
    return path


def settings(folder):
    """Those of the user and of the computer, with nothing of the real ones."""
    names = ["XDG_CONFIG_HOME", "XDG_CONFIG_DIRS", "XDG_CACHE_HOME", "XDG_DATA_HOME", "TMPDIR"]
    environment = {name: str(folder / name.lower()) for name in names}
    for path in environment.values():
        os.makedirs(path)
    (folder / "xdg_config_dirs/brelko.conf").write_text(f"UpdateWebServer = {HOST}\n")
    with open(folder / "xdg_config_home/example.brelko.Firmwalder.plist", "wb") as file:
        plistlib.dump({"AppTestReleaseBuild": True}, file)  # or it would want to replace itself
    return environment


def main():
    for number in [signal.SIGINT, signal.SIGTERM, signal.SIGHUP]:  # so that all is tidied up
        signal.signal(number, lambda number, _: sys.exit(128 + number))
    build, *arguments = sys.argv[1:]
    build = pathlib.Path(build).resolve()
    with tempfile.TemporaryDirectory(prefix="demo-", ignore_cleanup_errors=True) as name:
        folder = pathlib.Path(name)
        server = Server(folder / "server")
        command = [str(build / "bin/Firmwalder")]
        environment = os.environ | settings(folder / "settings") | server.environment
        if arguments[:1] == ["usb"]:
            arguments.pop(0)
            emulator = build / "bin/tests/usb_unit"
            command = [emulator, unit_script(folder), folder / "transcript", *command]
            environment |= mount(folder)
        else:
            options = (build / "CMakeCache.txt").read_text()
            schema_host = re.search("^MAKER_SCHEMA_HOST:.*=(.*)", options, re.MULTILINE)[1]
            environment |= Volume(folder, schema_host).environment
            disk_service = start_disk_service(build / "bin/tests/disk_service", folder)
            address = disk_service.stdout.readline().decode().strip()
            environment["DBUS_SYSTEM_BUS_ADDRESS"] = address
        print(WHAT_TO_TRY, flush=True)
        try:
            return subprocess.call(command + arguments, env=environment)
        finally:
            server.process.kill()
            server.process.wait()


if __name__ == "__main__":
    sys.exit(main())
