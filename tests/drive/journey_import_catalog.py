"""Whole folders are catalogued by the wizard, from Manage and Media, and descriptions of another program become captions."""
import os
import sys
import zipfile

from drive import Desktop, copy_photos, make_pictures, wait_for
from tables import read_table


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/{name}.png")


with Desktop(sys.argv[1], locale="en_GB.UTF-8") as desktop:
    def names():
        return {row["NAME"] for row in read_table(catalog, "Asset")}

    pictures = desktop.home / "Pictures"
    make_pictures(pictures / "2019/May", 3, "may{}.jpg")
    copy_photos(pictures / "2020", "lake.jpg", "hill.jpg")
    packed = make_pictures(desktop.folder, 1, "inside.jpg")[0]
    with zipfile.ZipFile(pictures / "old.zip", "w") as archive:
        archive.write(packed, "inside.jpg")
    (pictures / "letter.txt").write_text("no picture")
    empty = desktop.home / "Empty"
    empty.mkdir()

    program = desktop.start("MirellDesk", empty)
    program.wait_idle()
    catalog = next((desktop.home / ".local/share/Orv Systems/Catalogs").glob("*/Default"))
    program.menu("Tools", "Catalog", "Catalog folders…")
    program.wait_title("Add folders to the catalog")
    program.row("Pictures")
    program.click("Also what is in archives, such as ZIP files")
    shot("catalog-folders")
    program.click("Add to the catalog")
    program.find("All files are in the catalog.")
    shot("catalog-done")
    program.keys("Return")
    wait_for(lambda: names() >= {"may1.jpg", "may3.jpg", "lake.jpg", "inside.jpg"}, "all pictures in the catalog")
    assert "letter.txt" not in names()

    # In Media mode, and in the background.
    make_pictures(pictures / "2021", 40, "later{}.jpg")
    program.click("Media")
    program.click("Show my pictures")
    program.wait_title("Media")
    program.wait_idle()
    program.menu("File", "Catalog folders…")
    program.wait_title("Add folders to the catalog")
    program.click("Add to the catalog")
    program.keys("Return")  # "Go on in the background", or it was quick
    program.wait_title("Media")
    wait_for(lambda: "later40.jpg" in names(), "the later pictures")
    program.row("later40.jpg")

    # Captions from another program's file.
    (pictures / "2020/descript.ion").write_text('lake.jpg The lake at noon\n"Hill.JPG" Up there\n')
    program.click("Manage")
    program.menu("Tools", "Metadata", "Description files", "Import descriptions…")
    program.wait_title("Import descriptions")
    program.type(pictures / "2020/descript.ion")
    program.keys("Return")
    program.click("Import")
    program.find("Files with a new caption: 2")
    program.keys("Return")
    wait_for(lambda: {"The lake at noon", "Up there"} <= {row["CAPTION"] for row in read_table(catalog, "Asset")}, "the captions")
    program.close()
