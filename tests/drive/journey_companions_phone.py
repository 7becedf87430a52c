"""A phone is connected by the code on the screen, refused, accepted, and sends pictures, a film, a burst and an edited picture
with each rule for names that are taken; they are in the folder, in the alert and in the catalog."""
import os
import re
import subprocess
import sys
import time
from pathlib import Path

from drive import SAMPLES, Desktop, command_line, make_pictures, wait_for
from phone import File, Phone, Refused


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/{name}.png")


def companion():
    return next((process for process in desktop.processes() if "/MirellTray" in command_line(process)), None)


def open_ports():
    """On which the companion listens."""
    own = {os.readlink(file) for file in Path(f"/proc/{companion()}/fd").iterdir() if file.is_symlink()}
    lines = [line.split() for kind in ("tcp", "tcp6") for line in Path("/proc/net", kind).read_text().splitlines()[1:]]
    return [int(line[1].split(":")[1], 16) for line in lines if line[3] == "0A" and f"socket:[{line[9]}]" in own]


def read_code():
    picture = desktop.folder / "screen.png"
    desktop.shot(picture)
    found = subprocess.run(["zbarimg", "--quiet", "--raw", "-Sdisable", "-Sqrcode.enable", picture], capture_output=True, text=True)
    return found.stdout.strip()


def connect():
    return Phone.from_link(wait_for(read_code, "a code that can be read"))


def received(pattern="**/*"):
    return {path.relative_to(folder).as_posix(): path.read_bytes() for path in folder.glob(pattern) if path.is_file()}


def answer(phone, button):
    """What a request gets that a person answers meanwhile, in the companion's own window."""
    pid = os.fork()
    if pid == 0:
        try:
            tray.click(button)
        finally:
            os._exit(0)
    try:
        return phone.begin(1, "Skip")
    finally:
        os.waitpid(pid, 0)


