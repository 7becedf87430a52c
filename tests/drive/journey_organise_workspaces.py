"""An arrangement of the window gets a name, survives a reset and a restart, and goes when it isn't wanted any more."""
import sqlite3
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    make_pictures(desktop.home / "Pictures", 2)
    program = desktop.start("MirellDesk", desktop.home / "Pictures")
    program.wait_idle()
    program.menu("View", "Panes", "Categories")
    program.click_row("IMG_002.jpg")
    program.click_row("Places")  # ticks nothing: only its box does
    program.menu("Window", "Workspaces", "Save the workspace…")
    program.wait_title("Save the workspace")
    program.type("Sorting")
    program.keys("Return")
    program.wait_notice("Sorting")

    # Settings that can't be written don't count as saved.
    settings = sqlite3.connect(next(desktop.home.rglob("Settings.db")), isolation_level=None)
    settings.execute("begin immediate")
    program.menu("Window", "Workspaces", "Save the workspace…")
    program.wait_title("Save the workspace")
    program.type("Lost")
    program.keys("Return")
    program.find("“Lost” couldn't be saved.")
    settings.close()
    program.keys("Return")
    program.menu("Window", "Reset the layout")
    wait_for(lambda: not program.rows("Places"), "the pane to go")
    program.click_row("IMG_002.jpg", double=True)
    program.wait_title("IMG_002.jpg")
    program.menu("Window", "Histogram")
    program.find("Grey")
    program.keys("ctrl+q")
    assert program.process.wait(20) == 0

    program = desktop.start("MirellDesk", desktop.home / "Pictures")
    program.wait_idle()
    program.menu("Window", "Workspaces", "Sorting")
    program.click_row("IMG_002.jpg")
    program.row("Places")
    program.menu("Window", "Workspaces", "Manage workspaces…")
    program.wait_title("Workspaces")
    program.click("Delete")
    program.click("Save")
    program.wait_title("Pictures")
    program.menu("Window", "Workspaces")
    program.find("Save the workspace…")
    assert not program.places("Sorting")
    program.keys("Escape", "Escape", "Escape")

    # All modes forget their panes, also those that weren't opened since the start.
    program.menu("Window", "Reset the layouts of all modes…")
    program.click("Reset")
    program.click_row("IMG_002.jpg", double=True)
    program.wait_title("IMG_002.jpg")
    program.wait_idle()
    assert not program.places("Grey")
