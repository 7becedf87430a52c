#!/usr/bin/env python3
"""A phone that sends pictures, written from the description of the protocol alone: it shares no code with the receiver.

    phone = Phone.from_link("mirelldesk://mobile-sync?host=desk&port=22052&ip=192.168.1.5")
    transfer = phone.begin(file_sets=2, collision="Rename")
    transfer.send(1, [File("a.jpg", path="2024/05")])
    transfer.send(2, [File("a.jpg"), File("a-original.jpg", name="a.jpg", representation="Original")])

From a shell:  phone.py ADDRESS PORT FILE...
"""
import json
import os
import socket
import struct
import sys
import time
import urllib.parse
from dataclasses import dataclass, field
from pathlib import Path


class Refused(Exception):
    """With the protocol's word: "ERR_INVALID_SESSIONID"."""


def record(tag, data):
    if not isinstance(data, bytes):
        data = json.dumps(data).encode()
    return struct.pack("<I", len(tag)) + tag.encode() + struct.pack("<q", len(data)) + data


@dataclass
class File:
    source: str
    name: str = ""
    path: str = ""
    representation: str = "Current"
    burst: int = 0            # the frame's number
    represents: bool = False  # its burst
    date: str = ""            # "2024-05-01 13:45:10.250"
    more: dict = field(default_factory=dict)  # other members of the announcement


class Phone:
    def __init__(self, address, port, name="Ann's phone", patience=90):
        self.address, self.name = (address, int(port)), name
        self.connection = socket.create_connection(self.address, timeout=patience)
        self.connection.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
        self.answers = self.connection.makefile("rb")

    @classmethod
    def from_link(cls, link, **more):
        query = urllib.parse.parse_qs(urllib.parse.urlsplit(link).query)
        return cls(query["ip"][0], query["port"][0], **more)

    def close(self):
        self.answers.close()
        self.connection.close()

    def post(self, head, file=None, begin=0, length=0):
        """The records of `head`, and behind them a part of an open file."""
        self.connection.sendall((f"POST / HTTP/1.1\r\nHost: {self.address[0]}\r\nContent-Type: application/octet-stream\r\n"
                                 f"Content-Length: {len(head) + length}\r\n\r\n").encode() + head)
        if length:
            self.connection.sendfile(file, begin, length)
        return self.answer()

    def answer(self):
        """What the record of the answer says, None when it has none."""
        status = self.answers.readline().split(b" ", 2)
        if len(status) < 3:
            raise ConnectionError("the receiver closed the connection")
        length = 0
        while (line := self.answers.readline()) not in (b"\r\n", b""):
            if line.lower().startswith(b"content-length:"):
                length = int(line.split(b":")[1])
        body = self.answers.read(length)
        if status[1] in (b"400", b"460"):
            raise Refused(json.loads(body)["StatusResponse"] if body else status[2].decode().strip())
        if not body:
            return None
        tag = struct.unpack_from("<I", body)[0]
        self.tag = body[4:4 + tag].decode()
        return json.loads(body[12 + tag:])

    def status(self):
        return self.post(record("SERVER_STATUS", b"?"))

    def begin(self, file_sets, collision="Skip"):
        return Transfer(self, self.post(record("REQUEST_JSON8", {
            "AppId": "stand-in", "Request": "FILE_TRANSFER", "RequestVersion": "1.0", "RequestClientId": "1", "DisplayName": self.name,
            "RequestData": {"CollisionResolution": collision, "Manifest": {"FileSetCount": file_sets}}}))["SessionId"])


class Transfer:
    def __init__(self, phone, session):
        self.phone, self.session = phone, session

    def announce(self, file_set, files, number, chunk, begin, size, chunks):
        file = files[number - 1]
        date = file.date or time.strftime("%Y-%m-%d %H:%M:%S.000", time.localtime(os.stat(file.source).st_mtime))
        burst = {"BurstFrameIndex": file.burst, "RepresentativeFrame": file.represents} if file.burst else {}
        return record("FILE_TRANSFER_JSON8", {
            "SessionId": self.session, "FileSetNum": file_set, "FileNum": number, "ChunkNum": chunk, "FilePath": file.path,
            "FileName": file.name or Path(file.source).name, "FirstByteIndex": str(begin), "FileSize": str(size), "FileCount": len(files),
            "ChunkCount": chunks, "Representation": file.representation, "FileModificationDate": date} | burst | file.more)

    def send_chunk(self, file_set, files, number, chunk, chunk_size=1 << 20):
        with open(files[number - 1].source, "rb") as file:
            size = os.fstat(file.fileno()).st_size
            begin = (chunk - 1) * chunk_size
            length = min(chunk_size, size - begin)
            chunks = max(1, -(-size // chunk_size))
            head = self.announce(file_set, files, number, chunk, begin, size, chunks)
            head += struct.pack("<I", 14) + b"FILE_CHUNK_BIN" + struct.pack("<q", length)
            return self.phone.post(head, file, begin, length)

    def send(self, file_set, files, chunk_size=1 << 20):
        """All files of a set; answers what the receiver said to the last chunk."""
        for number, file in enumerate(files, 1):
            for chunk in range(1, max(1, -(-os.stat(file.source).st_size // chunk_size)) + 1):
                answer = self.send_chunk(file_set, files, number, chunk, chunk_size)
        return answer

    def skip(self, *file_sets):
        self.phone.post(record("SKIP_FILE_SET_JSON8", {"SessionId": self.session, "FileSetNum": list(file_sets)}))

    def cancel(self):
        self.phone.post(record("CANCEL_FILE_TRANSFER_JSON8", {"SessionId": self.session}))

    def end(self):
        self.phone.post(record("FILE_TRANSFER_COMPLETE_JSON8", {"SessionId": self.session}))


if __name__ == "__main__":
    sender = Phone(sys.argv[1], sys.argv[2])
    transfer = sender.begin(len(sys.argv) - 3, "Auto")
    for place, source in enumerate(sys.argv[3:], 1):
        print(source, transfer.send(place, [File(source)]))
    transfer.end()
