"""A card is imported with new names, a second copy, metadata and deletion; killed programs and a full disk lose nothing."""
import hashlib
import os
import random
import shutil
import subprocess
import sys
import time

from drive import Desktop, contents, make_pictures, wait_for
from drives import have_own_mounts, let_go
from importing import type_folder, wait_for_end

have_own_mounts()


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/{name}.png")


def exif(path, *fields):
    command = ["exiftool", "-s3", *(f"-{field}" for field in fields), path]
    return subprocess.run(command, capture_output=True, text=True, check=True).stdout.split("\n")[:-1]


def sums(folder):
    """Each picture has an end of its own, which stays when something is written into it."""
    return sorted(hashlib.sha1(data[-500_000:]).hexdigest() for name, data in contents(folder).items() if name.endswith(".JPG"))


def mount(folder, *arguments):
    folder.mkdir(parents=True, exist_ok=True)
    subprocess.run(["mount", *arguments, folder], check=True)


def choose(program, name, entry):
    program.click(name)
    program.click_row(entry)


def open_import(program, card):
    desktop.start_again("MirellDesk", f"--detect={card}")
    program.find("Keep a second copy")  # reading the card may show a window of its own before
    program.wait_idle()


def close_outcome(program):
    """After the list of what is missing, which lies above it."""
    for _ in range(2):
        before = len(program.windows())
        program.keys("Escape")
        wait_for(lambda: len(program.windows()) < before, "the window to close")


