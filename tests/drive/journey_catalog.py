"""Sorting pictures into keywords, categories and collections, and finding them there; it all outlives a restart."""
import sys

from drive import Desktop, make_pictures, wait_for


def shows(program, *names):
    """Of the four pictures of the summer and the one of the winter, these and no others."""
    everything = ["IMG_001", "IMG_002", "IMG_003", "IMG_004", "Snow"]
    wait_for(lambda: [name for name in everything if program.rows(name + ".jpg")] == list(names), f"a list of {names}")
    program.wait_idle()


def menu(program, row, command):
    program.click_row(row, button=3)
    program.click(command)


def give_name(program, dialog, name, *keys):
    program.wait_title(dialog)
    program.type(name)
    program.keys(*keys)


with Desktop(sys.argv[1]) as desktop:
    summer = desktop.home / "Pictures/Summer"
    make_pictures(summer, 4)
    make_pictures(summer / "Winter", 1, "Snow.jpg")
    program = desktop.start("MirellDesk", summer)
    program.wait_idle()
    program.click("Catalog")

    # A keyword by dropping, another by its key; then the two become one.
    for name in ("Lake", "Pond"):
        menu(program, "Keywords", "New keyword…")
        give_name(program, "New keyword", name, "Return")
        program.row(name)
    program.drag(program.row("IMG_001.jpg"), program.row("Lake"), until=lambda: True)
    menu(program, "Pond", "Keys…")
    program.wait_title("Pond")
    program.keys("o", "ctrl+shift+5", "Return")
    program.wait_title("Summer")
    program.click_row("IMG_002.jpg")
    program.wait_idle()
    program.keys("ctrl+shift+5")
    program.wait_idle()
    menu(program, "Pond", "Merge into…")
    give_name(program, "Merge", "Lake", "Return")
    wait_for(lambda: not program.rows("Pond"), "the merged keyword to go")
    program.click_row("Lake")
    shows(program, "IMG_001", "IMG_002")
    program.click("Show all")

    # A folder on a category becomes a category of its own.
    program.drag(program.row("Winter"), program.row("Places"), until=lambda: "Categories" in program.title())
    program.click("Assign")
    program.wait_title("Summer")
    program.click_row("IMG_003.jpg")
    for step in ("Edit", "Category", "Places", "Winter"):
        program.click_at(wait_for(lambda: [p for p in program.places(step) if "depth" in p], step)[0])
    program.wait_idle()
    program.click_row("Lake")
    shows(program, "IMG_001", "IMG_002")
    program.click_row("Winter")
    shows(program, "IMG_003", "Snow")
    program.keys("alt+Left", "alt+Left")
    shows(program, "IMG_001", "IMG_002", "IMG_003", "IMG_004")

    # A collection of what is selected, and a smart one of what is rated.
    program.click_row("IMG_004.jpg")
    program.keys("ctrl+5")
    program.click_row("IMG_003.jpg")
    program.keys("alt+v")
    for step in ("Panes", 23400, "New collection", "New collection…"):
        program.click(step)
    give_name(program, "New collection", "Book")
    program.click("Add the selected pictures")
    program.click("Create")
    menu(program, "Book", "New smart collection…")
    give_name(program, "New smart collection", "Finest")
    program.click("Add a rule…")
    give_name(program, "Add search rules", "Rating", "Return")
    give_name(program, "New smart collection", "5", "Return")
    shows(program, "IMG_004")

    program.close()
    program = desktop.start("MirellDesk", summer)
    program.click_row("Book")
    shows(program, "IMG_003")
    program.keys("Delete")
    program.click("Delete")
    shows(program, "IMG_001", "IMG_002", "IMG_003", "IMG_004")
    program.close()
