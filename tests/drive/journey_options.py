"""The Options dialog: what is saved takes effect at once in every window and is there after a restart; what is cancelled
isn't. Then a table of switches, each changed in the dialog and seen in the window."""
import sys

from drive import Desktop, make_pictures, wait_for


def open_page(name):
    program.keys("alt+o")
    program.wait_title("Options")
    for key in "Home", "End":  # there are more pages than one sees
        if not program.rows(name):
            program.keys(key)
    program.click_row(name)


def switch(page, *names):
    open_page(page)
    for name in names:
        program.click(name)
    program.click("Save")
    program.wait_idle()


def next_one_is_chosen():
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+3", "Return")
    program.wait_title("IMG_002.jpg")
    program.keys("Escape")
    program.wait_title("Summer")


def desktop_menu_opens():
    program.click_row("IMG_001.jpg", button=3)
    wait_for(lambda: "Show in the file manager" in str(program.menu_items()), "the desktop's menu")
    program.keys("Escape")


def ground():
    cell = program.row("IMG_003.jpg")
    return desktop.colour_at(cell["x"] - cell["width"] // 2 + 6, cell["y"])


def cells_have_a_ground():
    wait_for(lambda: ground() != before, "a ground behind the thumbnails")


def both_folders_are_shown():
    program.click_row("Winter")
    program.row("WIN_001.jpg")
    box = program.row("Summer")
    program.click_at({"x": box["x"] - box["width"] // 2 + 8, "y": box["y"]})
    program.row("IMG_001.jpg")
    program.row("WIN_001.jpg")
    program.click_row("Summer")


def folder_goes_without_a_question():
    program.click_row("Old")
    program.keys("Delete")
    wait_for(lambda: not (summer / "Old").exists(), "the folder in the trash")


SWITCHES = [
    ("File management", ["Ask before deleting folders"], folder_goes_without_a_question),
    ("Auto advance", ["In Manage"], next_one_is_chosen),
    ("File list", ["A right click offers the desktop's programs"], desktop_menu_opens),
    ("Thumbnail style", ["Give each thumbnail a background"], cells_have_a_ground),
    ("Folders", ["Show boxes for choosing several at once"], both_folders_are_shown),
]

with Desktop(sys.argv[1], size="1366x768") as desktop:
    summer = desktop.home / "Pictures/Summer"
    make_pictures(summer, 3)
    make_pictures(desktop.home / "Pictures/Winter", 1, "WIN_{:03}.jpg")
    (summer / "Old").mkdir()
    program = desktop.start("MirellDesk", summer)
    program.wait_title("Summer")

    open_page("Manage mode")
    program.click("Show the whole path in the title")
    program.click("Cancel")
    program.wait_idle()
    assert str(summer) not in program.title()

    open_page("Manage mode")
    program.click("Show the whole path in the title")
    program.click("Save")
    program.wait_title(str(summer))

    open_page("View mode")
    program.click("Show the whole path in the title")
    program.click("Save")
    program.click_row("IMG_001.jpg", double=True)
    program.wait_title(str(summer / "IMG_001.jpg"))
    open_page("View mode")
    program.click("Show the whole path in the title")
    program.click("Save")
    wait_for(lambda: str(summer) not in program.title(), "the short title")
    program.keys("Escape")
    program.wait_title(str(summer))

    open_page("File management")
    program.click("Separator in new names")
    program.keys("ctrl+a", "slash", "Return")
    program.click("OK")  # to the reason why a slash is refused
    program.click("Cancel")
    program.close()

    program = desktop.start("MirellDesk", summer)
    program.wait_title(str(summer))
    before = ground()
    for page, boxes, is_seen in SWITCHES:
        switch(page, *boxes)
        is_seen()
    program.close()

# The first start greets people over their pictures, once.
with Desktop(sys.argv[1], size="1366x768", welcome=True) as desktop:
    make_pictures(desktop.home / "Pictures", 2)
    make_pictures(desktop.home / "Pictures/Summer", 1)
    program = desktop.start("MirellDesk")
    program.wait_title("Welcome")
    program.row("IMG_001.jpg")
    program.click("Go on in the folder that was open last")
    program.click("Open pictures from the file manager with MirellDesk")
    program.click("Next")
    program.click("Next")
    program.click("Look at my pictures")
    program.wait_title("Pictures")
    assert "MirellGlance" in desktop.run("xdg-mime", "query", "default", "image/jpeg")
    program.click_row("Summer", double=True)
    program.wait_title("Summer")
    program.close()

    program = desktop.start("MirellDesk")
    program.wait_title("Pictures")
    program.wait_idle()
    assert len(program.windows()) == 1
    program.close()
