"""A person chains all changes of the batch process over some photos, keeps them as a profile, and uses that the next day."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

OPERATIONS = ["Rotate", "Crop", "Resize", "Colour", "Channel mixer", "Sepia", "Exposure", "Light equaliser",
              "Noise reduction", "Sharpening", "Vignette", "Text overlay", "Watermark"]


def size_of(file):
    return subprocess.check_output(["identify", "-format", "%wx%h", file], text=True)


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Trip"
    photos = make_pictures(folder, 4)
    untouched = {photo: photo.read_bytes() for photo in photos}

    def look():
        program.wait_idle()
        return [desktop.colour_at(x, y) for x in (980, 1040, 1100) for y in (420, 480)]

    def open_wizard():
        program.click_row("IMG_001.jpg")
        program.keys("ctrl+a", "ctrl+b")
        program.wait_title("Batch process")

    program = desktop.start("MirellDesk", folder)
    open_wizard()
    original = wait_for(lambda: (first := look()) == look() and first, "the preview")

    # Every page opens, and a tick is seen.
    for name in OPERATIONS:
        program.click_row(name)
        program.find(name)
        program.wait_idle()
    program.click_row("Sepia")
    program.keys("space")
    sepia = wait_for(lambda: (now := look()) != original and now, "the sepia")
    program.xdo("keydown", "z")
    wait_for(lambda: look() == original, "the picture before it")
    program.xdo("keyup", "z")
    wait_for(lambda: look() == sepia, "the sepia again")

    program.click_row("Resize")
    program.keys("space")
    program.find("900 × 600 becomes 1225 × 816")
    program.click("Files (4)")
    program.keys("End", "Delete")
    program.find("Files (3)")
    program.click("Operations")

    # As a profile, with the output.
    program.click("Next")
    program.find("Folder")
    program.click("In a subfolder:")
    program.keys("Tab")
    program.type("Small")
    program.click("Next")
    program.find("Open the folder")
    made = [folder / "Small" / photo.name for photo in photos[:3]]
    wait_for(lambda: all(map(lambda file: file.exists(), made)), "the results")
    assert [size_of(file) for file in made] == ["1225x816"] * 3
    assert not (folder / "Small" / photos[3].name).exists()
    program.click("Show the log…")
    program.wait_title("Log")
    program.keys("Escape")
    program.click("Save as a profile…")
    program.type("Old & brown")
    program.keys("Return")
    program.click("Finish")
    program.row("IMG_002.jpg")
    program.close()

    program = desktop.start("MirellDesk", folder)
    open_wizard()
    program.click("Reset")
    program.find("900 × 600")
    program.click("Preset")
    program.keys("Home", "Return")
    program.find("900 × 600 becomes 1225 × 816")
    program.click("Cancel")
    program.close()
    assert all(photo.read_bytes() == content for photo, content in untouched.items())
