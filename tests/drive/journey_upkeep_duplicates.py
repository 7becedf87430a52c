"""Duplicates are found, looked at and tidied up, in one list and between two; a last copy goes only when somebody says so."""
import shutil
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for


def find(groups):
    program.click("Find")
    wait_for(lambda: program.places(f"Groups of duplicates: {groups}"), f"{groups} groups")


def close():
    wait_for(lambda: program.places("The duplicates have been tidied up"), "the end")
    program.click("Finish")
    program.wait_title("MirellDesk")


with Desktop(sys.argv[1]) as desktop:
    pictures = desktop.home / "Pictures"
    copies = pictures / "Copies"
    make_pictures(pictures, 4)
    copies.mkdir()
    shutil.copy(pictures / "IMG_001.jpg", copies / "again.jpg")
    (copies / "again.jpg.xmp").write_text("sidecar")
    for name in ("IMG_002.jpg", "third.jpg"):
        shutil.copy(pictures / "IMG_002.jpg", copies / name)
    known = subprocess.run(["jdupes", "-r", "-q", pictures], capture_output=True, text=True, check=True).stdout
    assert len(known.strip().split("\n\n")) == 2, known

    program = desktop.start("MirellDesk", pictures)
    program.row("IMG_004.jpg")
    program.wait_idle()
    program.menu("Tools", "Find duplicates…")
    program.wait_title("Find duplicates")
    program.row(str(pictures))  # what the window shows
    find(groups=2)
    program.click_row("again.jpg (2 files)")
    program.click_row("again.jpg")
    program.keys("Delete")
    program.click_row("IMG_002.jpg (3 files)")
    program.click_row("third.jpg")
    program.keys("F2", "ctrl+a")
    program.type("best.jpg")
    program.keys("Return")
    program.row("best.jpg")
    program.click("Next")
    program.row("Delete")
    program.row("Rename")
    program.click("Back")
    wait_for(lambda: program.rows("best.jpg"), "the group of last time")
    program.click("Next")
    program.click("Delete and rename")
    program.click("Move it to the trash")  # the only copy that has a sidecar
    close()
    assert not any((copies / name).exists() for name in ("again.jpg", "again.jpg.xmp", "third.jpg"))
    assert (copies / "best.jpg").exists() and (pictures / "IMG_001.jpg").exists()
    trash = {path.name for path in (desktop.home / ".local/share/Trash/files").iterdir()}
    assert trash == {"again.jpg", "again.jpg.xmp"}, trash

    # Everything is ticked, and nobody wants to lose the picture: Enter keeps it.
    program.menu("Tools", "Find duplicates…")
    program.wait_title("Find duplicates")
    find(groups=1)
    program.click_row("best.jpg")
    program.keys("ctrl+a", "Delete")
    program.click("Next")
    program.click("Delete")
    wait_for(lambda: program.places("Keep it"), "the question")
    box = program.find("Do the same for all that follow")
    program.click_at(box | {"x": box["x"] - box["width"] // 2 + 8})
    program.keys("Return")
    close()
    assert all(path.exists() for path in (pictures / "IMG_002.jpg", copies / "IMG_002.jpg", copies / "best.jpg"))

    # Back to another search, which finds less; then two lists, of which all of one go.
    program.menu("Tools", "Find duplicates…")
    program.wait_title("Find duplicates")
    find(groups=1)
    program.click("Back")
    program.click("Names")
    find(groups=1)
    wait_for(lambda: program.rows("IMG_002.jpg (2 files)"), "the files of one name")
    program.click("Back")
    program.click("Contents")
    program.click("Between two lists")
    wait_for(lambda: len(program.places("Add a folder…")) == 2, "the second list")
    program.click_at(max(program.places("Add a folder…"), key=lambda place: place["y"]))
    program.wait_title("Add a folder")
    program.type(copies)
    program.keys("Return")
    program.wait_title("Find duplicates")
    program.row(str(copies))
    find(groups=1)
    program.click("All of the second list")
    program.click("Next")
    program.click("Delete")
    close()
    assert (pictures / "IMG_002.jpg").exists() and not list(copies.iterdir())
