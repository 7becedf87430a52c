"""Mostly by keys: a set, a collection in it that is the target, a keyword found by typing; a second window follows."""
import sys

from drive import Desktop, make_pictures, wait_for


def shows(program, *numbers):
    wait_for(lambda: [n for n in range(1, 5) if program.rows(f"IMG_00{n}.jpg")] == list(numbers), f"the pictures {numbers}")
    program.wait_idle()


def answer(program, dialog, text, then="Summer"):
    program.wait_title(dialog)
    program.type(text)
    program.keys("Return")
    program.wait_title(then)
    program.wait_idle()


def has_target(program):
    program.keys("alt+e", "i")
    enabled = wait_for(lambda: program.places(23428), "the menu")[0]["enabled"]
    program.keys("Escape", "Escape", "Escape")
    program.wait_focus("CAdvancedFileListCtrl")
    return enabled


with Desktop(sys.argv[1]) as desktop:
    summer = desktop.home / "Pictures/Summer"
    make_pictures(summer, 4)
    program = desktop.start("MirellDesk", summer)
    program.wait_idle()

    # A new collection is the target: one key fills it.
    program.keys("End", "alt+e", "i", "n")
    answer(program, "New collection", "Book")
    wait_for(lambda: has_target(program), "the target")
    program.keys("ctrl+shift+c", "Home", "ctrl+shift+c", "alt+e", "k", "k")
    answer(program, "New keyword", "Harbour")
    program.keys("Right", "alt+e", "k", "f")
    answer(program, "Keyword", "harb")

    program.menu("View", "Panes", 23400)
    program.row("Book")
    program.keys("shift+Tab")
    program.type("boo")
    program.keys("Return", "Escape")
    shows(program, 1, 4)

    # It moves into a new set, which then shows its pictures.
    program.keys("Down", "ctrl+x", "Menu", "e")
    answer(program, "New collection set", "Prints", then="Book")
    program.keys("ctrl+v")
    wait_for(lambda: program.rows("Book") and program.row("Book")["y"] > program.row("Prints")["y"], "the collection in the set")
    program.keys("Up")
    program.wait_title("Prints")
    shows(program, 1, 4)

    # A second window takes a picture out of its collections, and gives two the keyword that the first window shows.
    program.click("Catalog")
    program.click("Find in the catalog")
    answer(program, "Prints", "harb", then="Harbour")
    shows(program, 2)
    program.keys("ctrl+n")
    wait_for(lambda: len(program.windows()) == 2, "the second window")
    desktop.start_again("MirellDesk", summer)
    program.wait_title("Summer")
    program.keys("End", "alt+e", "i", "r")
    program.click("Remove")
    program.wait_title("Summer")
    program.wait_idle()
    program.keys("Left", "alt+e", "k", "f")
    answer(program, "Keyword", "harb")
    program.click_row("IMG_001.jpg")
    program.wait_idle()
    program.click_at(max(program.places("Keywords"), key=lambda place: place["y"]))  # the catalog's, not the file's
    program.type("Harbour")
    program.keys("Return", "Tab", "ctrl+w")
    program.wait_title("Harbour")
    shows(program, 1, 2, 3)
    program.click("Collections")
    program.click_row("Book")
    shows(program, 1)
    program.close()
