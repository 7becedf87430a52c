"""A person adds pictures to a batch process: from a folder and from the catalog, in an order of their own."""
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder, other = desktop.home / "Pictures/Trip", desktop.home / "Pictures/Garden"
    make_pictures(folder, 3)
    make_pictures(other, 2, "GARDEN_{}.jpg")
    (other / "notes.txt").write_text("no picture")

    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    program.click_row("IMG_002.jpg")
    program.keys("5", "ctrl+5")
    program.wait_idle()
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+b")
    program.wait_title("Batch process")
    program.click("Files (1)")
    program.click("Add…")
    program.wait_title("Add pictures")

    def click_here(text):
        """The window behind has such rows, too, further to the left."""
        program.row(text)
        program.click_at(wait_for(lambda: len(found := program.rows(text)) > 1 and max(found, key=lambda place: place["x"]), text))

    # From another folder, without the text that lies there.
    click_here("Garden")
    program.row("GARDEN_1.jpg")
    assert not program.rows("notes.txt")
    program.click_row("GARDEN_2.jpg")
    program.click("Choose")
    program.find("Chosen pictures (1)")

    # From the catalog, by its stars.
    tabs = [place for place in program.places("Catalog") if place["y"] < 300]
    program.click_at(max(tabs, key=lambda place: place["x"]))
    program.click_row("Ratings", double=True)
    program.click_row("5 stars")
    click_here("IMG_002.jpg")
    program.keys("Insert")
    program.find("Chosen pictures (2)")

    # It comes first, is looked at, and goes with the others into the wizard.
    chosen = max(program.rows("IMG_002.jpg"), key=lambda place: place["y"])
    program.click_at(chosen)
    program.keys("alt+Left")
    wait_for(lambda: max(program.rows("IMG_002.jpg"), key=lambda place: place["y"])["x"] < chosen["x"], "the other order")
    program.click("Add")
    program.wait_title("Batch process")
    program.find("Files (3)")
    program.keys("Escape")
