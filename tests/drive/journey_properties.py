"""Captions and keywords fifty pictures, some of them write-protected or damaged; another program reads it all back."""
import json
import shutil
import subprocess
import sys
from pathlib import Path

from drive import Desktop, wait_for

COUNT = 50
PROTECTED, DAMAGED = 7, 11  # by number


def make_pictures(folder):
    folder.mkdir(parents=True)
    first = folder / "picture00.jpg"
    subprocess.run(["convert", "-size", "640x480", "plasma:", str(first)], check=True)
    for i in range(1, COUNT):
        shutil.copy(first, folder / f"picture{i:02}.jpg")
    (folder / f"picture{PROTECTED:02}.jpg").chmod(0o444)
    damaged = folder / f"picture{DAMAGED:02}.jpg"
    damaged.write_bytes(damaged.read_bytes()[:30])


def read(folder, *tags):
    answer = subprocess.run(["exiftool", "-j", *(f"-{tag}" for tag in tags), str(folder)], capture_output=True, text=True).stdout
    return {Path(file["SourceFile"]).name: file for file in json.loads(answer)}


def good_files(folder):
    spared = {f"picture{PROTECTED:02}.jpg", f"picture{DAMAGED:02}.jpg"}
    return sorted(path.name for path in folder.iterdir() if path.name not in spared)


def wait_for_files(folder, tag, value, names):
    wait_for(lambda: (files := read(folder, tag)) and all(files[name].get(tag.split(":")[1]) == value for name in names),
             f"{tag} in {len(names)} files")


def dismiss(program):
    """The message that names those that couldn't be written. The search for faces has a Cancel of its own."""
    program.find("Try again")
    program.keys("Escape")


def main(build):
    with Desktop(build) as desktop:
        pictures = desktop.home / "Pictures" / "Trip"
        make_pictures(pictures)
        names = good_files(pictures)
        program = desktop.start("MirellDesk", pictures)
        program.wait_idle()

        # A title, a description and keywords for all of them; the keyboard alone once the field is reached.
        program.click_row("picture00.jpg")
        program.keys("ctrl+a")
        program.wait_idle()
        program.click("Title")
        program.type("Summer trip")
        program.keys("Tab", "Tab")
        program.type("Along the river")
        program.keys("Tab", "Tab")
        program.type("river, summer")
        program.keys("Return")
        dismiss(program)
        wait_for_files(pictures, "IPTC:ObjectName", "Summer trip", names)
        wait_for_files(pictures, "IPTC:Caption-Abstract", "Along the river", names)
        wait_for_files(pictures, "IPTC:Keywords", ["river", "summer"], names)
        untouched = read(pictures, "IPTC:all")[f"picture{PROTECTED:02}.jpg"]
        assert "ObjectName" not in untouched, untouched

        # On to the next picture while typing.
        program.click_row("picture00.jpg")
        program.wait_idle()
        program.click("Headline")
        program.type("The first one")
        program.keys("Next")
        wait_for_files(pictures, "IPTC:Headline", "The first one", ["picture00.jpg"])

        # What the first one has, onto the others.
        program.click_row("picture00.jpg")
        program.menu("Tools", "Metadata", "Copy metadata…")
        program.click("Copy")
        program.click_row("picture00.jpg")
        program.keys("ctrl+a")
        program.menu("Tools", "Metadata", "Paste metadata")
        dismiss(program)
        wait_for_files(pictures, "IPTC:Headline", "The first one", names)

        # In the View mode the pane goes with the picture.
        program.click_row("picture02.jpg")
        program.keys("Return")
        program.wait_title("picture02")
        program.menu("Window", "Properties")
        program.wait_idle()  # its rows have their places
        program.click("Headline")
        program.keys("ctrl+a")
        program.type("Third")
        program.keys("Next")
        program.wait_title("picture03")
        program.wait_idle()
        program.keys("ctrl+a")
        program.type("Fourth")
        program.keys("Return")
        wait_for_files(pictures, "IPTC:Headline", "Third", ["picture02.jpg"])
        wait_for_files(pictures, "IPTC:Headline", "Fourth", ["picture03.jpg"])
        program.close()


main(sys.argv[1])
