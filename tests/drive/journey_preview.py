"""What is shown of a picture is what its file holds now; the caption dialog stays where it was put."""
import subprocess
import sys

from drive import Desktop, wait_for, wait_settled


def exiftool(*arguments):
    subprocess.run(["exiftool", "-q", "-overwrite_original", *arguments, picture], check=True)


def shows(model, strongest):
    def colour():
        place = program.row(picture.name)
        return bytes.fromhex(desktop.colour_at(place["x"], place["y"] - 15)[1:])
    wait_for(lambda: model in program.find("InfoPalette")["description"], model)
    program.wait_idle()
    wait_for(lambda: colour()["RGB".index(strongest)] > 240, "the thumbnail")


def open_caption():
    program.wait_title("Summer")
    program.menu("Edit", 2412)
    program.wait_title("Caption")
    return program.find("Set caption")


with Desktop(sys.argv[1]) as desktop:
    picture, thumbnail = desktop.home / "Pictures/Summer/Red.jpg", desktop.home / "blue.jpg"
    picture.parent.mkdir(parents=True)
    subprocess.run(["convert", "-size", "1500x1000", "xc:red", picture], check=True)
    subprocess.run(["convert", "-size", "300x200", "xc:blue", thumbnail], check=True)
    exiftool("-Model=Kestrel 8", f"-ThumbnailImage<={thumbnail}")
    program = desktop.start("MirellDesk", picture.parent)
    program.click_row(picture.name)
    program.menu("View", "Preview", 21995)
    shows("Kestrel 8", "B")

    first = open_caption()
    program.xdo("getactivewindow", "windowmove", 200, 600)
    moved = wait_settled(lambda: (place := program.find("Set caption")) != first and place, "the moved dialog")
    program.keys("Escape")
    program.wait_title("Summer")
    program.close()

    # Meanwhile the file changes, and thumbnails inside files aren't trusted any more.
    exiftool("-Model=Merlin 9")
    desktop.run(desktop.build / "bin/regedit", "set", r"User\Software\Orv Systems\Mirell Hemlar\250", "UseEmbeddedThumbnails", "number", "0")
    program = desktop.start("MirellDesk")
    shows("Merlin 9", "R")
    open_caption()
    wait_for(lambda: program.find("Set caption") == moved, "the dialog in its place")
    program.keys("Escape")
    program.wait_title("Summer")
    program.close()
