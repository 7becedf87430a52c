"""The small viewer: going on, zooming, turning, saving, renaming, copying, deleting, and handing over to the main program."""
import sqlite3
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for


def size(path):
    return subprocess.run(["convert", path, "-auto-orient", "-format", "%wx%h ", "info:"], capture_output=True, text=True).stdout.strip()


with Desktop(sys.argv[1]) as desktop:
    pictures = make_pictures(desktop.home / "Pictures", 5, size="1800x1200")
    folder = pictures[0].parent
    program = desktop.start("MirellGlance", pictures[1])
    program.find("2/5")

    def go(keys, name):
        program.keys(*keys.split())
        program.wait_title(name)

    # Only Space and Backspace go round the ends.
    go("Right", "IMG_003.jpg")
    go("End Page_Down space", "IMG_001.jpg")
    go("BackSpace", "IMG_005.jpg")
    program.xdo("mousemove", program.find("5/5")["x"] + 300, program.find("5/5")["y"] - 300, "click", 4)
    program.wait_title("IMG_004.jpg")

    # A zoom by steps is for this picture, the actual size for all.
    program.find("1800 × 1200, 24 bit, JPG")
    program.keys("plus")
    program.find("70%")
    go("Page_Up", "IMG_003.jpg")
    wait_for(lambda: not program.places("70%"), "the fitted picture")
    program.find("1800 × 1200, 24 bit, JPG")  # keys for the zoom need a picture
    go("slash Page_Up", "IMG_002.jpg")
    program.find("100%")
    go("asterisk Right", "IMG_003.jpg")

    # A turn is saved only when the person says so.
    for answer, stays in (("Cancel", "IMG_003.jpg"), ("Don't save", "IMG_004.jpg"), ("Save", "IMG_005.jpg")):
        if answer != "Don't save":
            program.find("1800 × 1200, 24 bit, JPG")
            program.keys("bracketright")
        program.find("1200 × 1800, 24 bit, JPG")
        go("Page_Down", "Save picture")
        program.click(answer)
        program.wait_title(stays)
    assert [size(path) for path in pictures[2:4]] == ["1800x1200", "1200x1800"]

    go("ctrl+s", "Save picture as")
    program.type("zoo.png")
    program.keys("Return")
    program.find("5/6")
    assert size(folder / "zoo.png") == "1800x1200"
    program.wait_title("IMG_005.jpg")

    program.keys("ctrl+c")
    wait_for(lambda: "image/png" in desktop.run("xclip", "-o", "-selection", "clipboard", "-t", "TARGETS"), "the clipboard")
    copied = desktop.folder / "copied.png"
    subprocess.run(["xclip", "-o", "-selection", "clipboard", "-t", "image/png"], env=desktop.env, stdout=copied.open("wb"), check=True)
    assert size(copied) == "1800x1200"

    # What belongs to a picture goes with it.
    (folder / "IMG_005.jpg.xmp").write_text("<x:xmpmeta xmlns:x='adobe:ns:meta/'/>")
    go("F2", "Rename")
    program.keys("ctrl+a")
    program.type("Beach")
    go("Return", "Beach.jpg")
    program.find("1/6")
    program.keys("Delete")
    program.click("Delete")
    program.wait_title("IMG_001.jpg")
    assert sorted(path.name for path in (desktop.home / ".local/share/Trash/files").iterdir()) == ["Beach.jpg", "Beach.jpg.xmp"]

    # A second start hands its file over. Only the page that is seen is turned.
    subprocess.run(["convert", "-size", "300x200", "xc:red", "xc:blue", folder / "pages.tif"], check=True)
    assert desktop.start("MirellGlance", folder / "pages.tif").process.wait(20) == 0
    program.find("Page 1 of 2")
    program.keys("shift+Right")
    program.find("Page 2 of 2")
    go("bracketleft shift+Left", "Save picture")
    program.click("Save")
    program.find("Page 1 of 2")
    assert size(folder / "pages.tif") == "300x200 200x300"
    program.wait_title("pages.tif")
    program.keys("shift+Right")
    program.find("200 × 300, 48 bit, TIF")

    # Several are opened while it asks: it asks once, and turns once.
    go("Home", "IMG_001.jpg")
    program.find("1800 × 1200, 24 bit, JPG")
    program.keys("bracketright")
    program.find("1200 × 1800, 24 bit, JPG")
    for _ in range(8):
        desktop.start_again("MirellGlance", pictures[1])
    program.click("Save")
    program.wait_title("IMG_002.jpg")
    assert size(pictures[0]) == "1200x1800"

    # The bars are as they were left, though somebody keeps the settings' file locked for a while.
    settings = sqlite3.connect(next(desktop.home.rglob("Settings.db")), isolation_level=None)
    settings.execute("begin immediate")
    program.keys("ctrl+shift+t", "Escape")
    wait_for(lambda: "settings can't be written" in program.log.read_text(), "the first attempt")
    settings.close()
    assert program.process.wait(20) == 0
    program = desktop.start("MirellGlance", pictures[0])
    program.find("1/6")
    assert not program.places(32778)
    program.keys("f")
    wait_for(lambda: not program.places("1/6"), "the whole screen")
    program.keys("Menu")
    program.click(4415)
    program.find("1/6")

    # The main program takes over and selects the picture in its folder.
    program.keys("Return")
    assert program.process.wait(30) == 0
    wait_for(lambda: desktop.run("xdotool", "search", "--name", "Pictures"), "the main program")
    desktop.run(desktop.build / "bin/MirellDesk", "--kill")
