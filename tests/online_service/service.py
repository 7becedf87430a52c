#!/usr/bin/python3
"""An online storage for tests, on this machine only.

    service.py FOLDER [--port N] [--plain-port N] [--user NAME PASSWORD]...

It keeps accounts and files in FOLDER, makes a certificate there, and writes one line of JSON when it listens: "address" for
the program, "certificate" to trust, "plain" when it also listens without TLS. Without --user there is "ann" with the password
"correct horse". It refuses whatever the protocol doesn't describe: "problems" at /control tells what came.

Switches, as JSON posted to /control (client.py has them as calls), until they are set otherwise:
    delay     seconds before each answer                  refuse    operations that the service says no to
    cut       answers end in the middle                   shorten   blocks come down without their last byte
    garble    answers are enciphered with another key     html      a page comes in place of answers, as in a hotel
    endless   answers never end                           bomb      answers grow without end when they are unpacked
    drop      connections end without an answer           raw       {operation: results} to answer in place of the right ones
    fail      this many answers are errors of the server  base64    blocks come down as text
    account   changes all accounts: {"space": 1000, "uploads": 0, "downloads": 0, "video": 0, "folders": 0}
    expire    forgets all sessions, once                  redirect  where sign-ins are sent on to
    copy      {new path: path} of files, once, as another computer would
    late      seconds before each page                     slow      {operation: seconds} before its answers
Whatever names operations may be a list of them: {"cut": ["GetAssetsOnly"]}; true means all.
"""
import argparse
import base64
import http.cookies
import json
import re
import secrets
import socket
import ssl
import subprocess
import sys
import threading
import time
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer
from pathlib import Path
from urllib.parse import parse_qs, urlsplit

import operations
import pages
from storage import Storage
from wire import (Refusal, check, decipher, decode_payload, decode_text, element, encipher, encode_payload, encode_text, escape, make_answer,
                  read_request, unescape)

LOGIN = ["SignOut", "GetProfile"]
TRANSFERS = ["CreateUpload", "UploadBlock", "CreateDownload", "DownloadBlock", "RemoveDownload"]


class Service:
    def __init__(self, folder):
        self.storage = Storage(folder)
        self.switches, self.sessions, self.web = {}, {}, {}
        self.problems, self.requests, self.shares = [], [], []
        self.lock = threading.Lock()

    def is_on(self, switch, operation):
        value = self.switches.get(switch)
        return operation in value if isinstance(value, list) else bool(value)

    def control(self, change):
        if change.pop("expire", None):
            self.sessions.clear()
        for account in self.storage.data["accounts"].values():
            account.update(change.get("account", {}))
        for new, name in change.pop("copy", {}).items():
            with self.storage.lock:
                for account in self.storage.data["accounts"].values():
                    self.storage.take_asset(account["uid"], name.split("/"), new.split("/"), keep=True, overwrite=True)
                self.storage.save()
        self.switches.update(change)
        return {"problems": self.problems, "requests": self.requests, "shares": self.shares, "switches": self.switches}

    # signing in goes as it is, everything else with the secret of its session

    def sign_in(self, body):
        operation, parameters = read_request(body.decode())
        check(operation == "SignIn" and [name for name, _ in parameters] == ["online-client-version", "username", "password"],
              "another sign-in")
        self.requests.append(operation)
        user, password = unescape(parameters[1][1]), unescape(parameters[2][1])
        account = self.storage.data["accounts"].get(user)
        if self.is_on("refuse", operation):
            return make_answer(operation, element("action-result", 0) + element("error-code", 202) +
                               element("error-description", escape("The service isn't open today.")))
        if not account or account["password"] != password:
            return make_answer(operation, element("action-result", 0) + element("error-code", 201))
        number, secret = secrets.randbelow(2 ** 32 - 1) + 1, secrets.token_hex(16)
        self.sessions[number] = (account["uid"], secret)
        return make_answer(operation, element("action-result", 1) + element("uid", account["uid"]) + element("session-id", number) +
                           element("session-secret", secret) + element("profile", self.encode(self.storage.profile(account["uid"]))))

    @staticmethod
    def encode(text):
        return base64.b64encode(text.encode() if isinstance(text, str) else text).decode()

    def answer(self, page, number, body):
        """The enciphered answer, and its operation."""
        uid, secret = self.sessions[number]
        transfers = page == "/client/otm.php"
        text, data = decode_payload(body, secret) if transfers else (decode_text(body, secret), b"")
        operation, parameters = read_request(text)
        self.requests.append(operation)
        expected = TRANSFERS if transfers else LOGIN if page == "/client/olm.php" else operations.NAMES
        check(operation in expected, f"{operation} at {page}")
        check(parameters[:1] == [("session-id", str(number))], "another session")
        if self.is_on("raw", operation):
            return self.encipher(operation, self.switches["raw"][operation], b"", secret, transfers), operation
        refused = self.is_on("refuse", operation)
        results, data = operations.run(self, uid, operation, parameters[1:], data, refused)
        if operation == "SignOut" and not refused:
            del self.sessions[number]
        if self.is_on("shorten", operation) and data:
            data = data[:-1]
        return self.encipher(operation, results, data, secret, transfers), operation

    def encipher(self, operation, results, data, secret, transfers):
        if self.is_on("garble", operation):
            secret = secrets.token_hex(16)
        if self.is_on("bomb", operation):
            results = " " * (66 << 20)
        text = make_answer(operation, results)
        return encode_payload(text, data, secret) if transfers else encode_text(text, secret)


