"""Other programs work in the folder that is shown; a rating and the file next to a picture follow its new name."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for


def place(program, name):
    return next(((row["y"], row["x"]) for row in program.rows(name)), (0, 0))


with Desktop(sys.argv[1]) as desktop:
    pictures = desktop.home / "Pictures/Coast"
    make_pictures(pictures, 12)
    (pictures / "IMG_003.jpg.xmp").write_text("<x:xmpmeta xmlns:x='adobe:ns:meta/'/>")
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    program.row("IMG_012.jpg")

    # New, renamed and deleted elsewhere.
    make_pictures(pictures, 1, "Ship.jpg")
    program.row("Ship.jpg")
    (pictures / "Ship.jpg").rename(pictures / "Boat.jpg")
    program.row("Boat.jpg")
    wait_for(lambda: not program.rows("Ship.jpg"), "the old name to go")
    wait_for(lambda: place(program, "Boat.jpg") < place(program, "IMG_001.jpg"), "the new name to take its place")
    program.click_row("Boat.jpg")
    program.wait_idle()
    (pictures / "Boat.jpg").rename(pictures / "Yacht.jpg")
    program.find("Yacht.jpg")  # among the properties
    program.menu("Edit", "Select", 2040)
    program.find("Files: 13, folders: 0")
    (pictures / "IMG_005.jpg").unlink()
    program.find("Files: 12, folders: 0")
    wait_for(lambda: not program.rows("IMG_005.jpg"), "the deleted picture to go")
    (pictures / "IMG_006.jpg").rename(pictures / ".IMG_006.jpg")
    wait_for(lambda: not program.rows("IMG_006.jpg") and not program.rows(".IMG_006.jpg"), "the hidden picture to go")

    # A rated picture gets another name; what stands next to it goes along.
    program.click_row("IMG_003.jpg")
    program.keys("ctrl+4")
    program.wait_idle()
    program.keys("F2", "ctrl+a")
    program.type("Lighthouse.jpg")
    program.keys("Return")
    program.row("Lighthouse.jpg")
    wait_for(lambda: (pictures / "Lighthouse.jpg.xmp").exists(), "the file next to it")

    # Into the trash and out of the list.
    program.click_row("IMG_008.jpg")
    program.keys("Delete")
    wait_for(lambda: len(program.windows()) > 1, "the question")
    program.wait_idle()
    program.click("Delete")
    wait_for(lambda: not program.rows("IMG_008.jpg"), "the deleted picture to go")
    assert (desktop.home / ".local/share/Trash/files/IMG_008.jpg").exists()

    # A new one comes into the group of its year, which only the scan can tell.
    program.menu("View", "Group by", "Date taken", "Year")
    program.wait_idle()
    program.row("No date")
    dated = make_pictures(desktop.folder, 1, "Dated.jpg")[0]
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2021:05:01 10:00:00", dated], check=True)
    dated.rename(pictures / "Dated.jpg")
    program.row("2021")
    program.menu("View", "Group by", "No groups")

    # The folder itself gets another name.
    pictures.rename(desktop.home / "Pictures/Shore")
    program.wait_title("Shore")
    program.row("Lighthouse.jpg")

    # The catalog finds it by its new name, from anywhere.
    program.click_row("Pictures")
    program.wait_idle()
    program.click("QuickSearch")
    program.type("lighthouse")
    program.keys("Return")
    program.wait_idle()
    program.row("Lighthouse.jpg")
    assert program.close() < 2

    # Others move it while the program doesn't run: its record follows, and none stays behind.
    best = desktop.home / "Pictures/Best"
    best.mkdir()
    (desktop.home / "Pictures/Shore/Lighthouse.jpg").rename(best / "Lighthouse.jpg")
    make_pictures(best, 1, "Plain.jpg")
    program = desktop.start("MirellDesk", best)
    program.row("Plain.jpg")
    program.wait_idle()
    program.click("QuickSearch")
    program.type("lighthouse")
    program.keys("Return")
    wait_for(lambda: not program.rows("Plain.jpg"), "the result of the search")
    program.wait_idle()
    assert len(program.rows("Lighthouse.jpg")) == 1
    assert program.close() < 2
