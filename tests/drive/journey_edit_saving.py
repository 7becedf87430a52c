"""Saving destroys no version that is kept nowhere else, forgets no layers, and survives the end of the session."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for
from logout import Logout

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Saving"
    photo, older = make_pictures(folder, 2)
    trash = desktop.home / ".local/share/Trash/files"

    def trashed():
        return sorted(file.read_bytes() for file in trash.glob("*"))

    def duplicate():
        program.menu("Layer", "Duplicate")
        program.find("Not saved")

    def saved():
        program.wait_notice("is saved")
        program.wait_idle()

    def paint():
        program.click("Dodge and burn")
        program.find("Done")
        program.xdo("mousemove", 900, 450, "mousedown", 1, "mousemove", 950, 460, "mousemove", 1000, 470, "mouseup", 1)
        program.find("Not saved")

    # The key for the next picture, right behind the one that saves, acts once a large picture is written. So does the
    # one that closes the window.
    large = make_pictures(desktop.home / "Pictures/Large", 2, size="6000x4000")
    program = desktop.start("MirellDesk", "--edit", large[0])
    program.find("6000 × 4000, 24 bit")
    for key in "Page_Down", "alt+F4":
        duplicate()
        program.keys("ctrl+shift+e")
        program.wait_idle()
        program.xdo("key", "ctrl+s", "key", key)
        if key == "Page_Down":
            program.wait_title("IMG_002.jpg")
            program.find("6000 × 4000, 24 bit")
    assert program.process.wait(60) == 0
    assert all((large[0].parent / "[Originals]" / picture.name).exists() for picture in large)

    # The camera's numbers have come round: the original under this name is another photograph.
    (folder / "[Originals]").mkdir()
    older.rename(folder / "[Originals]" / photo.name)
    versions = [photo.read_bytes()]
    program = desktop.start("MirellDesk", "--edit", photo)
    program.find("900 × 600, 24 bit")
    for _ in range(2):
        duplicate()
        program.keys("ctrl+shift+e", "ctrl+s")  # without waiting for the flattening
        saved()
    assert trashed() == versions

    # Another program's work is replaced, but not destroyed.
    duplicate()
    subprocess.run(["convert", "-size", "40x30", "xc:green", photo], check=True)
    versions.append(photo.read_bytes())
    program.keys("ctrl+shift+e", "ctrl+s")
    program.click("Replace")
    saved()
    assert trashed() == sorted(versions)

    # Nor if it has layers, and it can be had back.
    duplicate()
    program.menu("File", "Save as…")
    program.wait_title("Save")
    program.keys("Return")
    program.wait_title("IMG_001.orvc")
    program.wait_idle()
    layered, other = folder / "IMG_001.orvc", desktop.folder / "other.orvc"
    desktop.run(desktop.build / "bin/imgtool", "stack", other, photo, photo)
    duplicate()
    layered.write_bytes(other.read_bytes())
    program.keys("ctrl+s")
    program.click("Replace")
    wait_for(lambda: layered.read_bytes() != other.read_bytes(), "the layers")
    program.wait_idle()
    program.menu("File", "Restore the original…")
    program.click("Restore")
    wait_for(lambda: layered.read_bytes() == other.read_bytes(), "the other program's layers")
    program.find("900 × 600, 24 bit")
    program.wait_idle()

    # A flat file doesn't hold the layers.
    duplicate()
    program.menu("File", "Save as…")
    program.wait_title("Save")
    program.type("flat.png")
    program.keys("Return")
    wait_for(lambda: len(program.windows()) > 1 and not program.places("File name"), "the question about the layers")
    program.click("Save")
    program.wait_title("flat.png")
    program.wait_idle()
    program.find("Not saved")

    # The session ends in the middle of a save: one file or the other has the work.
    program.menu("Layer", "Flatten")
    program.wait_idle()
    program.keys("ctrl+s")
    wait_for(lambda: list(folder.glob("ORV*.tmp")) or (folder / "[Originals]/flat.png").exists(), "the writing")
    program.close()
    assert (folder / "flat (unsaved).orvc").exists() != (folder / "[Originals]/flat.png").exists()
    assert desktop.run("identify", "-format", "%w", folder / "flat.png") == "900"

    # A logout keeps the work beside the picture. Called off, it leaves the picture unsaved; the next one asks nothing.
    logout = Logout(desktop)
    kept, _ = make_pictures(desktop.home / "Pictures/Logout", 2)
    program = desktop.start("MirellDesk", kept.parent)
    program.click_row(kept.name)
    program.keys("ctrl+a")
    program.menu("File", "Open as layers")
    program.find("Not saved")
    logout.tell("save")
    wait_for(lambda: list(kept.parent.glob("*(unsaved).orvc")), "the work beside it")
    logout.tell("cancel")
    program.keys("alt+F4")
    program.find("Don't save")
    program.keys("Escape")
    wait_for(lambda: not program.places("Don't save"), "the question to go")
    logout.tell("save")
    logout.tell("end")
    assert program.process.wait(60) == 0
    assert len(list(kept.parent.glob("*(unsaved)*"))) == 1

    # Escape doesn't throw painted work away unasked. Then the display goes, and takes the program along.
    program = desktop.start("MirellDesk", "--edit", photo)
    program.find("900 × 600, 24 bit")
    paint()
    program.keys("ctrl+s")  # the open filter's work is part of the picture
    saved()
    assert not program.places("Done")
    paint()
    program.keys("Escape")
    program.find("Discard")
    program.keys("Return")
    wait_for(lambda: not program.places("Discard"), "the question to go")
    program.find("Done")
    desktop.server.terminate()
    assert program.process.wait(60) == 1  # no crash, and the next start speaks of none
    assert not list(desktop.home.rglob("MirellDesk.running"))
    assert (folder / "IMG_001 (unsaved).orvc").exists()
