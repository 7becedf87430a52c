"""A disc is added whole, is browsed, rated and searched while it lies on the shelf, is asked for by its name, updated and removed."""
import os
import shutil
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for
from drives import have_own_mounts
from old_catalogs import write_disc_database

have_own_mounts()
subprocess.run(["mount", "-t", "tmpfs", "none", "/mnt"], check=True)


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/{name}.png")


def insert(source, name):
    place = f"/mnt/{name}"
    os.makedirs(place, exist_ok=True)
    subprocess.run(["mount", "--bind", "-o", "ro", source, place], check=True)
    return place


def insert_asked(source, name):
    """While the dialog is open: it proposes the disc, whatever other drives there are."""
    place = insert(source, name)
    wait_for(lambda: any(field["text"] == name for field in program.places("Name")), f"“{name}” in the dialog")
    return place


def remove(place):
    subprocess.run(["umount", "--lazy", place], check=True)


with Desktop(sys.argv[1]) as desktop:
    disc = desktop.folder / "disc"
    make_pictures(disc / "Forum", 3, "Forum {}.jpg")
    make_pictures(disc / "100% #1", 2, "Café {}.jpg")
    pictures = desktop.home / "Pictures"
    make_pictures(pictures, 1, "Home {}.jpg")
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()

    # It is put in while the dialog is open.
    program.menu("Tools", "Catalog", "Add a photo disc…")
    program.click("Continue")  # the word about sessions
    program.wait_title("Add a photo disc")
    shot("discs-none")
    insert_asked(pictures, "Backup")
    wrong = insert_asked(pictures, "Paris")
    program.keys("Up", "Down")  # chosen by hand
    remove(wrong)
    place = insert_asked(disc, "Rome 2019")
    shot("discs-add")
    program.keys("Return")
    program.wait_notice("“Rome 2019” is in the catalog, with 5 files.")
    program.row("Forum")
    remove(place)

    # On the shelf: folders, pictures with thumbnails, ratings, search.
    program.click_row("Forum", double=True)
    program.row("Forum 2.jpg")
    program.wait_idle()
    shot("discs-shelf")
    program.click_row("Forum 2.jpg")
    program.find("Preview of the picture")
    program.keys("ctrl+4")
    program.wait_idle()

    # Opened, it asks for the disc, and goes on when it comes.
    program.click_row("Forum 2.jpg", double=True)
    program.wait_title("Insert the disc")
    program.find("Insert the disc “Rome 2019”.")
    shot("discs-ask")
    program.keys("Escape")
    program.click_row("Forum 2.jpg", double=True)
    program.wait_title("Insert the disc")
    place = insert(disc, "Rome 2019")
    program.wait_title("Forum 2.jpg")
    program.wait_idle()
    shot("discs-view")
    program.keys("Escape")
    program.row("Forum 2.jpg")

    # A later session has added a picture and lost another one.
    shutil.copy(disc / "Forum/Forum 1.jpg", disc / "Forum/Later.jpg")
    program.menu("Tools", "Catalog", "Update the photo disc…")
    program.wait_title("Update a photo disc")
    program.find("Update")  # there is a disc to choose
    program.keys("Return")
    program.wait_notice("with 6 files.")
    program.click_row("Forum", double=True)
    program.row("Later.jpg")

    # Once more while it is shown: what is new stands there at once.
    program.keys("alt+Up")
    make_pictures(disc / "Tiber", 1)
    program.menu("Tools", "Catalog", "Update the photo disc…")
    program.find("Update")
    program.keys("Return")
    wait_for(lambda: len(program.rows("Tiber")) == 2, "the new folder in the tree and in the list")
    remove(place)
    assert program.close() < 5

    # All of that is still there after a restart, and found by what was said about it.
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    program.keys("ctrl+e")
    program.type("Forum 2")
    program.keys("Return")
    program.row("Forum 2.jpg")
    program.wait_idle()
    shot("discs-found")
    program.click_row("Offline discs")
    program.click_row("Rome 2019", double=True)
    program.row("100% #1")

    # One of the first discs has the database of its time.
    old = desktop.folder / "old disc"
    make_pictures(old / "Wien", 2, "Prater {}.jpg")
    write_disc_database(old, "Wien 1999", ("Wien\\Prater 1.jpg", "Riesenrad"))
    place = insert(old, "Wien 1999")
    program.menu("Tools", "Catalog", "Take over a disc's catalog…")
    program.click("Continue")
    program.wait_title("Take over a disc's catalog")
    program.find("Take over")
    program.keys("Return")
    program.wait_notice("“Wien 1999” is in the catalog, with 2 files.")
    remove(place)
    program.keys("ctrl+e")  # which selects what was searched last
    program.type("Riesenrad")
    program.keys("Return")
    program.row("Prater 1.jpg")

    # Another name, and out of the catalog.
    program.click_row("Rome 2019")
    program.keys("F2", "ctrl+a")
    program.type("Old Rome")
    program.keys("Return")
    program.row("Old Rome")
    program.click_row("Old Rome")
    program.keys("Delete")
    program.find("Remove “Old Rome” from the catalog?")
    shot("discs-remove")
    program.click("Remove")
    wait_for(lambda: not program.rows("Old Rome"), "the disc to go")
    assert len(list(disc.rglob("*.jpg"))) == 7
    assert program.close() < 5