with Desktop(sys.argv[1], locale="en_GB.UTF-8") as desktop:
    pictures = desktop.home / "Pictures"
    pictures.mkdir()
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()

    # A card is put in, and the window says so.
    card = desktop.folder / "media/EOS"
    image = desktop.folder / "card.img"
    subprocess.run(["truncate", "-s", "64M", image], check=True)
    subprocess.run(["mkfs.ext4", "-q", image], check=True)
    first = card / "DCIM/100CANON"
    mount(desktop.folder / "reader", "-o", "loop", image)
    inside = desktop.folder / "reader/DCIM/100CANON"
    shots = make_pictures(inside, 6, "IMG_{:04}.JPG")
    for i, path in enumerate(shots):
        subprocess.run(["exiftool", "-q", "-overwrite_original", f"-DateTimeOriginal=2026:06:1{i // 3} 10:0{i}:00", path], check=True)
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-n", "-Orientation=6", shots[1]], check=True)
    (inside / "IMG_0002.WAV").write_bytes(b"RIFF spoken about it")
    (inside / "MVI_0007.MP4").write_bytes(b"film" * 1000)
    (inside / "MVI_0007.THM").write_bytes(b"frame")
    other = desktop.folder / "reader/DCIM/101CANON"
    other.mkdir()
    (other / "MVI_0007.MP4").write_bytes(b"flim" * 1000)  # another one of its name and size
    on_card = contents(desktop.folder / "reader/DCIM")
    let_go(desktop.folder / "reader")
    mount(card, "-o", "loop", image)
    program.find("Import…")
    shot("import-notice")
    program.click("Import…")
    program.wait_title("Import")
    program.wait_idle()
    shot("import-dialog")

    # Names by number, a second copy, keywords, and the card is emptied.
    backup = desktop.home / "Backup"
    backup.mkdir()
    program.click("Rename the pictures")
    choose(program, "Template", "Original name and number")
    program.click("Keep a second copy")
    type_folder(program, backup)
    program.click("Metadata for the imported pictures")
    program.wait_title("Metadata for the imported pictures")
    program.click("Headline")
    program.keys("ctrl+a")
    program.type("Lake trip")
    program.click("Done")
    program.wait_title("Import")
    program.click("Add keywords")
    program.wait_title("Add keywords")
    program.type("Lake, Summer")
    program.keys("Return")
    program.wait_title("Import")
    program.click("Delete from the card")
    program.wait_idle()
    shot("import-options")
    program.keys("Return")
    wait_for_end(program)
    shot("import-end")
    names = {name for name in contents(pictures) if not name.endswith(".xmp")}
    assert len(names) == 10 and "IMG_0001 001.JPG" in names and "IMG_0002 002.WAV" in names, names
    assert sorted(contents(backup).values()) == sorted(on_card.values())
    assert not contents(card / "DCIM"), contents(card / "DCIM").keys()
    assert exif(pictures / "IMG_0001 001.JPG", "DateTimeOriginal", "Headline") == ["2026:06:10 10:00:00", "Lake trip"]
    assert exif(pictures / "IMG_0002 002.JPG", "ImageSize") == ["600x900"]  # it stands upright now
    program.click("Show the new pictures")
    program.row("IMG_0001 001.JPG")
    wait_for(lambda: not program.places("Nothing selected"), "the new pictures to be selected")
    program.wait_idle()
    shot("import-shown")
    let_go(card)

    # A folder is offered again without what was imported.
    old = desktop.home / "Old"
    make_pictures(old, 3, "old{}.jpg")
    away = backup.rename(desktop.home / "Away")  # with the drive of the second copies
    open_import(program, old)
    program.keys("Return")
    program.find("Create folder")
    program.keys("Return")
    program.wait_title("Import")
    assert not backup.exists()
    away.rename(backup)
    program.keys("Return")
    wait_for_end(program)
    program.keys("Escape")
    assert {f"old{i} 00{i}.jpg" for i in (1, 2, 3)} <= set(contents(pictures)), contents(pictures).keys()
    open_import(program, old)
    shot("import-nothing-new")
    program.keys("Return")  # nothing is chosen
    program.wait_title("Import")
    program.keys("Escape")
    assert len(list(old.iterdir())) == 3
    program.close()

    # Killed at any moment, and finished by the next import: each picture is there once, and whole.
    source = desktop.home / "Card/DCIM/100"
    for path in make_pictures(source, 40, "K{:03}.JPG"):
        path.write_bytes(path.read_bytes() + os.urandom(600_000))  # as large as from a small camera
    wanted = sums(source)  # 24 MB
    there = desktop.home / "Killed"
    random.seed(seed := int(os.environ.get("SEED", 5)))
    for attempt in range(7):
        program = desktop.start("MirellDesk", pictures)
        program.wait_idle()
        open_import(program, desktop.home / "Card")
        if attempt == 0:
            program.click("Choose a folder")
            there.mkdir()
            type_folder(program, there)
        program.keys("Return")
        if attempt < 6:
            time.sleep(random.random() * 1.5)  # chance is what is tried here
            program.kill()
        else:
            wait_for_end(program)
        arrived = [path for path in there.rglob("*.JPG")]
        assert len(arrived) + len(list(source.iterdir())) >= 40
    arrived = sums(there)
    assert arrived == wanted, f"{len(arrived)} files, {len(set(arrived) - set(wanted))} of them changed"
    program.keys("Escape")

    # A card that is pulled out keeps what it has, and the next import brings the rest.
    shutil.copytree(source, desktop.folder / "reader/DCIM/100", dirs_exist_ok=True)
    pulled = desktop.home / "Pulled"
    pulled.mkdir()
    mount(card, "--bind", desktop.folder / "reader")
    open_import(program, card)
    program.click("Choose a folder")
    type_folder(program, pulled)
    program.keys("Return")
    with program.stopped_when(lambda: len(list(pulled.iterdir())) > 4, "the first pictures"):
        subprocess.run(["umount", "--lazy", card], check=True)
    wait_for_end(program)
    problems = [window for window in program.windows() if window["title"] == "Import from EOS"]
    assert len(problems) == 2, program.windows()  # the outcome, and the list of what is missing
    close_outcome(program)
    mount(card, "--bind", desktop.folder / "reader")
    open_import(program, card)
    program.keys("Return")
    wait_for_end(program)
    assert sums(pulled) == wanted, sorted(contents(pulled))
    program.keys("Escape")

    # What doesn't fit stays on the card, is named, and leaves nothing behind.
    small = desktop.home / "Small"
    mount(small, "-t", "tmpfs", "-o", "size=23m", "none")
    open_import(program, desktop.home / "Card")
    program.click("Choose a folder")
    type_folder(program, small)
    program.keys("Return")
    program.click("Import what fits")
    wait_for_end(program)
    assert len([window for window in program.windows() if window["title"] == "Import from Card"]) == 2
    shot("import-full")
    close_outcome(program)
    assert len(list(source.iterdir())) == 40
    assert set(sums(small)) <= set(wanted)

    # The session ends amid an import: the next start says so, before anybody wipes the card.
    trip, rest = desktop.home / "Trip", desktop.home / "Rest"
    trip.mkdir()
    rest.mkdir()
    picture = make_pictures(desktop.folder, 1, size="90x60")[0].read_bytes()
    for number in range(2000):  # so many small ones take long on any machine
        (trip / f"{number}.JPG").write_bytes(picture + str(number).encode())
    open_import(program, trip)
    program.click("Choose a folder")
    type_folder(program, rest)
    program.keys("Return")
    with program.stopped_when(lambda: any(rest.iterdir()), "the first pictures"):
        program.process.terminate()
    program.close()
    assert len(list(rest.iterdir())) < 2000
    cut_off = "Import from Trip: this wasn't finished when the last session ended. Do it again."
    told = (cut_off, f"Import from Card, {cut_off}")  # on a busy machine, nobody could read of the killed ones yet
    for _ in range(2):  # again, as that was too short
        program = desktop.start("MirellDesk", pictures)
        wait_for(lambda: any(map(program.places, told)), cut_off)
        program.kill()

    # So it does of one that was killed.
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    open_import(program, trip)
    program.keys("Return")
    program.click("Pause")
    wait_for(lambda: "Import from Trip" not in desktop.run(desktop.build / "bin/regedit", "list"), "the first one to be read")
    wait_for(lambda: next(desktop.home.rglob("MirellDesk.running")).read_text(), "the second one to be noted")
    program.kill()
    program = desktop.start("MirellDesk", pictures)
    program.find(cut_off)
    program.close()
    subprocess.run(["umount", "--lazy", card, small], check=True)  # so that their folders can go
