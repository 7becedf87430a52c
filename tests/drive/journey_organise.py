"""Through the menus: sort, group, narrow, caption, copy, a second window, the whole screen; it stays as it was left."""
import sys

from drive import Desktop, make_pictures, wait_for


def stands_before(program, first, second):
    def in_order():
        places = [program.rows(name) for name in (first, second)]
        return all(places) and (places[0][0]["y"], places[0][0]["x"]) < (places[1][0]["y"], places[1][0]["x"])
    wait_for(in_order, f"{first} before {second}")


def gone(program, name):
    wait_for(lambda: not program.rows(name), f"{name} to go")


with Desktop(sys.argv[1]) as desktop:
    summer, best = desktop.home / "Pictures/Summer", desktop.home / "Pictures/Best"
    make_pictures(summer, 4)
    make_pictures(summer, 1, "Tiny.jpg", "60x40")
    best.mkdir()
    program = desktop.start("MirellDesk")

    # By keyboard into a folder, up and in again.
    program.row("Summer")
    program.wait_idle()
    program.keys("End", "Return")
    program.row("IMG_001.jpg")
    program.keys("BackSpace")
    gone(program, "IMG_001.jpg")
    program.wait_idle()
    program.keys("Return")
    stands_before(program, "IMG_001.jpg", "Tiny.jpg")

    program.menu("View", "Sort by", "Size")
    stands_before(program, "Tiny.jpg", "IMG_001.jpg")

    # A category from the menu, and only its pictures.
    program.click_row("IMG_003.jpg")
    program.menu("Edit", "Category", "Places")
    program.wait_idle()
    program.menu("View", "Show only", "Category", "Places")
    gone(program, "IMG_001.jpg")
    program.row("IMG_003.jpg")
    program.menu("View", "Show only", "All")

    # One caption for two, which the search then finds.
    program.click_row("IMG_001.jpg")
    program.keys("shift+Right", "ctrl+d")
    program.wait_title("Caption")
    program.type("Regatta")
    program.keys("Tab", "space")
    program.click("Set caption")
    program.wait_title("Summer")
    program.keys("ctrl+e")
    program.type("regatta")
    program.keys("Return")
    gone(program, "Tiny.jpg")
    program.row("IMG_001.jpg")
    program.click("Back")

    # One after the other, typed without a look at the window.
    program.click_row("IMG_001.jpg")
    program.keys("shift+Right", "shift+Right", "ctrl+d")
    program.wait_title("Caption")
    program.xdo(*(part for text in ("First boat", "Second boat", "Third boat")
                  for part in ("type", "--args", 1, "--delay", 15, text, "key", "Return")))
    program.wait_title("Summer")
    for text, shown, hidden in (("first boat", "IMG_001.jpg", "IMG_004.jpg"), ("third boat", "IMG_004.jpg", "IMG_001.jpg")):
        program.keys("ctrl+e")
        program.type(text)
        program.keys("Return")
        gone(program, hidden)
        program.row(shown)
        program.click("Back")

    # A second window takes what the first one copied.
    program.click_row("IMG_004.jpg")
    program.keys("ctrl+c", "ctrl+n")
    wait_for(lambda: len(program.windows()) == 2, "the second window")
    desktop.start_again("MirellDesk", best)
    program.wait_title("Best")
    program.wait_idle()
    program.keys("ctrl+v")
    wait_for((best / "IMG_004.jpg").exists, "the copy")
    program.keys("ctrl+w")
    program.wait_title("Summer")

    # With Shift a picture gets a window of its own.
    program.keys("shift+Return")
    program.wait_title("IMG_004.jpg")
    assert len(program.windows()) == 2
    program.keys("alt+F4")
    program.wait_title("Summer")

    program.keys("F11")
    wait_for(lambda: not program.places("Properties"), "the panes to go")
    program.keys("Escape")
    program.find("Properties")

    program.click_row("IMG_002.jpg")
    program.keys("ctrl+5")
    program.menu("View", "Group by", "Rating")
    program.menu("View", "Group by", "Groups descending")
    program.wait_idle()
    before = program.row("IMG_002.jpg"), program.row("Tiny.jpg")
    assert before[0]["y"] != before[1]["y"]
    program.keys("ctrl+q")
    assert program.process.wait(20) == 0

    program = desktop.start("MirellDesk", summer)
    wait_for(lambda: [*program.rows("IMG_002.jpg"), *program.rows("Tiny.jpg")] == list(before), "the same groups")
    assert program.close() < 2