with Desktop(sys.argv[1], locale="en_GB.UTF-8") as desktop:
    pictures = desktop.home / "Pictures"
    pictures.mkdir()
    folder = pictures / "MirellDesk Mobile Sync"
    source = desktop.folder / "phone"
    own = make_pictures(source, 6)
    photo, film = next(SAMPLES.glob("pic1/*.JPG")), next(SAMPLES.glob("movie1/*.mp4"))
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()

    # The companion starts by itself, and nothing listens before somebody wants it.
    wait_for(companion, "the companion")
    tray = desktop.started_by(program, "MirellTray")
    tray.ask({"state": True})
    assert not open_ports() and not list(desktop.home.glob(".config/autostart/*"))

    program.menu("File", "Import", "From a phone by Wi-Fi…")
    program.click("Start receiving")
    phone = connect()
    assert open_ports() and phone.status()["status_ver"] == "1.0"
    shot("connect")

    # Refused, until receiving is started anew.
    for attempt in (lambda: answer(phone, "Don't receive"), lambda: phone.begin(1)):
        try:
            attempt()
            raise AssertionError("a phone was let in")
        except Refused as why:
            assert str(why) == "ERR_INVALID_REQUEST"
    assert not folder.exists()
    program.click("Stop receiving")
    wait_for(lambda: not open_ports(), "the port to be closed")
    program.click("Start receiving")
    phone = connect()
    transfer = answer(phone, "Receive")
    program.keys("Escape")

    # A picture and a film, with their dates.
    transfer.send(1, [File(photo, path="2024/05", date="2024-05-01 13:45:10.250")])
    assert received() == {f"2024/05/{photo.name}": photo.read_bytes()}
    assert (folder / "2024/05" / photo.name).stat().st_mtime == 1714571110.25
    shot("alert")
    tray.find("MirellDesk received 1 item from Ann's phone.")
    tray.click("Open the folder")
    program.row(photo.name)
    program.wait_title("05")
    program.keys("ctrl+w")  # the first window has the new folder, too
    wait_for(lambda: len(program.windows()) == 1, "one window")
    program.row("Mobile sync")
    photos = sorted(SAMPLES.glob("pic*/*.[Jj][Pp][Gg]"))
    transfer = phone.begin(len(photos), "Skip")
    for number, each in enumerate(photos, 1):
        transfer.send(number, [File(each, path="DCIM")])
    assert received("DCIM/*") == {f"DCIM/{each.name}": each.read_bytes() for each in photos}
    assert all(int((folder / "DCIM" / each.name).stat().st_mtime) == int(each.stat().st_mtime) for each in photos)
    transfer = phone.begin(3, "Rename")
    transfer.send(1, [File(film)])
    assert (folder / film.name).read_bytes() == film.read_bytes()

    # A burst, and an edited picture with its original; then the same names again.
    transfer.send(2, [File(frame, name="burst.jpg", burst=number, represents=number == 2) for number, frame in enumerate(own[:3], 1)])
    assert sorted(received("burst*")) + sorted(received("burst/*")) == ["burst.jpg", "burst/burst_01.jpg", "burst/burst_02.jpg",
                                                                        "burst/burst_03.jpg"]
    edited = [File(own[3], name="edited.jpg"), File(own[4], name="edited.jpg", representation="Original")]
    assert transfer.send(3, edited)["FileTransferSuccess"]
    before = received()
    other = [File(own[5], name="edited.jpg"), File(own[4], name="edited.jpg", representation="Original")]
    assert phone.begin(1, "Skip").send(1, other)["Collision"] == {"Skip": True} and received() == before
    assert phone.begin(1, "Auto").send(1, edited)["Collision"] == {"SkipSet": [1, 2]} and received() == before
    assert phone.begin(1, "Rename").send(1, other)["Collision"]["Rename"][0]["NewFileName"] == "edited[001].jpg"
    assert received("[[]Originals]/*").keys() == {"[Originals]/edited.jpg", "[Originals]/edited[001].jpg"}
    assert phone.begin(1, "Overwrite").send(1, other)["Collision"] == {"Overwrite": [1, 2]}
    assert (folder / "edited.jpg").read_bytes() == Path(own[5]).read_bytes()
    assert Path(own[3]).read_bytes() in [file.read_bytes() for file in desktop.home.glob(".local/share/Trash/files/*")]

    # Sets that the phone gives up, a transfer that it cancels, and one that breaks off: nothing of them stays.
    before = received()
    transfer = phone.begin(3)
    transfer.skip(1, 3)
    transfer.send_chunk(2, [File(film, name="half.mp4")], 1, 1)
    transfer.cancel()
    broken = Phone(*phone.address)
    transfer = broken.begin(1)
    transfer.send_chunk(1, [File(film, name="half.mp4")], 1, 1)
    transfer.cancel()
    assert received() == before

    # A phone that skips the rest and ends tells what has come all the same.
    transfer = phone.begin(4, "Rename")
    longest = File(own[1], name="x" * 251 + ".jpg")
    transfer.send(1, [longest])
    try:
        transfer.send(2, [longest])
        raise AssertionError("there was room for a number")
    except Refused as why:
        assert str(why) == "ERR_PATH_TOO_LONG_RENAME"
    transfer.skip(3, 4)
    transfer.end()
    tray.find("MirellDesk received 3 items from Ann's phone.")

    # What the person sees: the folder in the tree, and a search that finds the pictures.
    program.click_row("Mobile sync")
    program.row("edited.jpg")
    program.keys("ctrl+f")
    program.click("File names")
    program.type("edited")

    def search_again():
        program.keys("Return")
        program.wait_idle()
        return program.rows("edited.jpg") and not program.rows(film.name)
    wait_for(search_again, "the received pictures in the catalog", 60)
    shot("found")

    # Another folder holds at once. What comes while the program is closed is in the catalog after its next start.
    other_folder = desktop.home / "From Ann"
    other_folder.mkdir()
    program.menu("Tools", "Options…")
    program.click_row("General")
    program.type("mob")
    program.click("Browse…")
    program.wait_title("Choose the folder for pictures from phones")
    program.type(f"{other_folder}/")
    program.keys("alt+c")
    program.wait_title("Options")
    program.click("Save")
    wait_for(lambda: "Options" not in program.title(), "the options to close")
    program.close()
    phone.begin(1).send(1, [File(own[0], name="late.jpg")])
    assert (other_folder / "late.jpg").read_bytes() == Path(own[0]).read_bytes()
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    program.row("Mobile sync")
    program.keys("ctrl+f")
    program.click("File names")
    program.keys("ctrl+a")
    program.type("late")
    program.click("Search in")
    program.keys("Home", "Return")
    wait_for(lambda: (program.keys("Return"), program.wait_idle(), program.rows("late.jpg"))[2], "what came meanwhile", 60)
    shot("late")

    # A request by another program, as it comes.
    request = desktop.folder / "request"
    request.write_bytes(b"\x0d\0\0\0SERVER_STATUS\1\0\0\0\0\0\0\0?")
    said = subprocess.run(["curl", "--silent", "--data-binary", f"@{request}", "-H", "Content-Type: application/octet-stream",
                           f"http://127.0.0.1:{phone.address[1]}/"], capture_output=True).stdout
    assert re.search(rb'SERVER_STATUS_RESPONSE_JSON8.*"software":"MirellHemlar"', said, re.S), said
    phone.close()

# The icon's menu shows the code, too, and that window doesn't keep the question from being answered.
with Desktop(sys.argv[1]) as desktop:
    (desktop.home / "Pictures").mkdir()
    desktop.start_panel()
    tray = desktop.start("MirellTray")

    def choose(item):
        time.sleep(0.5)  # right after a click into its menu, one on the icon would be a double click
        tray.click_at(desktop.panel_icon())
        tray.click(item)
    choose("Start Mobile Sync")
    wait_for(open_ports, "the port")
    choose("Show Mobile Sync details…")
    phone = connect()
    answer(phone, "Receive").send(1, [File(photo)])
    tray.click("OK")
    choose("Stop Mobile Sync")
    wait_for(lambda: not open_ports(), "the port to be closed")
    assert list(desktop.home.glob("Pictures/*/*.JPG"))
