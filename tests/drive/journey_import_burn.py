"""Files are collected in the burn basket and burned to an image in two sessions; another catalog takes the disc over with its ratings."""
import os
import shutil
import subprocess
import sys

from drive import Desktop, contents, make_pictures, wait_for
from drives import have_own_mounts, silent_share

have_own_mounts()
subprocess.run(["mount", "-t", "tmpfs", "none", "/mnt"], check=True)


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/{name}.png")


def burn(program, answer=None):
    program.click("Burn…")
    program.wait_title("Burn a disc")
    if program.places("Don't show this page again"):
        program.click("Next")
    program.find("Name of the disc")
    shot("burn-target")
    program.click("Burn")
    if answer:
        program.click(answer)
    wait_for(lambda: program.places("The disc is ready"), "the disc", 120)
    program.find("All files were read back and are equal.")
    shot("burn-end")
    program.keys("Return")


def unpack(image, folder):
    shutil.rmtree(folder, ignore_errors=True)
    folder.mkdir(parents=True)
    subprocess.run(["bsdtar", "-xf", image, "-C", folder], check=True)
    return {name: data for name, data in contents(folder).items() if not name.startswith("Catalog ")}


with Desktop(sys.argv[1]) as desktop:
    lake = desktop.home / "Pictures/Lake"
    make_pictures(lake, 3, "Lake {}.jpg")
    make_pictures(lake / "Boats", 2, "Boat #{}.jpg")
    program = desktop.start("MirellDesk", lake)
    program.wait_idle()
    program.click_row("Lake 2.jpg")
    program.keys("ctrl+4")
    program.wait_idle()

    program.keys("ctrl+a")
    program.menu("File", "Burn", "Add to the burn basket")
    program.wait_idle()
    wait_for(lambda: program.places("SpaceUsed"), "the gauge")
    shot("burn-basket")
    burn(program, "Create")  # the folder
    image = desktop.home / "Documents/Pictures.iso"
    first = unpack(image, desktop.folder / "one")
    assert first == contents(lake), first.keys()

    # More is added in a second session.
    (lake / "Later.jpg").write_bytes((lake / "Lake 1.jpg").read_bytes() + b"later")
    program.click_row("Later.jpg")
    program.menu("File", "Burn", "Replace the burn basket by these")
    program.click("Replace")
    program.wait_idle()

    # A file is gone: who stops for it is asked again, and nothing is burned by itself.
    later = (lake / "Later.jpg").read_bytes()
    (lake / "Later.jpg").unlink()
    program.click("Burn…")
    program.click("Next")
    program.click("Burn")
    program.click("Add")
    program.click("Cancel")
    program.find("Burning was stopped")
    program.click("Back")
    program.find("Name of the disc")
    program.keys("Escape")
    (lake / "Later.jpg").write_bytes(later)
    burn(program, "Add")
    assert unpack(image, desktop.folder / "two") == contents(lake)

    # A share whose server is gone holds nobody up, and is named.
    share = lake / "Boats/Far"
    share.mkdir()
    with silent_share(share):
        program.click_row("Boats")
        program.menu("File", "Burn", "Add to the burn basket")
        wait_for(lambda: program.find("Burn…")["enabled"], "all folders", 20)
        program.click("Burn…")
        program.click("Next")
        program.click("Burn")
        program.click("Add")
        program.find("These files and folders couldn't be found or read.")
        shot("burn-silent-share")
        program.click("Cancel")
        program.find("Burning was stopped")
        program.keys("Escape")
    program.keys("ctrl+q")
    program.click("Don't save")
    assert program.process.wait(20) == 0

    # Somebody else gets the disc.
    shutil.rmtree(desktop.home)
    friend = desktop.home / "Pictures"
    make_pictures(friend, 1, "Own {}.jpg")
    os.makedirs("/mnt/Lake trip")
    subprocess.run(["mount", "--bind", "-o", "ro", desktop.folder / "one", "/mnt/Lake trip"], check=True)
    program = desktop.start("MirellDesk", friend)
    program.wait_idle()
    program.menu("Tools", "Catalog", "Take over a disc's catalog…")
    program.click("Continue")
    program.wait_title("Take over a disc's catalog")
    program.click("Take over")
    program.wait_notice("“Lake trip” is in the catalog, with 5 files.")
    subprocess.run(["umount", "--lazy", "/mnt/Lake trip"], check=True)
    program.row("Lake 1.jpg")
    program.menu("View", "Show only", "Rating", "4 stars")
    wait_for(lambda: program.rows("Lake 2.jpg") and not program.rows("Lake 1.jpg"), "the rated one alone")
    program.wait_idle()
    shot("burn-taken-over")
    assert program.close() < 5
