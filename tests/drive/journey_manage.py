"""Organising: rate, label, tag, turn, rename, move, delete and find; everything is there after a restart."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for


def size(path):
    """As people see it."""
    return subprocess.run(["convert", path, "-auto-orient", "-format", "%wx%h", "info:"], capture_output=True, text=True).stdout


def shows_only(program, name):
    wait_for(lambda: program.rows(name) and not program.rows("IMG_003.jpg"), f"{name} alone")


with Desktop(sys.argv[1], locale="en_US.UTF-8", zone="America/Los_Angeles") as desktop:
    summer = desktop.home / "Pictures/Summer"
    pictures = make_pictures(summer, 12)
    (desktop.home / "Pictures/Best").mkdir()
    (summer / "IMG_005.jpg.xmp").write_text("<x:xmpmeta xmlns:x='adobe:ns:meta/'/>")

    program = desktop.start("MirellDesk", summer)
    program.wait_idle()

    program.click_row("IMG_002.jpg")
    program.keys("ctrl+4", "alt+3", "ctrl+t")
    program.click_row("IMG_003.jpg")
    program.keys("ctrl+bracketright")
    wait_for(lambda: size(pictures[2]) == "600x900", "the turned picture")

    program.click_row("IMG_004.jpg")
    program.keys("F2")
    program.type("Harbour")
    program.keys("Return")
    wait_for((summer / "Harbour.jpg").exists, "the new name")

    # To the trash, with what belongs to it.
    program.click_row("IMG_005.jpg")
    program.keys("Delete")
    program.click("Delete")
    trash = desktop.home / ".local/share/Trash/files"
    wait_for(lambda: (trash / "IMG_005.jpg").exists() and (trash / "IMG_005.jpg.xmp").exists(), "both files in the trash")

    wait_for(lambda: not program.rows("IMG_005.jpg"), "the list to close the gap")

    # Files go where they are dropped.
    program.drag(program.row("IMG_006.jpg"), program.row("Best"), until=(desktop.home / "Pictures/Best/IMG_006.jpg").exists)

    # Another program adds a picture.
    make_pictures(summer, 1, "New.jpg")
    program.row("New.jpg")

    program.wait_idle()
    assert program.close() < 2
    program = desktop.start("MirellDesk", summer)
    program.wait_idle()

    # Only one picture has stars, label and tag.
    program.menu("View", "Panes", "Catalog")
    program.click_row("4 stars")
    shows_only(program, "IMG_002.jpg")
    program.click("Show all")
    for choice in (["Label", "Green"], [31105]):
        program.row("IMG_003.jpg")
        program.menu("View", "Show only", *choice)
        shows_only(program, "IMG_002.jpg")
        program.menu("View", "Show only", "All")
    assert program.close() < 2
