"""Nothing is lost by saving, copying or renaming, nor by a catalog whose files were cut."""
import os
import sys

from drive import Desktop, make_pictures, wait_for


def rated(program, stars, name, other):
    program.wait_idle()
    program.menu("View", "Show only", "Rating", f"{stars} stars")
    wait_for(lambda: not program.rows(other), f"“{other}” to go")
    program.row(name)
    program.menu("View", "Show only", "All")
    program.row(other)


def rate(program, name, stars):
    program.click_row(name)
    program.keys(f"ctrl+{stars}")
    program.wait_idle()


with Desktop(sys.argv[1]) as desktop:
    folder, trash = desktop.home / "Pictures/Trip", desktop.home / ".local/share/Trash/files"
    catalog = desktop.home / ".local/share/Orv Systems/Catalogs/250Hemlar/Default"
    first, second, third = make_pictures(folder, 3, "{}.jpg")
    os.mkfifo(folder / "pipe.jpg")
    os.mkfifo(folder / "1.jpg.xmp")
    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    rate(program, "1.jpg", 2)
    rate(program, "2.jpg", 3)
    rate(program, "3.jpg", 4)
    rated(program, 4, "3.jpg", "1.jpg")
    assert program.close() < 5
    (folder / "1.jpg.xmp").unlink()

    # Every picture takes the name of the next, and the catalog loses its settings and half of its folders.
    for number in (3, 2, 1):
        (folder / f"{number}.jpg").rename(folder / f"{number + 1}.jpg")
    program = desktop.start("MirellDesk", folder)
    rated(program, 2, "2.jpg", "3.jpg")
    rated(program, 3, "3.jpg", "2.jpg")
    program.close()
    (catalog / "Config.dbf").unlink()
    os.truncate(catalog / "Folder.dbf", (catalog / "Folder.dbf").stat().st_size // 2)
    program = desktop.start("MirellDesk", folder)
    program.click("OK")  # what was lost
    assert len(list(catalog.glob("Damaged */Folder.dbf"))) == 1
    rated(program, 4, "4.jpg", "2.jpg")
    program.close()
    os.truncate(catalog / "FolderRoot.dbf", 0)  # every drive
    program = desktop.start("MirellDesk", folder)
    program.click("OK")
    rated(program, 4, "4.jpg", "2.jpg")

    # Saved over another picture: Enter doesn't agree, and what is replaced is in the trash.
    old = (folder / "4.jpg").read_bytes()
    program.click_row("2.jpg", double=True)
    program.wait_title("2.jpg")
    program.wait_idle()
    program.keys("ctrl+shift+s")
    program.wait_title("Save")
    program.type("4")
    program.keys("Return")
    program.find("Replace")
    program.keys("Return")
    wait_for(lambda: not program.places("Replace"), "the question to go")
    assert (folder / "4.jpg").read_bytes() == old
    program.click("Save")
    program.click("Replace")
    program.wait_title("4.jpg")
    assert (trash / "4.jpg").read_bytes() == old
    program.close()
    (folder / "4.jpg").unlink()

    # A camera file whose sidecar would take the name of another's; then a pair that is there already.
    card = desktop.home / "Pictures/Card"
    make_pictures(card, 1, "x.jpg")
    for path, text in ((folder / "x.CRW", "a"), (folder / "x.xmp", "ours"), (card / "x.KDC", "b"), (card / "x.xmp", "theirs")):
        path.write_text(text)
    program = desktop.start("MirellDesk", card)
    program.click_row("x.KDC")
    program.keys("ctrl+a", "alt+c")
    program.wait_title("Copy to folder")
    program.type(str(folder))
    program.keys("Return")
    program.click("Keep both")
    wait_for((folder / "x_2.xmp").exists, "the sidecar of the copy")
    program.wait_notice("copied")
    assert (folder / "x.xmp").read_text() == "ours" and (folder / "x_2.KDC").exists()
    assert sorted(path.name for path in folder.glob("x*.jpg")) == ["x_2.jpg"]
    program.close()

    # The small viewer turns and renames a rated picture.
    viewer = desktop.start("MirellGlance", folder / "3.jpg")
    viewer.wait_title("3.jpg")
    viewer.wait_idle()
    viewer.keys("bracketright", "Prior")
    viewer.click("Save")
    viewer.wait_title("2.jpg")
    viewer.keys("Next")
    viewer.wait_title("3.jpg")
    viewer.keys("F2")
    viewer.wait_title("Rename")
    viewer.type("upright")
    viewer.keys("Return")
    viewer.wait_title("upright.jpg")
    viewer.close()
    program = desktop.start("MirellDesk", folder)
    rated(program, 3, "upright.jpg", "2.jpg")
    program.close()

    # What it saves over takes its rating to the trash, and back.
    viewer = desktop.start("MirellGlance", folder / "2.jpg")
    viewer.wait_title("2.jpg")
    viewer.wait_idle()
    viewer.keys("ctrl+s")
    viewer.wait_title("Save")
    viewer.type("~/Pictures/Trip/upright")
    viewer.keys("Return")
    viewer.click("Replace")
    wait_for((trash / "upright.jpg").exists, "the replaced picture")
    viewer.wait_title("2.jpg")
    viewer.close()
    program = desktop.start("MirellDesk", folder)
    program.row("upright.jpg")
    program.wait_idle()
    program.menu("View", "Show only", "Rating", "3 stars")
    wait_for(lambda: not program.rows("upright.jpg"), "the new picture to have no stars")
    program.menu("View", "Show only", "All")
    program.close()
    (trash / "upright.jpg").rename(folder / "upright.jpg")

    # A mistyped catalog isn't made.
    program = desktop.start("MirellDesk", "--database", desktop.home / "Tpyo.dbin", folder)
    program.click("Use the usual one")
    rated(program, 3, "upright.jpg", "2.jpg")
    assert not list(desktop.home.glob("Tpyo*"))
