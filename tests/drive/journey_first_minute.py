"""A new user starts the program, sees the own pictures, walks through them and finds everything as it was."""
import sys

from drive import Desktop, make_pictures, wait_for


def shows_picture(place):
    """The window itself is grey."""
    colour = bytes.fromhex(desktop.colour_at(place["x"], place["y"])[1:])
    return max(colour) - min(colour) > 20


with Desktop(sys.argv[1]) as desktop:
    make_pictures(desktop.home / "Pictures/Summer", 40)
    make_pictures(desktop.home / "Pictures/Winter", 5)

    program = desktop.start("MirellDesk")
    program.wait_title("Pictures")
    program.wait_idle()
    assert len(program.windows()) == 1  # no question
    program.click_row("Summer", double=True)
    for name in ("IMG_001.jpg", "IMG_030.jpg"):
        wait_for(lambda: shows_picture(program.row(name)), f"the thumbnail of {name}")

    # A second start brings its folder to the running copy.
    desktop.start_again("MirellDesk", desktop.home / "Pictures/Winter")
    wait_for(lambda: not program.rows("IMG_040.jpg"), "the other folder")
    program.row("IMG_005.jpg")
    assert program.close() < 2

    program = desktop.start("MirellDesk")
    program.wait_idle()
    program.wait_title("Winter")
    program.row("IMG_005.jpg")

    # The picture, the next one, and back to the folder.
    program.click_row("IMG_002.jpg", double=True)
    program.wait_idle()
    program.wait_title("IMG_002.jpg")
    program.keys("Page_Down")
    program.wait_title("IMG_003.jpg")
    program.keys("Return")
    program.wait_idle()
    program.row("IMG_003.jpg")

    # The keys of the folder tree.
    program.click_row("Winter")
    program.keys("Up")
    program.wait_title("Summer")
    assert program.close() < 2
