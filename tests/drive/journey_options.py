"""The Options dialog: what is saved takes effect at once and is there after a restart; what is cancelled isn't."""
import sys

from drive import Desktop, make_pictures, wait_for


def open_page(name):
    program.keys("alt+o")
    program.click_row(name)


with Desktop(sys.argv[1], size="1366x768") as desktop:
    summer = desktop.home / "Pictures/Summer"
    make_pictures(summer, 3)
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
    wait_for(lambda: len(program.windows()) == 3, "the reason why a slash is refused")
    program.keys("Escape")
    program.click("Cancel")
    program.close()

    program = desktop.start("MirellDesk", summer)
    program.wait_title(str(summer))
    program.close()
