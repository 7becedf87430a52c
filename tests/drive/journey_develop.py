"""A person develops a JPEG and a RAW file, finds it all again the next day, and gets the original back."""
import subprocess
import sys
from pathlib import Path

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Walk"
    make_pictures(folder, 1)
    photo, camera = folder / "IMG_001.jpg", folder / "IMG_002.dng"
    subprocess.run([Path(__file__).parents[2] / "tools/make-camera-file", photo, camera, "--size", "1200x800"], check=True)
    untouched = {file: file.read_bytes() for file in (photo, camera)}

    def look():
        program.wait_idle()
        return desktop.colours_where((800, 850, 900), (400, 440))

    def seen(unlike=None):
        """The middle of the canvas, once it rests."""
        return wait_for(lambda: (first := look()) == look() and first != unlike and first, "the picture to rest")

    def sees(colours):
        wait_for(lambda: look() == colours, "the picture as it was")

    def in_develop(name, size):
        program.wait_title(name)
        program.find(size)

    def pull(slider, by):
        program.find(slider)
        knob = sorted(program.places(slider), key=lambda place: place["x"])[-2]  # between its caption and its number
        program.drag(knob, {"x": knob["x"] + by, "y": knob["y"]}, lambda: program.places("Not saved"))

    program = desktop.start("MirellDesk", folder)
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+alt+d")
    in_develop("IMG_001.jpg", "900 × 600")
    opened = seen()
    program.keys("Tab")  # leads from the picture to the settings
    program.wait_focus("CMirellSpinControlAndSlider")
    pull("Exposure", 25)
    brighter = seen(unlike=opened)
    program.keys("ctrl+z")
    sees(opened)
    program.keys("ctrl+y")
    sees(brighter)
    program.xdo("keydown", "z")
    sees(opened)
    program.xdo("keyup", "z")

    # A button isn't lit any more once its menu has opened a window.
    presets = next(place for place in program.places("Presets") if place["text"])
    spot = presets["x"] - presets["width"] // 2 + 4, presets["y"]
    program.xdo("mousemove", 800, 400)
    usual = desktop.colour_at(*spot)
    program.click_at(presets)
    program.click("Copy settings…")
    program.wait_title("Copy settings")
    program.keys("Escape")
    in_develop("IMG_001.jpg", "900 × 600")
    program.xdo("mousemove", 800, 400)
    wait_for(lambda: desktop.colour_at(*spot) == usual, "the button as it was", 5)

    # Nor when a menu's dialog has closed above it.
    program.menu("Edit", "New snapshot…")
    program.wait_title("New snapshot")
    program.xdo("mousemove", presets["x"], presets["y"])
    program.keys("Escape")
    wait_for(lambda: desktop.colour_at(*spot) != usual, "the button under the pointer")
    program.xdo("mousemove", 800, 400)
    wait_for(lambda: desktop.colour_at(*spot) == usual, "the button as it was", 5)

    program.keys("ctrl+n")
    program.wait_title("New snapshot")
    program.type("Bright")
    program.keys("Return")
    program.click_row("Silver")
    seen(unlike=brighter)
    program.click("Geometry")
    program.click("Turn right")
    program.find("600 × 900")

    # Leaving asks, and Cancel stays.
    program.keys("Next")
    program.find("Don't save")
    program.keys("Escape")
    in_develop("IMG_001.jpg", "600 × 900")
    assert photo.read_bytes() == untouched[photo]
    program.keys("Next")
    program.find("Don't save")
    program.keys("Return")
    program.wait_title("IMG_002.dng")
    assert (folder / "[Originals]" / photo.name).read_bytes() == untouched[photo]
    assert subprocess.check_output(["identify", "-format", "%wx%h", photo]) == b"600x900"

    program.click("Tune")
    program.find("Temperature")
    as_shot = seen()
    pull("Exposure", -25)
    darker = seen(unlike=as_shot)
    program.click("Brushes")
    program.find("Paint")
    program.drag({"x": 780, "y": 420}, {"x": 920, "y": 420}, lambda: look() != darker)
    program.click("Brushes")
    sees(darker)  # the mask was only shown
    sidecar = camera.with_suffix(".xmp")  # another program has developed it meanwhile
    sidecar.write_text('<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">'
                       '<rdf:Description rdf:about="" xmlns:mirell="http://ns.mirelldesk.invalid/Metadata/1.0/" mirell:dpp="&lt;command/&gt;"/></rdf:RDF></x:xmpmeta>')
    program.click("Save")
    wait_for(lambda: not program.places("Develop settings"), "Manage")
    assert (folder / "[Developed]" / "IMG_002.dng.jpg").exists()
    assert "From elsewhere" in sidecar.read_text()

    # View shows what was kept, until Escape or a choice.
    program.click_row("IMG_001.jpg", double=True)
    program.find("600 × 900, 24 bit, JPG")
    for key in ("Escape", "Return"):
        program.menu("View", "Snapshots")
        program.row("Bright")
        program.keys(key)
        wait_for(lambda: not program.rows("Bright"), "the snapshots to go")
    program.find("900 × 600, 24 bit, JPG")
    program.keys("ctrl+alt+x")  # copies have what is shown
    program.wait_title("Export")
    program.click("Export")
    copy = photo.with_name("IMG_001_1.jpg")
    wait_for(lambda: desktop.run("identify", "-format", "%wx%h", str(copy)) == "900x600", "a copy of the snapshot")
    copy.unlink()
    program.wait_title("IMG_001.jpg")
    program.keys("ctrl+shift+s")  # what is shown is saved, and never over the picture
    program.wait_title("Save")
    program.keys("Return")
    program.wait_title("IMG_001")
    saved = wait_for(lambda: [file for file in folder.glob("IMG_001?*.jpg")], "the snapshot as a file")[0]
    assert subprocess.check_output(["identify", "-format", "%wx%h", saved]) == b"900x600"
    assert subprocess.check_output(["identify", "-format", "%wx%h", photo]) == b"600x900"
    saved.unlink()
    program.close()

    program = desktop.start("MirellDesk", folder)
    program.click_row("IMG_002.dng")
    program.keys("ctrl+alt+d")
    in_develop("IMG_002.dng", "1200 × 800, RAW")
    sees(darker)
    program.keys("Prior")
    in_develop("IMG_001.jpg", "600 × 900")
    program.click_row("Bright")
    program.find("900 × 600")
    sees(brighter)

    # Edit gets what is in the file.
    program.keys("ctrl+alt+e")
    program.click("Don't save")
    program.find("600 × 900, 24 bit")
    program.click("Develop")
    program.xdo("mousemove", 800, 400)  # its hint covers the status bar
    in_develop("IMG_001.jpg", "600 × 900")
    program.menu("File", "Restore the original…")
    program.click("Restore")
    in_develop("IMG_001.jpg", "900 × 600")

    # Others put another picture in its place: Save says so, and then shows that one.
    pull("Exposure", 25)
    subprocess.run(["convert", "-size", "400x300", "xc:green", photo], check=True)
    newer = photo.read_bytes()
    for answer, size in (["Return"], "900 × 600"), (["Tab", "Return"], "400 × 300"):
        program.keys("ctrl+s")
        wait_for(lambda: program.title() == "MirellDesk", "the question")
        assert photo.read_bytes() == newer
        program.keys(*answer)
        in_develop("IMG_001.jpg", size)
    program.menu("File", "Restore the original…")
    program.click("Restore")
    wait_for(lambda: photo.exists() and photo.read_bytes() == newer, "the newer picture")

    # A size counts as soon as it is typed.
    in_develop("IMG_001.jpg", "400 × 300")
    program.wait_idle()
    program.click("Geometry")
    program.click("Width")
    program.keys("ctrl+a")
    program.type("200")
    program.keys("ctrl+alt+x")
    program.wait_title("Export")
    program.click("Export")
    copy = photo.with_name("IMG_001_1.jpg")
    wait_for(lambda: desktop.run("identify", "-format", "%wx%h", str(copy)) == "200x150", "a small copy")
    copy.unlink()
    program.wait_title("IMG_001.jpg")
    wait_for(lambda: not program.rows(copy.name), "the copy to go")  # else it would be the next picture
    program.menu("Edit", "Undo all")

    # Its card is pulled: copies still say which camera took the picture.
    program.keys("Next")
    in_develop("IMG_002.dng", "1200 × 800, RAW")
    program.wait_idle()
    program.click_row("Silver")
    program.find("Not saved")
    away = camera.rename(desktop.home / camera.name)
    program.find("This file is gone. It was deleted or moved, or its drive has gone.")
    program.keys("ctrl+alt+x")
    program.wait_title("Export")
    program.click("Export")

    def has_camera(copy):
        wait_for(lambda: desktop.run("identify", "-format", "%[EXIF:Model]", str(copy)) == "Model 1", "the camera's name")
        copy.unlink()

    has_camera(camera.with_suffix(".jpg"))
    program.wait_title("IMG_002.dng")
    program.keys("ctrl+shift+s")
    program.wait_title("Save")
    program.type("Saved")
    program.keys("Return")
    has_camera(folder / "Saved.jpg")

    # The session ends before it is back, so the settings can't be kept beside the picture.
    program.close()
    away.rename(camera)
    program = desktop.start("MirellDesk", folder)
    program.find("Saving the develop settings of “IMG_002.dng” (now your last used ones): this wasn't finished when the last "
                 "session ended. Do it again.")
    program.click_row("IMG_002.dng")
    program.keys("ctrl+alt+d")
    in_develop("IMG_002.dng", "1200 × 800, RAW")
    program.wait_idle()
    program.keys("ctrl+l")
    program.find("Not saved")
    program.menu("Edit", "Undo all")
    program.close()

    # The arrow right behind the key that saves leads on once a very large picture is written.
    large = make_pictures(desktop.home / "Pictures/Large", 2, size="12000x8000")
    program = desktop.start("MirellDesk", large[0].parent)
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+alt+d")
    in_develop("IMG_001.jpg", "12000 × 8000")
    program.wait_idle()
    program.click_row("Silver")
    program.find("Not saved")
    program.wait_idle()
    program.xdo("key", "ctrl+s", "key", "Next")
    in_develop("IMG_002.jpg", "12000 × 8000")
    program.close()
    photo.write_bytes(untouched[photo])
    assert all(file.read_bytes() == content for file, content in untouched.items())
