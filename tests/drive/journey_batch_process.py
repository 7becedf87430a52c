"""A person chains changes of the batch process over photos of all kinds, keeps them as a profile, and uses that the next day."""
import shutil
import subprocess
import sys
from pathlib import Path

from drive import Desktop, copy_photos, wait_for

OPERATIONS = ["Rotate", "Crop", "Resize", "Colour", "Channel mixer", "Sepia", "Exposure", "Light equaliser",
              "Noise reduction", "Sharpening", "Vignette", "Text overlay", "Watermark"]


def run(*command):
    return subprocess.run([str(part) for part in command], capture_output=True, text=True)


def tell(file, what):
    return run("identify", "-format", what, file).stdout


with Desktop(sys.argv[1]) as desktop:
    # Photographs, one of them edited; a camera's pair with its sidecar, three scanned pages, and a picture to look through.
    folder = desktop.home / "Pictures/Trip"
    photos = copy_photos(folder, "IMG_1.jpg", "IMG_2.jpg", "IMG_3.jpg")
    (folder / "[Originals]").mkdir()
    shutil.copy(photos[1], folder / "[Originals]/IMG_2.jpg")
    run("mogrify", "-flop", photos[1])
    run("convert", photos[0], "(", photos[0], "-flip", ")", "(", photos[0], "-negate", ")", folder / "Fax.tif")
    run("convert", "-size", "400x300", "xc:none", "-fill", "red", "-draw", "circle 200,150 200,50", folder / "Logo.png")
    shutil.copy(photos[0], folder / "P1000.jpg")
    run(Path(__file__).parents[2] / "tools/make-camera-file", photos[0], folder / "P1000.dng", "--size=1200x900")
    (folder / "P1000.xmp").write_text("<x:xmpmeta xmlns:x='adobe:ns:meta/'/>")
    untouched = {file: file.read_bytes() for file in folder.rglob("*") if file.is_file()}

    def look():
        program.wait_idle()
        means = " ".join(f"%[fx:round(20*mean.{channel})]" for channel in "rgb")
        return desktop.run("import", "-window", "root", "-crop", "120x60+980+420", "-format", means, "info:")

    def open_wizard():
        program.click_row("IMG_1.jpg")
        program.keys("ctrl+a", "ctrl+b")
        program.wait_title("Batch process")

    def choose(name, *keys):
        program.find(name)
        program.click_at(next(place for place in program.places(name) if "Combo" in place["class"]))
        program.keys(*keys, "Return")

    program = desktop.start("MirellDesk", folder)
    program.click_row("IMG_3.jpg")
    program.keys("ctrl+4")
    open_wizard()
    original = wait_for(lambda: (first := look()) == look() and first, "the preview", 60)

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
    program.keys("space")

    program.click_row("Resize")
    choose("Resize to", "Down", "Down")
    program.find("1280 × 960 becomes 800 × 600")
    program.click("Files (7)")
    program.keys("End", "Delete")
    program.find("Files (6)")
    program.click("Operations")

    # As a profile, with the output.
    program.click("Next")
    program.click("In a subfolder:")
    program.keys("Tab")
    program.type("Small")
    program.click("Quality")
    program.keys("ctrl+a")
    program.type("71")
    for name in ["PNG - PNG", "JPG - JPEG"]:
        program.click("Save as")
        program.click_row(name)
    wait_for(lambda: program.places("Quality")[0]["text"] == "71", "the format's own options")
    program.click("Save as")
    program.click_row("PNG - PNG")
    choose("Names", "Down")
    program.click("Template")
    program.type("* #")
    choose("Numbering", "Up")
    program.find("Fax A.png")
    choose("Names", "Up")
    program.click("Run")
    program.find("The log has notes about some of them.")  # of the three pages, one became a file
    program.click("Show the log…")
    program.wait_title("Log")
    program.keys("Escape")
    program.click("Save as a profile…")
    program.type("Old & small")
    program.keys("Return")
    program.click("Finish")

    # Photographs are as sharp as other good programs make them, and glass stays glass.
    small = folder / "Small"
    assert {file.name for file in small.iterdir()} == {"Fax.png", "IMG_1.png", "IMG_2.png", "IMG_3.png", "Logo.png", "P1000.png"}
    for photo in photos:
        expected = desktop.folder / "expected.png"
        run("convert", photo, "-auto-orient", "-filter", "Lanczos", "-resize", "800x600", expected)
        likeness = run("compare", "-metric", "PSNR", expected, small / f"{photo.stem}.png", "null:").stderr
        assert float(likeness) >= 45, (photo.name, likeness)
        assert "Trip" in run("exiftool", "-s3", "-Subject", small / f"{photo.stem}.png").stdout
    assert tell(small / "Logo.png", "%[fx:p{0,0}.a]") == "0"
    program.row("IMG_1.png")
    program.menu("View", "Show only", "Rating", "4 stars")
    wait_for(lambda: not program.rows("IMG_1.png"), "the unrated pictures to go")
    program.row("IMG_3.png")
    program.menu("View", "Show only", "All")
    program.close()

    program = desktop.start("MirellDesk", folder)
    open_wizard()
    program.click("Reset")
    program.find("1280 × 960")
    program.click("Preset")
    program.keys("Home", "Return")
    program.find("1280 × 960 becomes 800 × 600")

    # The session ends amid a question of the run: nobody answers whether it shall stop.
    program.click("Next")
    program.click("Run")
    program.wait_title("MirellDesk")
    program.close()
    program = desktop.start("MirellDesk", folder)
    program.find("Batch process: this wasn't finished when the last session ended. Do it again.")
    program.close()
    assert all(file.read_bytes() == content for file, content in untouched.items())
