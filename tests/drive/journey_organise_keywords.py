"""A list of keywords comes from a text file and goes into one; buttons give those that are needed most."""
import sys

from drive import Desktop, make_pictures, wait_for, wait_settled


def file_dialog(program, title, path):
    program.wait_title(title)
    program.keys("ctrl+a")
    program.type(str(path))
    program.keys("Return")


def merge(program, keyword, other):
    program.click_row(keyword, button=3)
    program.click("Merge into…")
    program.wait_title("Merge")
    # The trees of the window behind have such a row, too.
    program.click_at(wait_settled(lambda: next((row for row in program.rows(other) if row["x"] > 600), None), "the row in the dialog"))
    program.click("Merge")


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Zoo"
    make_pictures(folder, 2)
    listed, written = desktop.home / "list.txt", desktop.home / "written.txt"
    listed.write_text("Animals\n\tCat\n\tDog\nPlants\n")

    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    program.click("Catalog")
    program.menu("Tools", "Catalog", "Keywords", "Import keywords…")
    file_dialog(program, "Import keywords", listed)
    program.row("Plants")
    program.menu("Tools", "Catalog", "Keywords", "Export keywords…")
    file_dialog(program, "Export keywords", written)
    wait_for(written.exists, "the exported list")
    assert written.read_bytes() == b"Animals\r\n\tCat\r\n\tDog\r\nPlants\r\n", written.read_bytes()

    # Another program's list of pictures becomes a category.
    (folder.parent / "Best of.ais").write_text('"Zoo\\gone.jpg"\r\n\r\n"Zoo\\IMG_002.jpg" 1\r\n')
    program.menu("Tools", "Catalog", "Import a picture list…")
    file_dialog(program, "Import a picture list", folder.parent / "Best of.ais")
    program.find("The category “Best of” has the pictures of the list: 1")
    program.keys("Return")

    # Two buttons, of which one gives a keyword that isn't there yet.
    program.menu("View", "Panes", "Keyword buttons")
    program.click("New set")
    program.wait_title("Keyword sets")
    program.click("Row 1, column 1")
    program.type("Animals|Cat")
    program.keys("Tab")
    program.type("Birds")
    program.click("Use")
    program.wait_title("Save preset")
    program.type("Zoo set")
    program.keys("Return")
    wait_for(lambda: program.places("Birds"), "the buttons")
    program.click_row("IMG_001.jpg")
    program.click("Cat")
    program.wait_idle()
    program.click("Birds")
    program.row("Birds")
    program.wait_idle()
    program.click_row("Birds")
    wait_for(lambda: not program.rows("IMG_002.jpg"), "only the picture with the keyword")
    program.row("IMG_001.jpg")

    # The buttons of a set that isn't shown follow a new name, and a keyword that becomes another one.
    program.click("New set")
    program.wait_title("Keyword sets")
    program.click("Row 1, column 1")
    program.type("Plants")
    program.click("Use")
    program.wait_title("Save preset")
    program.type("Garden")
    program.keys("Return")
    wait_for(lambda: program.places("Plants"), "the other set")
    program.click_row("Birds")
    program.keys("F2", "ctrl+a")
    program.type("Fowl")
    program.keys("Return")
    program.row("Fowl")
    program.wait_idle()
    merge(program, "Plants", "Fowl")
    wait_for(lambda: program.places("Fowl"), "the button of what was merged")
    program.click("Keyword sets")
    program.click_row("Zoo set")
    wait_for(lambda: program.places("Fowl") and program.places("Cat"), "the first set with its new name")

    # Also when its parent becomes one that has such a keyword itself. Else a click would make the old ones again.
    listed.write_text("Fowl\n\tCat\n")
    program.menu("Tools", "Catalog", "Keywords", "Import keywords…")
    file_dialog(program, "Import keywords", listed)
    program.wait_idle()
    merge(program, "Animals", "Fowl")
    wait_for(lambda: not program.rows("Animals"), "the merged keyword to go")
    program.wait_idle()
    program.click_row("IMG_001.jpg")
    program.click("Cat")
    program.wait_idle()
    assert not program.rows("Animals"), "a button has made the old keyword again"
