"""A crash, a damaged catalog, a folder and a drive that vanish: the program opens, says what happened and loses nothing."""
import os
import shutil
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

# Drives come and go in a mount namespace of our own, where the system allows one.
if "--own-mounts" not in sys.argv and subprocess.run(["unshare", "-rm", "true"], capture_output=True).returncode == 0:
    os.execvp("unshare", ["unshare", "-rm", sys.executable, *sys.argv, "--own-mounts"])


def shows_four_stars(program, name):
    program.menu("View", "Show only", "Rating", "4 stars")
    wait_for(lambda: not program.rows("IMG_001.jpg"), "the unrated pictures to go")
    program.row(name)
    program.menu("View", "Show only", "All")
    program.row("IMG_001.jpg")


def ends_soon(program):
    took = program.close()
    assert took < 2 or os.getloadavg()[0] > 3 * os.cpu_count(), f"the program took {took:.1f} s to end"


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Harbour"
    make_pictures(folder, 6)
    program = desktop.start("MirellDesk", folder)
    program.click_row("IMG_002.jpg")
    program.keys("ctrl+4")
    shows_four_stars(program, "IMG_002.jpg")

    # A crash.
    program.kill()
    program = desktop.start("MirellDesk", folder)
    program.wait_notice("wasn't closed properly")
    shows_four_stars(program, "IMG_002.jpg")

    # A second start hands its folder over, which then vanishes.
    other = desktop.home / "Pictures/Gone"
    make_pictures(other, 2, "Old_{}.jpg")
    desktop.start_again("MirellDesk", other)
    program.row("Old_1.jpg")
    shutil.rmtree(other)
    wait_for(lambda: not program.rows("Old_1.jpg"), "the pictures to go")
    program.keys("alt+Left")
    program.row("IMG_001.jpg")

    # A drive is pulled out and comes back.
    if "--own-mounts" in sys.argv:
        card, place = desktop.folder / "card", desktop.home / "Card"
        make_pictures(card / "DCIM", 2, "New_{}.jpg")
        place.mkdir()
        subprocess.run(["mount", "--bind", card, place], check=True)
        desktop.start_again("MirellDesk", place / "DCIM")
        program.row("New_1.jpg")
        subprocess.run(["umount", "--lazy", place], check=True)
        program.wait_notice("has gone")
        subprocess.run(["mount", "--bind", card, place], check=True)
        make_pictures(card / "DCIM", 1, "Back.jpg")
        program.row("Back.jpg")

        # A drive without a trash.
        shelf = desktop.home / "Shelf"
        shelf.mkdir()
        subprocess.run(["mount", "-t", "tmpfs", "none", shelf], check=True)
        (shelf / f".Trash-{os.getuid()}").touch()
        doomed, = make_pictures(shelf, 1, "Doomed.jpg")
        desktop.start_again("MirellDesk", shelf)
        program.click_row(doomed.name)
        program.keys("Delete")
        program.click("Delete")
        for_ever = program.find("Delete for ever")
        assert doomed.exists()
        program.click_at(for_ever)
        wait_for(lambda: not doomed.exists(), "the picture to go")
        subprocess.run(["umount", "--lazy", shelf], check=True)
        subprocess.run(["umount", "--lazy", place], check=True)

    # The session ends while a question is open.
    desktop.start_again("MirellDesk", folder)
    program.click_row("IMG_003.jpg")
    program.keys("Delete")
    program.find("Cancel")
    ends_soon(program)
    assert (folder / "IMG_003.jpg").exists()

    # A drive goes while its picture is edited: nothing is saved to its empty mount point.
    if "--own-mounts" in sys.argv:
        subprocess.run(["mount", "-t", "tmpfs", "none", card], check=True)
        edited, = make_pictures(card, 1, "Edited.jpg")
        subprocess.run(["mount", "--bind", card, place], check=True)
        program = desktop.start("MirellDesk", "--edit", place / edited.name)
        program.find("900 × 600, 24 bit")
        program.menu("Edit", "Canvas size…")
        program.wait_title("Canvas size")
        program.type("1000")
        program.keys("Return")
        program.find("1000 × 600, 24 bit")
        subprocess.run(["umount", "--lazy", place], check=True)
        program.keys("ctrl+s")
        program.click("OK")
        program.menu("File", "Save a copy…")
        program.wait_title("Save a copy")
        program.keys("Return")
        wait_for((folder.parent / edited.name).exists, "the copy among the pictures")
        program.wait_idle()
        assert not list(place.iterdir())
        subprocess.run(["mount", "--bind", card, place], check=True)
        before = edited.read_bytes()
        program.keys("ctrl+s")
        wait_for(lambda: edited.read_bytes() != before, "the picture on its drive")
        program.close()
        subprocess.run(["umount", "--lazy", place, card], check=True)

    # A catalog that can't be read: pictures are shown, and a new one is offered.
    descriptor = desktop.home / ".local/share/Orv Systems/Catalogs/250Hemlar/Default.dbin"
    assets = descriptor.with_suffix("") / "Asset.dbf"
    healthy = assets.read_bytes()
    assets.write_bytes(b"\xff" * 7)
    program = desktop.start("MirellDesk", folder)
    program.row("IMG_001.jpg")
    program.click("Begin a new catalog…")
    program.click("Begin")
    program.wait_notice("new catalog is open")
    program.click_row("IMG_005.jpg")
    assert not program.places("Begin a new catalog…")
    program.keys("ctrl+4")
    shows_four_stars(program, "IMG_005.jpg")
    desktop.start_again("MirellDesk", "--kill")
    assert program.process.wait(20) == 0

    # The old one was left alone.
    assets.write_bytes(healthy)
    program = desktop.start("MirellDesk", "--database", descriptor, folder)
    program.row("IMG_001.jpg")
    shows_four_stars(program, "IMG_002.jpg")
    ends_soon(program)

    # A catalog that has gone isn't replaced without a word.
    shutil.rmtree(descriptor.with_suffix(""))
    program = desktop.start("MirellDesk")
    program.wait_notice("catalog wasn't found")

    # The disk with the home can only be read from now on: pictures are shown, and the program says what isn't kept.
    if "--own-mounts" in sys.argv:
        program.kill()
        home = desktop.home
        subprocess.run(["mount", "--bind", home, home], check=True)
        subprocess.run(["mount", "-o", "remount,bind,ro", home], check=True)
        program = desktop.start("MirellDesk", folder)
        program.wait_notice("won't be kept")
        program.row("IMG_001.jpg")
        ends_soon(program)
        subprocess.run(["umount", "--lazy", home], check=True)

        # A full disk takes no settings: they have room of their own.
        subprocess.run(["mount", "-t", "tmpfs", "-o", "size=200m", "none", home], check=True)
        program = desktop.start("MirellDesk", home)
        program.wait_idle()
        subprocess.run(["dd", "if=/dev/zero", f"of={home}/fill", "bs=4k"], stderr=subprocess.DEVNULL)
        program.menu("Window", "Workspaces", "Save the workspace…")
        program.wait_title("Save the workspace")
        program.type("Sorting")
        program.keys("Return")
        program.wait_notice("Sorting")
        program.kill()
        program = desktop.start("MirellDesk", home)
        program.menu("Window", "Workspaces", "Sorting")
