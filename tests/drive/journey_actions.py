"""A person records what he does to a photograph, plays it on others, and takes the action to another computer."""
import os
import subprocess
import sys

from drive import Desktop, wait_for

PHOTO = os.environ.get("PHOTO", "/usr/share/forensics-samples/original-files/pic2/IMG_20200608_111614.jpg")
SHOTS = os.environ.get("SHOTS")  # a folder for a picture of each step


def shot(desktop, name):
    if SHOTS:
        desktop.shot(f"{SHOTS}/{name}.png")


def convert(*arguments):
    subprocess.run(["convert", *map(str, arguments)], check=True)


def size_of(file):
    return tuple(map(int, subprocess.run(["identify", "-format", "%w %h", file], capture_output=True, text=True).stdout.split()))


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures"
    folder.mkdir(exist_ok=True)
    photo, mark = folder / "IMG_001.jpg", desktop.folder / "mark.png"
    convert(PHOTO, "-resize", "900x600!", photo)
    convert("-size", "200x100", "xc:red", mark)

    def seen(part="700x600+400+140"):
        """The picture, or another part of the screen, once it is drawn."""
        def look():
            program.wait_idle()
            return desktop.run("sh", "-c", f"import -window root -crop {part} -depth 8 rgb:- | cksum")
        return wait_for(lambda: (first := look()) == look() and first, "the picture to rest")

    def paint(start, end):
        program.drag_once({"x": start[0], "y": start[1]}, {"x": end[0], "y": end[1]}, None)

    def done():
        program.wait_idle()
        program.click("Done")
        wait_for(lambda: not program.places("Cancel"), "the page to close")
        program.wait_idle()

    program = desktop.start("MirellDesk", "--edit", photo)
    program.find("900 × 600, 24 bit")
    program.menu("Tools", "Actions", "Record an action")
    program.find("Stop and save…")
    program.keys("m")
    paint((600, 300), (900, 500))
    program.menu("Filter", "Colour", "Black and white")
    done()
    program.keys("ctrl+d", "b")
    program.find("Spacing of the dabs")
    paint((650, 350), (850, 450))
    program.menu("Filter", "Add", "Watermark")
    program.find("Picture")
    program.click_at(max((p for p in program.places("Picture") if p["x"] < 300), key=lambda p: p["x"]))  # not its caption
    program.wait_title("Choose a watermark")
    program.type(str(mark))
    program.keys("Return")
    program.wait_title("IMG_001")
    done()
    program.menu("Filter", "Add", "Text")
    program.wait_focus("QPlainTextEdit")
    program.type("<Image:Date taken>")
    done()
    program.keys("ctrl+j")
    program.find("IMG_001.jpg copy 1")
    program.keys("ctrl+F7")
    program.keys("shift+Tab", "shift+Tab", "shift+Tab", "Down")  # Screen
    program.wait_idle()
    shot(desktop, "blend")
    program.menu("Layer", "New adjustment", "Negative")
    program.find("Negative 1")
    program.keys("ctrl+z")
    wait_for(lambda: not program.places("Negative 1"), "the adjustment to be undone")
    program.menu("Layer", "New adjustment", "Black and white")
    program.find("Black and white 1")
    program.menu("Filter", "Geometry", "Crop")
    program.find("Cancel")
    program.wait_idle()
    program.keys("Return")
    program.find("450 × 300, 24 bit")
    made = seen()
    shot(desktop, "recorded")

    program.click("Stop and save…")
    program.wait_title("Save the action")
    program.type("Everything")
    program.keys("Tab")
    program.type("Journey")
    shot(desktop, "save")
    program.keys("Return")
    program.wait_title("IMG_001")
    program.wait_idle()  # a menu that opens while the window comes back closes again
    program.menu("Edit", "Undo all")
    opened = seen()
    program.close()

    # The same picture becomes the same again, in one step.
    program = desktop.start("MirellDesk", "--edit", photo)
    program.find("900 × 600, 24 bit")
    program.keys("ctrl+F11")
    program.row("Auto improve")
    thumbnails = "800x120+60+740"
    made_of_first = seen(thumbnails)
    shot(desktop, "pane")
    program.menu("Tools", "Actions", "Journey", "Everything", "Run")
    program.find("450 × 300, 24 bit")
    wait_for(lambda: seen(thumbnails) != made_of_first, "the actions to show what they make of the new picture")
    program.keys("ctrl+F11")
    wait_for(lambda: seen() == made, "the same pixels")
    program.keys("ctrl+z")
    program.find("900 × 600, 24 bit")
    assert seen() == opened
    assert not program.places("Not saved")

    # Of several layers it would change only one.
    def can_run():
        return program.places("PlayAction")[0]["enabled"]
    program.keys("ctrl+F11", "ctrl+j")
    program.click("IMG_001.jpg copy 1")
    wait_for(can_run, "the action to fit one layer")
    program.keys("shift+Down")
    wait_for(lambda: not can_run(), "two layers to be too many")
    program.keys("Up")
    wait_for(can_run, "the action to fit one layer again")
    program.keys("ctrl+z")
    wait_for(lambda: not program.places("Not saved"), "the copy to be undone")
    program.close()

    # On files: what can't be read is named, and the others are made.
    convert(photo, "-rotate", "90", folder / "portrait.jpg")
    convert(photo, "-resize", "600x300!", "-depth", "16", folder / "deep.tif")
    (folder / "damaged.jpg").write_bytes(photo.read_bytes()[:300])
    program = desktop.start("MirellDesk", folder)
    program.click_row("deep.tif")
    program.keys("ctrl+a")
    program.wait_idle()
    program.menu("Tools", "Actions", "Journey", "Everything", "Run")
    program.wait_title("Actions: problems")
    program.row("damaged.jpg")
    shot(desktop, "problems")
    program.keys("Escape")
    program.wait_title("Pictures")
    assert size_of(folder / "IMG_001_0.jpg") == (450, 300)
    assert size_of(folder / "portrait_0.jpg")
    assert size_of(folder / "deep_0.jpg")
    assert not (folder / "damaged_0.jpg").exists()

    program.keys("ctrl+F11")
    program.wait_title("Actions")
    program.click("Export actions")
    program.wait_title("Export actions")
    program.click("PackageName")
    program.type("Mine")
    program.keys("Tab", "ctrl+a")
    program.type(str(desktop.folder))
    program.keys("shift+Tab", "shift+Tab", "space")  # all
    shot(desktop, "export")
    program.click("Export")
    program.wait_title("MirellDesk")
    shot(desktop, "exported")
    program.keys("Return")
    program.wait_title("Actions")
    carried = (desktop.folder / "Mine.orvapk").read_bytes()

with Desktop(sys.argv[1]) as desktop:
    package = desktop.folder / "Other.orvapk"
    package.write_bytes(carried)
    program = desktop.start("MirellDesk", desktop.home)
    program.wait_idle()
    program.keys("ctrl+F11")
    program.wait_title("Actions")
    program.click("Import actions")
    program.wait_title("Import actions")
    program.click("PackagePath")
    program.type(str(package))
    shot(desktop, "import")
    program.keys("Return")
    program.wait_title("MirellDesk")
    shot(desktop, "imported")
    program.keys("Return")
    program.wait_title("Actions")
    program.keys("Escape")
    program.menu("Tools", "Actions", "Journey", "Everything")
