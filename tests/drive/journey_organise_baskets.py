"""Pictures from several folders come together in named baskets, are rated there, and are still there after a restart."""
import shutil
import sys

from drive import Desktop, make_pictures, wait_for


def in_basket(program, name):
    below = program.find("New basket")["y"]
    return [place for place in program.rows(name) if place["y"] > below]


def wait_basket(program, *names):
    everything = ["Sea 001.jpg", "Sea 002.jpg", "Hill 001.jpg", "Hill 002.jpg"]
    wait_for(lambda: all(bool(in_basket(program, name)) == (name in names) for name in everything), f"{names} in the basket")


with Desktop(sys.argv[1]) as desktop:
    sea, hill = desktop.home / "Pictures/Sea", desktop.home / "Pictures/Hill"
    make_pictures(sea, 2, "Sea {:03}.jpg")
    make_pictures(hill, 2, "Hill {:03}.jpg")
    program = desktop.start("MirellDesk", sea)
    program.wait_idle()

    program.click_row("Sea 002.jpg")
    program.keys("ctrl+shift+b")
    program.wait_notice("One picture was added")
    wait_basket(program, "Sea 002.jpg")
    program.click_row("Hill")
    program.click_row("Hill 001.jpg")
    program.keys("ctrl+shift+b")
    wait_basket(program, "Sea 002.jpg", "Hill 001.jpg")

    # What is done to pictures in the basket is done to their files, wherever these lie.
    program.click_at(in_basket(program, "Sea 002.jpg")[0])
    program.keys("ctrl+a", "ctrl+4")
    program.wait_idle()

    program.menu("View", "Basket", "New basket")
    wait_basket(program)
    program.menu("View", "Basket", "Rename the basket…")
    program.wait_title("Rename the basket")
    program.type("For Ann")
    program.keys("Return")
    program.find("For Ann")
    program.drag(program.row("Hill 002.jpg"), {"x": program.find("New basket")["x"], "y": program.find("New basket")["y"] + 90},
                 lambda: in_basket(program, "Hill 002.jpg"))
    program.keys("ctrl+q")
    assert program.process.wait(20) == 0

    shutil.move(sea / "Sea 002.jpg", desktop.home)
    program = desktop.start("MirellDesk", hill)
    program.wait_idle()
    wait_basket(program, "Hill 002.jpg")
    program.click("Picture basket")
    program.find("One picture isn't there any more.")
    program.click("Take out what is gone")
    wait_basket(program, "Hill 001.jpg")
    program.menu("View", "Show only", "Rating", "4 stars")
    wait_for(lambda: len(program.rows("Hill 001.jpg")) == 2 and len(program.rows("Hill 002.jpg")) == 0, "the rated one alone")
    assert program.close() < 2
