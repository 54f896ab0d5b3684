#!/usr/bin/env python3
"""An update server for tests and for trying things out. README.md tells all it can do."""

import argparse
import hashlib
import http.server
import json
import os
import pathlib
import ssl
import subprocess
import threading
import time
import urllib.parse
import xml.etree.ElementTree as xml


def element(parent, name, text=None):
    """A new child in the namespace of its parent."""
    child = xml.SubElement(parent, parent.tag.partition("}")[0] + "}" + name)
    child.text = None if text is None else str(text)
    return child


def fields(text):
    """Those of an address or of a posted form."""
    return dict(urllib.parse.parse_qsl(text, keep_blank_values=True))


def form(body):
    return fields(body.decode("utf-8", "replace"))


class Offers:
    def __init__(self, folder):
        self.files = folder / "files"
        path = folder / "offers.json"
        self.data = json.loads(path.read_text()) if path.exists() else {}

    def trouble(self, path):
        return self.data.get("trouble", {}).get(path, {})

    def answer(self, question, kind):
        """The Responses for a document of Requests."""
        requests = xml.fromstring(question)
        namespace = requests.tag.partition("}")[0]
        xml.register_namespace("", namespace[1:])
        responses = xml.Element(namespace + "}Responses")
        for request in requests:
            part_number = request.find(namespace + "}PartNumber").text
            response = element(responses, "Response")
            element(response, "RequestedPartNumber", part_number)
            if kind == "units":
                element(response, "LicenseLocation", self.licence())
            for offer in self.data.get(kind, {}).get(part_number, []):
                update = element(response, "Update")
                if kind == "units":
                    self.add_unit(update, offer, request.findtext(".//" + namespace + "}RegionId"))
                else:
                    self.add_program(update, offer)
        return xml.tostring(responses, encoding="UTF-8", xml_declaration=True)

    def licence(self):
        file = self.data.get("licence", "licence.html")
        return self.address(file) if file else ""

    def address(self, file):
        return "https://%s/files/%s" % (self.data.get("host", "updates.example"), file)

    def add_unit(self, update, offer, asked_region):
        element(update, "Description", offer.get("description", "System software"))
        element(update, "RequestedRegionId", offer.get("region", asked_region))
        self.add_version(update, ["VersionMajor", "VersionMinor"], offer)
        for name, key in [("ChangeDescription", "changes"), ("Notes", "notes")]:
            if key in offer:
                element(update, name, urllib.parse.quote(offer[key]))
        file = self.add_file(update, offer)
        digest = offer.get("md5", hashlib.md5(self.read(offer)).hexdigest())
        if digest:
            element(file, "MD5Sum", digest)

    def add_program(self, update, offer):
        names = ["VersionMajor", "VersionMinor", "BuildMajor", "BuildMinor"]
        self.add_version(update, names, offer)
        element(update, "ChangeDescriptionFile", offer.get("changes", ""))
        self.add_file(update, offer)

    def add_version(self, update, names, offer):
        version = element(update, "Version")
        for name, number in zip(names, offer["version"].split(".")):
            element(version, name, int(number))
        element(version, "BuildType", offer.get("type", "Release"))

    def add_file(self, update, offer):
        file = element(update, "UpdateFile")
        element(file, "Location", self.address(offer["file"]))
        element(file, "Size", offer.get("size", (len(self.read(offer)) + 1023) // 1024))
        return file

    def read(self, offer):
        path = self.files / offer["file"]
        return path.read_bytes() if path.exists() else b""


class Handler(http.server.BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"
    questions = {
        "/support/FWSoftwareUpdate.jsp": "units",
        "/support/PCSoftwareUpdate.jsp": "programs",
    }

    def handle_request(self):
        address = urllib.parse.urlsplit(self.path)
        body = self.rfile.read(int(self.headers.get("Content-Length", 0)))
        self.server.record(self, body)
        offers = Offers(self.server.folder)
        trouble = offers.trouble(address.path) | fields(address.query)
        time.sleep(float(trouble.get("delay", 0)))
        if "redirect" in trouble:
            self.send(int(trouble.get("status", 302)), b"moved", trouble)
        elif "answer" in trouble:
            self.send(int(trouble.get("status", 200)), trouble["answer"].encode(), trouble)
        elif address.path in self.questions and self.command == "POST":
            self.send(200, self.answer(offers, body, self.questions[address.path]), trouble)
        elif address.path.startswith("/files/") and self.command == "GET":
            self.send_file(offers.files / urllib.parse.unquote(address.path[7:]), trouble)
        else:
            self.send(200 if self.command in ("POST", "PUT") else 404, b"", trouble)

    def answer(self, offers, body, kind):
        try:
            return offers.answer(form(body)["req"], kind)
        except (KeyError, AttributeError, xml.ParseError):
            return b"400 This is no question."

    do_GET = do_HEAD = do_POST = do_PUT = do_DELETE = do_OPTIONS = handle_request

    def send_file(self, path, trouble):
        if not path.is_file():
            self.send(404, b"There is no such file.", trouble)
            return
        size = path.stat().st_size
        start = 0
        if "Range" in self.headers and trouble.get("ranges") != "no":
            start = int(self.headers["Range"].partition("=")[2].partition("-")[0])
        if start > size:
            self.send(416, b"", trouble)
            return
        headers = {"Content-Range": f"bytes {start}-{size - 1}/{size}"} if start else {}
        with path.open("rb") as file:
            file.seek(start)
            self.send(206 if start else 200, file, trouble, size - start, headers)

    def send(self, status, body, trouble, size=None, headers={}):
        size = len(body) if size is None else size
        self.send_response(int(trouble.get("status", status)))
        if "redirect" in trouble:
            self.send_header("Location", trouble["redirect"])
        for name, value in headers.items():
            self.send_header(name, value)
        if trouble.get("length") == "no":
            self.close_connection = True
        else:
            self.send_header("Content-Length", str(size))
        self.end_headers()
        if self.command == "HEAD":
            return
        size = min(size, int(trouble.get("cut", trouble.get("stall", size))))
        self.send_body(body, size, int(trouble.get("rate", 0)))
        if "cut" in trouble:
            self.close_connection = True
        if "stall" in trouble:
            self.wfile.flush()
            time.sleep(3600)

    def send_body(self, body, size, rate):
        self.wfile.flush()
        if isinstance(body, bytes):
            self.wfile.write(body[:size])
        elif rate:
            steps_a_second = 10
            for left in range(size, 0, -(rate * 1024 // steps_a_second)):
                self.wfile.write(body.read(min(left, rate * 1024 // steps_a_second)))
                time.sleep(1 / steps_a_second)
        elif size:
            self.connection.sendfile(body, body.tell(), size)

    def log_message(self, *_):
        pass


class Server(http.server.ThreadingHTTPServer):
    lock = threading.Lock()

    def __init__(self, port, folder):
        super().__init__(("127.0.0.1", port), Handler)
        self.folder = folder

    def start(self):
        threading.Thread(target=self.serve_forever, daemon=True).start()
        return self.server_port

    def encrypt(self, host):
        key, certificate = self.folder / "key.pem", self.folder / "certificate.pem"
        command = "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 30"
        subject = ["-subj", "/CN=" + host, "-addext", "subjectAltName=DNS:" + host]
        files = ["-keyout", str(key), "-out", str(certificate)]
        subprocess.run(command.split() + subject + files, check=True, capture_output=True)
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
        context.load_cert_chain(certificate, key)
        # Not while others wait to be let in, but when the request is read.
        self.socket = context.wrap_socket(
            self.socket, server_side=True, do_handshake_on_connect=False
        )

    def record(self, request, body):
        line = {
            "method": request.command,
            "path": request.path,
            "headers": dict(request.headers),
            "body": body.decode("latin-1"),
            "client": request.client_address[1],
        }
        if "form" in request.headers.get("Content-Type", ""):
            line["form"] = form(body)
        with self.lock, open(self.folder / "requests.jsonl", "a") as file:
            file.write(json.dumps(line) + "\n")

    def handle_error(self, *_):
        pass  # a client that has gone


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("folder", type=pathlib.Path, help="with offers.json and files/")
    parser.add_argument("--http", type=int, default=0, metavar="PORT", help="a free one if not given")
    parser.add_argument("--https", nargs="+", metavar=("HOST", "PORT"), help="speak HTTPS as well")
    arguments = parser.parse_args()

    starter = os.getppid()
    servers = {"http": Server(arguments.http, arguments.folder)}
    if arguments.https:
        host, port = (arguments.https + ["0"])[:2]
        servers["https"] = Server(int(port), arguments.folder)
        servers["https"].encrypt(host)
    ports = {name: server.start() for name, server in servers.items()}
    print(json.dumps(ports | {"process": os.getpid()}), flush=True)
    while os.getppid() == starter:
        time.sleep(0.2)


if __name__ == "__main__":
    main()
