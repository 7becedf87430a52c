"""Years of work come back: organise, back up, change, update; lose everything; restore each day from a moved backup.

Then what goes wrong: a full disk, a program that is killed, a catalog that can't be opened.
"""
import os
import shutil
import subprocess
import sys
import time

from drive import Desktop, contents, make_pictures, wait_for

# The small disk needs a mount namespace of our own, where the system allows one.
if "--own-mounts" not in sys.argv and subprocess.run(["unshare", "-rm", "true"], capture_output=True).returncode == 0:
    os.execvp("unshare", ["unshare", "-rm", sys.executable, *sys.argv, "--own-mounts"])


def choose_folder(program, folder):
    program.wait_title("Choose the backup folder")
    program.type(folder)
    program.keys("Return")


def begin_backup(program, target=None):
    """A new one there, else what has changed since the last."""
    program.menu("Tools", "Back up…")
    program.wait_title("Back up catalog")
    if target:
        if any(target.parent.glob("*/MirellBK*")):
            program.click("A new backup")
        program.click("Next")
        program.click("Also save the files")
        program.click("Next")
        program.click("Browse…")
        choose_folder(program, target)
        program.wait_title("Back up catalog")
    else:
        wait_for(lambda: program.find("Add what has changed to this backup")["checked"], "the earlier backup")
    program.click("Next")
    wait_for(lambda: any("free" in place["text"] for place in program.places("Size")), "the size")
    program.click("Back up")


def finish(program, result):
    wait_for(lambda: program.places(result), f"“{result}”", 60)
    program.click("Finish")
    wait_for(lambda: "Back up" not in program.title(), "the wizard to close")


def restore(program, day, folder=None):
    """`day` counts from the newest. The program ends and starts again by itself."""
    program.wait_title("Restore catalog")
    if folder:
        program.click("Look in another folder…")
        choose_folder(program, folder)
        program.wait_title("Restore catalog")
    program.find("Restore")  # is offered once there is something to restore
    if folder:
        # From the button to the list. The window may not have the keyboard back yet.
        while "QTreeWidget" not in program.ask({"state": True})["focus"]:
            program.keys("shift+Tab")
            time.sleep(0.2)
    program.keys("Home", *["Down"] * day)
    program.click("Restore")
    program.wait_title("MirellDesk")
    program.click("Restore")
    program.click("Restart")
    desktop.end_restarted(program)


def expect(files, stars):
    """The same bytes, rating, category and search results."""
    now = contents(pictures)
    assert not (changed := [name for name, data in files.items() if now.get(name) != data]), (changed, sorted(now))
    program = desktop.start("MirellDesk", pictures)
    program.row("IMG_002.jpg")
    program.wait_idle()
    for path, found in [(("Rating", f"{stars} stars"), "IMG_001.jpg"), (("Category", "Places"), "IMG_003.jpg")]:
        program.menu("View", "Show only", *path)
        wait_for(lambda: not program.rows("IMG_002.jpg"), "the others to go")
        program.row(found)
        program.menu("View", "Show only", "All")
        program.row("IMG_002.jpg")
    program.keys("ctrl+e")
    program.type("regatta")
    program.keys("Return")
    wait_for(lambda: not program.rows("IMG_001.jpg"), "the others to go")
    program.row("IMG_004.jpg")
    program.close()


with Desktop(sys.argv[1]) as desktop:
    pictures, backups, moved = desktop.home / "Pictures/Summer", desktop.folder / "disk", desktop.folder / "other disk"
    make_pictures(pictures, 6)
    (pictures / "IMG_002.jpg.xmp").write_text("<x:xmpmeta xmlns:x='adobe:ns:meta/'/>")
    backups.mkdir()
    program = desktop.start("MirellDesk", pictures)
    program.row("IMG_001.jpg")
    program.wait_idle()
    program.click_row("IMG_004.jpg")
    program.keys("ctrl+d")
    program.wait_title("Caption")
    program.type("Regatta")
    program.click("Set caption")
    program.wait_title("Summer")
    program.click_row("IMG_003.jpg")
    program.menu("Edit", "Category", "Places")
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+4")
    program.wait_idle()
    first = contents(pictures)
    begin_backup(program, backups)
    finish(program, "The backup is finished")
    unit, = backups.iterdir()
    subprocess.run(["sha256sum", "--check", "--quiet", "Mirell.sha256"], cwd=unit, check=True)
    subprocess.run(["unzip", "-tqq", "MirellDB.zip"], cwd=unit, check=True)

    # One picture changes, and only the sidecar of another.
    make_pictures(pictures, 1, size="300x200")
    (pictures / "IMG_002.jpg.xmp").write_text("<x:xmpmeta xmlns:x='adobe:ns:meta/' />")
    program.wait_idle()
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+5")
    program.wait_idle()
    second = contents(pictures)
    begin_backup(program)
    finish(program, "The backup is finished")
    update, = set(backups.iterdir()) - {unit}
    saved = [name for name in contents(update) if "IMG" in name]
    assert [name.rpartition("/")[2] for name in saved] == ["IMG_001.jpg", "IMG_002.jpg", "IMG_002.jpg.xmp"], saved

    # A disk that is too small, and a program that is killed: nothing is left, and what was there is whole.
    before = contents(backups)
    if "--own-mounts" in sys.argv:
        small = desktop.folder / "small"
        small.mkdir()
        subprocess.run(["mount", "-t", "tmpfs", "-o", "size=100k", "none", small], check=True)
        begin_backup(program, small)
        finish(program, "The backup couldn't be made")
        assert not list(small.iterdir())
        subprocess.run(["umount", "--lazy", small], check=True)
    make_pictures(pictures, 1, size="310x200")
    program.wait_idle()
    begin_backup(program)
    program.kill()
    assert before.items() <= contents(backups).items()
    for quicker in set(backups.iterdir()) - {unit, update}:  # than the kill
        if (quicker / "Mirell.bkup").exists():
            shutil.rmtree(quicker)
    make_pictures(pictures, 1, size="300x200")

    # Everything is lost but the backups. These lie elsewhere, and so does the home folder of the new computer.
    shutil.rmtree(desktop.home)
    desktop.home = desktop.folder / "anna"
    desktop.env["HOME"] = str(desktop.home)
    desktop.home.mkdir()
    pictures = desktop.home / "Pictures/Summer"
    backups.rename(moved)
    if "--own-mounts" in sys.argv:  # they had a disk of their own, which the system still knows
        pictures.mkdir(parents=True)
        table = desktop.folder / "fstab"
        table.write_text(f"LABEL=Dead {pictures} ext4 nofail 0 2\n")
        subprocess.run(["mount", "--bind", table, "/etc/fstab"], check=True)
    for day, files, stars in [(1, first, 4), (0, second, 5)]:
        program = desktop.start("MirellDesk")
        program.wait_idle()
        program.menu("Tools", "Restore…")
        restore(program, day, moved)
        expect(files, stars)

    # The catalog can't be opened any more: its notice offers the backups.
    catalog = desktop.home / ".local/share/Orv Systems/Catalogs/250Hemlar/Default"
    (catalog / "Asset.dbf").write_bytes(b"\xff" * 7)
    program = desktop.start("MirellDesk", pictures)
    program.row("IMG_001.jpg")
    program.click("Restore a backup…")
    restore(program, 0)
    expect(second, 5)
    kept = [path for path in catalog.parent.iterdir() if " before " in path.name and path.is_dir()]
    assert len(kept) == 3 and all(path.with_name(path.name + ".dbin").exists() for path in kept), kept
