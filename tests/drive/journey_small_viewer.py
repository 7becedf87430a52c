"""The small viewer opens a picture, goes on, turns one and saves it, saves another one as PNG, deletes it, and hands over to the main program."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for


def size(path):
    return subprocess.run(["identify", "-format", "%wx%h", path], capture_output=True, text=True).stdout


with Desktop(sys.argv[1]) as desktop:
    pictures = make_pictures(desktop.home / "Pictures", 5)
    program = desktop.start("MirellGlance", pictures[1])
    program.wait_title("IMG_002.jpg")
    program.keys("Right")
    program.wait_title("IMG_003.jpg")
    program.keys("f", "f", "plus", "asterisk")
    program.find("900 × 600, 24 bit, JPG")

    program.keys("bracketright")
    program.find("600 × 900, 24 bit, JPG")
    program.keys("Page_Down")
    program.wait_title("Save picture")  # the window manager has put it in its place
    program.click("Save")
    program.wait_title("IMG_004.jpg")
    wait_for(lambda: size(pictures[2]) == "600x900", "the turned picture")

    program.keys("ctrl+s")
    program.wait_title("Save picture as")
    program.type("zoo.png")
    program.keys("Return")
    wait_for(lambda: size(pictures[0].with_name("zoo.png")) == "900x600", "the picture under its new name")

    program.keys("Delete")
    program.wait_title("IMG_005.jpg")
    assert not pictures[3].exists()
    assert (desktop.home / ".local/share/Trash/files/IMG_004.jpg").exists()

    # A damaged file shows what it can or says so; the next key goes on.
    pictures[0].write_bytes(b"no picture at all")
    program.keys("Home")
    program.wait_title("IMG_001.jpg")
    program.keys("Page_Down")
    program.wait_title("IMG_002.jpg")

    # The main program takes over and selects the picture in its folder.
    program.keys("Return")
    assert program.process.wait(10) == 0