class Handler(BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"
    service = None
    disable_nagle_algorithm = True

    def do_POST(self):
        url = urlsplit(self.path)
        size = int(self.headers.get("Content-Length", 0))
        body = self.rfile.read(size)
        if len(body) < size:  # the program was killed while it spoke
            self.close_connection = True
            return None
        if url.path == "/control":
            return self.reply(json.dumps(self.service.control(json.loads(body or "{}"))).encode(), "application/json")
        if url.path == "/websignin":
            return self.sign_in_on_web(json.loads(body))
        if url.path.endswith("/resetpassword"):
            self.service.requests.append(f"POST {body.decode()}")
            return self.reply(b"", "text/plain", 303, more=f"Location: {url.path}?sent\r\n")
        if url.path == "/share":
            self.service.shares.append(json.loads(body))
            return self.reply(b"{}", "application/json")
        if url.path.startswith("/bench"):  # for tools that others made: as many bytes, the same delay and the same cipher
            time.sleep(self.service.switches.get("delay", 0))
            decipher(body, "0123456789abcdef")
            return self.reply(encipher(bytes(66136 if url.path.endswith("block") else 400), "0123456789abcdef"))
        try:
            self.answer(url, body)
        except Refusal as refusal:
            self.service.problems.append(f"{self.path}: {refusal}")
            self.reply(str(refusal).encode(), "text/plain", 400)

    def answer(self, url, body):
        service = self.service
        query = parse_qs(url.query)
        check(re.fullmatch(r"osap=2-0-0&sid=\d+", url.query), "another query")
        check(self.headers["Content-Type"] == "application/octet-stream" and self.headers["User-Agent"], "other headers")
        check("application/xml" in self.headers["Accept"], "no wish for XML")
        time.sleep(service.switches.get("delay", 0))
        if service.switches.get("fail", 0) > 0:
            service.switches["fail"] -= 1
            return self.reply(b"Try again", "text/plain", 500)
        if url.path == "/client/olm_s.php" and service.switches.get("redirect"):
            return self.reply(b"", "text/plain", 307, more=f"Location: {service.switches['redirect']}{self.path}\r\n")
        if url.path == "/client/olm_s.php":
            check(isinstance(self.connection, ssl.SSLSocket), "a password without TLS")
            answer, operation = service.sign_in(body).encode(), "SignIn"
        else:
            number = int(query["sid"][0])
            if number not in service.sessions:
                return self.reply(b"Sign in again", "text/plain", 401)
            answer, operation = service.answer(url.path, number, body)
        time.sleep(service.switches.get("slow", {}).get(operation, 0))
        if service.is_on("html", operation):
            return self.reply(b"<html><body><h1>Welcome to our hotel</h1></body></html>", "text/html")
        if service.is_on("drop", operation):
            self.close_connection = True
            return self.connection.close() if not isinstance(self.connection, ssl.SSLSocket) else self.connection.shutdown(socket.SHUT_RDWR)
        if service.is_on("endless", operation):
            return self.go_on_for_ever(answer)
        if service.is_on("cut", operation):
            self.close_connection = True
            return self.reply(answer[:len(answer) // 2], length=len(answer))
        self.reply(answer)

    def go_on_for_ever(self, answer):
        self.close_connection = True
        self.reply(answer, length=1 << 50)
        try:
            while True:
                self.wfile.write(answer * 1000)
        except OSError:
            pass

    def sign_in_on_web(self, wanted):
        self.service.requests.append(f"POST /websignin {wanted['user']}")
        account = self.service.storage.data["accounts"].get(wanted["user"])
        if not account or account["password"] != wanted["password"]:
            return self.reply(b"{}", "application/json", 403)
        token = secrets.token_hex(16)
        self.service.web[token] = wanted["user"]
        self.reply(b"{}", "application/json", more=f"Set-Cookie: web={token}; HttpOnly; Path=/\r\n")

    def do_GET(self):
        cookie = http.cookies.SimpleCookie(self.headers.get("Cookie", "")).get("web")
        user = self.service.web.get(cookie.value) if cookie else None
        if self.path.startswith("/signout.php") and cookie:
            self.service.web.pop(cookie.value, None)
        self.service.requests.append("GET " + self.path)
        time.sleep(self.service.switches.get("late", 0))
        page = pages.answer(self.service, self.path, user)
        self.reply((page or pages.page("Not found", "<h1>This page isn't here</h1>")).encode(), "text/html; charset=utf-8", 200 if page else 404)

    def reply(self, body, kind="application/xml", status=200, length=None, more=""):
        head = f"HTTP/1.1 {status} {'OK' if status == 200 else 'No'}\r\nContent-Type: {kind}\r\nContent-Length: {len(body) if length is None else length}\r\n{more}"
        try:
            self.wfile.write(head.encode() + b"\r\n" + body)  # in one go: the other side would wait for the rest
        except OSError:
            self.close_connection = True

    def log_message(self, *_):
        pass


class Server(ThreadingHTTPServer):
    daemon_threads = True
    request_queue_size = 64

    def handle_error(self, request, client_address):
        error = sys.exc_info()[1]
        if not isinstance(error, OSError):
            super().handle_error(request, client_address)


def make_certificate(folder):
    certificate, key = folder / "certificate.pem", folder / "key.pem"
    if not certificate.exists():
        subprocess.run(["openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-nodes", "-days", "30",
                        "-subj", "/CN=localhost", "-addext", "subjectAltName=DNS:localhost,IP:127.0.0.1", "-keyout", key, "-out", certificate],
                       check=True, capture_output=True)
    return certificate, key


def main():
    options = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    options.add_argument("folder", type=Path)
    options.add_argument("--port", type=int, default=0)
    options.add_argument("--plain-port", type=int)
    options.add_argument("--user", nargs=2, action="append")
    chosen = options.parse_args()
    chosen.folder.mkdir(parents=True, exist_ok=True)

    service = Handler.service = Service(chosen.folder)
    for user, password in chosen.user or [("ann", "correct horse")]:
        service.storage.add_account(user, password)
    certificate, key = make_certificate(chosen.folder)
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(certificate, key)

    class SecureServer(Server):
        def finish_request(self, request, client_address):  # on the thread of the connection: a slow one holds up nobody
            with context.wrap_socket(request, server_side=True) as secure:
                super().finish_request(secure, client_address)

    server = SecureServer(("127.0.0.1", chosen.port), Handler)
    ready = {"address": f"localhost:{server.server_port}", "certificate": str(certificate.resolve())}
    if chosen.plain_port is not None:
        plain = Server(("127.0.0.1", chosen.plain_port), Handler)
        ready["plain"] = f"http://localhost:{plain.server_port}"
        threading.Thread(target=plain.serve_forever, daemon=True).start()
    print(json.dumps(ready), flush=True)
    server.serve_forever()


if __name__ == "__main__":
    main()
