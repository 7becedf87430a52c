"""A camera file with develop settings looks the same, and has its cropped size, wherever a person sees it."""
import re
import shutil
import subprocess
import sys
from pathlib import Path

from drive import Desktop, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Camera"
    folder.mkdir(parents=True)
    photo, sidecar = folder / "IMG_001.dng", folder / "IMG_001.xmp"
    subprocess.run([Path(__file__).parents[2] / "tools/make-camera-file", "xc:#c03030", photo, "--size=1500x1000"], check=True)
    untouched = photo.read_bytes()

    def is_grey(x, y):
        colour = bytes.fromhex(desktop.colour_at(x, y)[1:])
        return max(colour) - min(colour) < 8 and 55 < colour[0] < 190

    def wait_grey(x, y):
        wait_for(lambda: is_grey(x, y), "the picture without its colour")

    program = desktop.start("MirellDesk", folder)
    program.click_row(photo.name)
    program.keys("ctrl+bracketright")
    wait_for((folder / "[Developed]/IMG_001.dng.jpg").exists, "the developed copy")
    program.wait_idle()
    program.keys("Return")
    program.find("1000 × 1500, 48 bit, DNG")
    program.keys("ctrl+bracketright")
    program.find("1500 × 1000, 48 bit, DNG")
    program.keys("ctrl+bracketleft")
    program.find("1000 × 1500, 48 bit, DNG")
    program.close()

    # Settings from elsewhere, which no developed copy shows yet.
    text = coloured = sidecar.read_text().replace("dppUsed", "unused")
    for key, value in {"Exposure.Active": 1, "Exposure.Treatment": 1, "Crop.Active": 1, "Crop.Bottom": 0.5}.items():
        text, count = re.subn(rf'({key}(?:"|&quot;)(?:>|&gt;))[^&<]*', rf"\g<1>{value}", text)
        assert count == 1, key
    sidecar.write_text(text)

    program = desktop.start("MirellDesk", folder)
    tile = program.row(photo.name)
    wait_grey(tile["x"], tile["y"] - 20)
    program.wait_idle()
    sidecar.write_text(coloured)  # and while the folder is seen
    wait_for(lambda: not is_grey(tile["x"], tile["y"] - 20), "the picture with its colour")
    program.wait_idle()
    sidecar.write_text(text)
    wait_grey(tile["x"], tile["y"] - 20)
    program.click_row(photo.name, double=True)
    program.find("1000 × 750, 48 bit, DNG")
    wait_grey(800, 450)
    program.close()

    viewer = desktop.start("MirellGlance", photo)
    viewer.find("1000 × 750, 48 bit, DNG")
    wait_grey(800, 450)
    viewer.keys("bracketright", "ctrl+w")
    viewer.click("Save")
    wait_for(lambda: viewer.process.poll() == 0, "the viewer to save and go")
    viewer = desktop.start("MirellGlance", photo)
    viewer.find("750 × 1000, 48 bit, DNG")
    wait_grey(800, 450)
    viewer.close()

    # Whole folders from another computer get their developed copies when they come into the catalog.
    shutil.rmtree(folder / "[Developed]")
    program = desktop.start("MirellDesk", desktop.home)
    program.wait_idle()
    program.menu("Tools", "Catalog", "Catalog folders…")
    program.click("Previews of developed camera files, so that they show at once")
    program.click("Add to the catalog")
    wait_for((folder / "[Developed]/IMG_001.dng.jpg").exists, "the developed copy")
    program.keys("Return")
    program.close()
    assert photo.read_bytes() == untouched

    # Pictures of phones: nobody writes their format, either.
    phone = folder / "IMG_002.heic"
    subprocess.run(["convert", "-size", "900x600", "xc:#c03030", phone], check=True)
    untouched = phone.read_bytes()
    program = desktop.start("MirellDesk", folder)
    program.click_row(phone.name)
    program.menu("Tools", "Develop settings", "Presets", "Silver")
    wait_for((folder / "IMG_002.heic.xmp").exists, "the settings")
    program.wait_idle()
    program.close()
    viewer = desktop.start("MirellGlance", phone)
    viewer.find("900 × 600, 24 bit, HEIC")
    viewer.keys("bracketright", "ctrl+w")
    viewer.click("Save")
    wait_for(lambda: viewer.process.poll() == 0, "the viewer to save and go")
    program = desktop.start("MirellDesk", folder)
    program.click_row(phone.name, double=True)
    program.find("600 × 900, 24 bit, HEIC")
    program.close()
    assert phone.read_bytes() == untouched
