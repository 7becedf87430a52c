"""A rule that the catalog can't keep is refused while it can still be shortened."""
import sys

from drive import Desktop, make_pictures, wait_for

TOO_LONG = "A rule is too long to be kept. Shorten its text, or choose fewer values."

with Desktop(sys.argv[1]) as desktop:
    make_pictures(desktop.home / "Pictures", 1)
    program = desktop.start("MirellDesk", desktop.home / "Pictures")
    program.click_row("IMG_001.jpg")
    program.keys("alt+v")
    for step in ("Panes", 23400, "New collection", "New smart collection…"):
        program.click(step)
    program.wait_title("New smart collection")
    program.type("Harbours")
    program.click("Add a rule…")
    program.wait_title("Add search rules")
    program.type("Notes")
    program.keys("Return")
    program.wait_title("New smart collection")
    program.type("x" * 256)
    program.find(TOO_LONG)
    assert not program.places("Create")[0]["enabled"]
    program.keys("BackSpace")
    wait_for(lambda: not program.places(TOO_LONG), "the rule to fit")
    program.keys("Return")
    program.wait_title("Harbours")
    program.close()
