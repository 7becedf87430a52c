"""What phones and disks do wrong: a port that is taken, strangers who talk nonsense or nothing, a full disk, a companion that is
killed while it receives, and one that ends then. Nothing is lost, and others go on."""
import contextlib
import os
import re
import socket
import subprocess
import sys
import time

from drive import Desktop, make_pictures, wait_for
from phone import File, Phone, Refused, record

KEY = r"User\Software\Orv Systems"


def setting(key, name, kind, value):
    subprocess.run([desktop.build / "bin/regedit", "set", rf"{KEY}\{key}", name, kind, str(value)], env=desktop.env, check=True)


def start_tray():
    tray = desktop.start("MirellTray")
    tray.ask({"state": True})

    def port():
        said = desktop.run(desktop.build / "bin/regedit", "list", rf"{KEY}\MirellTovrin Hemlar\250\MobileSync")
        return re.search(r"\bPort .*?(\d+)", said)
    return tray, int(wait_for(port, "the port")[1])


def begin(phone, *how):
    """The first request of a run, which a person allows."""
    pid = os.fork()
    if pid == 0:
        tray.click("Receive")
        os._exit(0)
    transfer = phone.begin(*how)
    os.waitpid(pid, 0)
    return transfer


def contents():
    return {path.relative_to(folder).as_posix(): path.read_bytes() for path in folder.rglob("*") if path.is_file()}


def refused(send):
    try:
        send()
    except Refused as why:
        return str(why)
    raise AssertionError("it was taken")


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Phone # 100%"
    folder.mkdir()
    taken = socket.create_server(("", 0))
    first = taken.getsockname()[1]
    setting(r"Mirell Hemlar\250\MobileSyncTesting", "Port", "number", first)
    setting(r"MirellTovrin Hemlar\250\MobileSync", "Receive", "number", 1)
    stored = folder.as_uri().encode().hex()
    setting(r"Mirell Hemlar\250", "MirellSyncRootFolderPIDL", "bytes", stored)
    tray, port = start_tray()
    assert port > first
    phone = Phone("127.0.0.1", port)

    # Nobody has allowed this one anything yet, and a session that others have opened is none of its business.
    assert refused(lambda: phone.post(record("SKIP_FILE_SET_JSON8", {"SessionId": "x", "FileSetNum": [1]}))) == "ERR_INVALID_SESSIONID"
    transfer = begin(phone, 3, "Rename")
    pictures = make_pictures(desktop.folder / "source", 3)

    # Strangers who say nothing, stop in the middle, or send what no phone sends.
    strangers = [socket.create_connection(("127.0.0.1", port), 10) for _ in range(20)]
    for number, stranger in enumerate(strangers):
        stranger.sendall([b"", b"POST / HTTP/1.1\r\nContent-Le", b"POST /\r\nContent-Type: application/octet-stream\r\nContent-Length: 99\r\n\r\n\r",
                          b"GET / HTTP/1.1\r\n\r\n", os.urandom(5000)][number % 5])
    transfer.send(1, [File(pictures[0])])
    assert strangers[3].recv(99).startswith(b"HTTP/1.1 400 Bad Request")
    assert contents() == {"IMG_001.jpg": pictures[0].read_bytes()}
    for stranger in strangers:
        stranger.close()

    # Names that would lead out, or be started.
    (folder / "out").symlink_to(desktop.home)
    for file, error in ((File(pictures[1], path="a/../.."), "PATH"), (File(pictures[1], name="x.desktop"), "NAME"),
                        (File(pictures[1], path="out"), "CREATING_PATH"), (File(pictures[1], more={"FileSize": str(1 << 60)}), "FILESIZE")):
        assert error in refused(lambda: transfer.send(2, [file])), file
    (folder / "out").unlink()

    # It is killed in the middle of a picture: the next start leaves nothing of it.
    transfer.send_chunk(3, [File(pictures[2])], 1, 1, 1000)
    assert list(folder.glob("ORV*.tmp/*"))
    tray.kill()
    taken.close()
    tray, port = start_tray()
    wait_for(lambda: not list(folder.glob("ORV*")), "the rest of the picture to go")
    assert contents() == {"IMG_001.jpg": pictures[0].read_bytes()}

    # A disk that fills up, where the machine allows one: the phone gets its error, the person one message.
    if os.getuid() == 0 and subprocess.run(["mount", "-t", "tmpfs", "-o", "size=200k", "none", folder], stderr=subprocess.DEVNULL).returncode == 0:
        try:
            phone = Phone("127.0.0.1", port)
            large = desktop.folder / "large.jpg"
            large.write_bytes(os.urandom(150 << 10))
            transfer = begin(phone, 3)
            transfer.send_chunk(1, [File(large)], 1, 1, 100 << 10)
            assert refused(lambda: transfer.send(2, [File(large, name="second.jpg")])) == "ERR_INVALID_FILESIZE"
            with contextlib.suppress(OSError):
                (folder / "other").write_bytes(bytes(150 << 10))
            assert refused(lambda: transfer.send_chunk(1, [File(large)], 1, 2, 100 << 10)) == "ERR_ERROR_WRITING_FILE"
            problem = f"What a phone sends can't be saved in “{folder}”: No space left on device. Check that its disk is there, has " \
                      "room and can be written, or choose another folder in the options."
            tray.find(problem)
            (folder / "other").unlink()
            assert not [path for path in folder.rglob("*") if path.is_file() and "ORV" not in str(path)]
            transfer.send(3, [File(pictures[0])])
            transfer.cancel()
            tray.find(problem + "\n\nMirellDesk received 1 item from Ann's phone.")
            phone.close()
            (folder / pictures[0].name).unlink()
            wait_for(lambda: not list(folder.glob("*")), "the parts to go")
        finally:
            time.sleep(0.5)
            subprocess.run(["umount", "-l", folder], check=True)

    # The end tells phones in the middle of a picture.
    phone = Phone("127.0.0.1", port)
    transfer = phone.begin(1)
    head = transfer.announce(1, [File(pictures[1])], 1, 1, 0, 5000, 1) + b"\x0e\0\0\0FILE_CHUNK_BIN" + (5000).to_bytes(8, "little")
    phone.connection.sendall(b"POST / HTTP/1.1\r\nContent-Type: application/octet-stream\r\nContent-Length: %d\r\n\r\n" % (len(head) + 5000)
                             + head + bytes(100))
    wait_for(lambda: list(folder.glob("ORV*")), "the begun picture")
    tray.process.terminate()
    assert refused(phone.answer) == "ERR_SERVER_SHUTDOWN"
    assert tray.process.wait(20) == 0 and contents() == {"IMG_001.jpg": pictures[0].read_bytes()} and not list(folder.glob("ORV*"))
