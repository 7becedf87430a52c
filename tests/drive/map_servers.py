"""Servers on this machine in place of those that the map asks: tiles in one colour, and names of places."""
import contextlib
import json
import struct
import subprocess
import threading
import zlib
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer


def make_tile(red, green, blue):
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    rows = (b"\0" + bytes((red, green, blue)) * 256) * 256
    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">2I5B", 256, 256, 8, 2, 0, 0, 0)) + chunk(b"IDAT", zlib.compress(rows))
            + chunk(b"IEND", b""))


class MapServer:
    """`status` and `tile` are what it answers for tiles from now on; `names` makes the answer for places."""
    def __init__(self):
        self.agents, self.questions = [], []
        self.status, self.tile = 200, make_tile(200, 120, 40)
        self.names = lambda question: []
        owner = self

        class Handler(BaseHTTPRequestHandler):
            def do_GET(self):
                owner.agents.append(self.headers["User-Agent"])
                self.answer(owner.status, "image/png", owner.tile if owner.status == 200 else b"no")

            def do_POST(self):
                question = json.loads(self.rfile.read(int(self.headers["Content-Length"])))
                owner.questions.append((self.path, self.headers["User-Agent"], self.headers["Content-Type"], question))
                self.answer(200, "application/json", json.dumps({"result": owner.names(question)}).encode())

            def answer(self, status, kind, body):
                self.send_response(status)
                self.send_header("Content-Type", kind)
                self.send_header("Content-Length", str(len(body)))
                self.send_header("Cache-Control", "no-cache")  # the map keeps tiles all the same
                self.end_headers()
                with contextlib.suppress(OSError):  # it needn't be seen any more
                    self.wfile.write(body)

            def log_message(self, *_):
                pass

        self.server = ThreadingHTTPServer(("127.0.0.1", 0), Handler)
        self.address = f"http://127.0.0.1:{self.server.server_port}"
        threading.Thread(target=self.server.serve_forever, daemon=True).start()

    def tell(self, desktop, *, places=False):
        """The program's settings name this server."""
        settings = {"TileAddress": self.address + "/{z}/{x}/{y}.png"}
        if places:
            settings["PlaceService"] = self.address + "/geolookup/"
        for name, address in settings.items():
            subprocess.run([desktop.build / "bin/regedit", "set", r"User\Software\Orv Systems\Mirell Hemlar\250\Map", name, "text", address],
                           env=desktop.env, check=True)
