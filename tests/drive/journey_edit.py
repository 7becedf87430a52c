"""A person builds a poster of layers, takes it all back and forth, saves it, finds it again, and loses no original."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Poster"
    make_pictures(folder, 2)
    photo, veil = folder / "IMG_001.jpg", desktop.folder / "veil.png"
    subprocess.run(["convert", "-size", "900x600", "xc:rgba(0,0,200,0.4)", veil], check=True)
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-Model=Field camera", photo], check=True)
    untouched = photo.read_bytes()

    def seen(before=None):
        """The middle of the canvas, once it is drawn and isn't what it was before."""
        def look():
            program.wait_idle()
            return desktop.colours_where((700, 800, 900), (380, 480))
        return wait_for(lambda: (first := look()) == look() and first != before and first, "the picture to rest")

    def add_veil():
        program.keys("ctrl+o")
        program.wait_title("Add pictures as layers")
        program.type(str(veil))
        program.keys("Return")
        program.find("Not saved")

    def in_edit(name):
        program.wait_title(name)
        program.find("900 × 600, 24 bit")

    program = desktop.start("MirellDesk", folder)
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+alt+e")
    in_edit("IMG_001.jpg")
    opened = seen()

    add_veil()
    veiled = seen(opened)
    program.menu("Layer", "Effects…")
    program.wait_title("Layer effects")
    program.keys("End", "space", "Escape")  # the shadow
    in_edit("IMG_001.jpg")
    shadowed = seen(veiled)
    program.click("Blend mode")
    program.click_row("Multiply")
    seen(shadowed)
    program.menu("Layer", "Mask", "White mask")
    program.menu("Layer", "New adjustment", "Curves")
    program.menu("Layer", "New text layer")
    program.type("Sea")
    program.find("Sea")
    finished = seen()

    program.menu("Edit", "Undo all")
    assert seen() == opened and not program.places("Not saved")
    program.menu("Window", "History")
    program.click_row("Opened")
    program.keys("Home", "Return")
    program.menu("Window", "History")
    assert seen() == finished

    # Leaving asks, and Cancel stays. Save doesn't flatten.
    program.keys("Next")
    program.click("Cancel")
    in_edit("IMG_001.jpg")
    program.keys("ctrl+s")
    program.wait_title("Save")
    program.type("Poster")
    program.keys("Return")
    in_edit("Poster.orvc")
    assert photo.read_bytes() == untouched and not program.places("Not saved")

    program.keys("ctrl+w")
    program.click_row("Poster.orvc")
    program.keys("ctrl+4")
    program.wait_idle()
    program.close()

    # After a new start each layer is still what it was: with the veil masked out it is the photograph again.
    program = desktop.start("MirellDesk", "--edit", folder / "Poster.orvc")
    in_edit("Poster.orvc")
    assert seen() == finished
    program.menu("Layer", "Text into pixels")
    program.wait_idle()
    program.menu("Layer", "Delete")
    program.find("Channel")  # of the curves
    program.menu("Layer", "Delete")
    program.menu("Layer", "Mask", "Invert")
    assert seen() == opened

    # A file from outside asks too. Flattened, the picture goes into its own file, and the original comes back.
    desktop.start_again("MirellDesk", "--edit", photo)
    program.click("Don't save")
    in_edit("IMG_001.jpg")
    add_veil()
    program.menu("Layer", "Flatten")
    program.wait_idle()
    program.keys("ctrl+s")
    program.wait_notice("is saved")
    assert photo.read_bytes() != untouched and (folder / "[Originals]/IMG_001.jpg").read_bytes() == untouched
    assert "Field camera" in desktop.run("exiftool", "-Model", photo)
    program.menu("File", "Restore the original…")
    program.click("Restore")
    wait_for(lambda: photo.exists() and photo.read_bytes() == untouched, "the original")
    in_edit("IMG_001.jpg")
    assert seen() == opened

    # The desktop ends the program: nobody can be asked.
    add_veil()
    program.close()
    assert photo.read_bytes() == untouched
    program = desktop.start("MirellDesk", "--edit", folder / "IMG_001 (unsaved).orvc")
    in_edit("(unsaved)")
    assert seen() == veiled
    program.menu("Layer", "Delete")
    assert seen() == opened
