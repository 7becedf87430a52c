"""A person opens every filter on a photograph, corrects it, keeps a preset over a restart, crops, and writes on it."""
import os
import subprocess
import sys

from drive import Desktop, wait_for

# By menu: the page, and a slider that makes it do something where it does nothing at first.
PAGES = {
    "Repair": {"Skin tune": "Glow", "Colour fringes": "Red, cyan"},
    "Add": {"Border": None, "Tilt-shift": None, "Vignette": None},
    "Geometry": {"Rotate": "Straighten", "Flip": None, "Perspective": "Vertical", "Distortion": "Strength",
                 "Lens correction": "Strength"},
    "Light": {"Exposure": "Contrast", "Auto exposure": "Strength", "Levels": "Shadows", "Light equaliser": "Amount",
              "Dehaze": "Strength"},
    "Colour": {"White balance": "Temperature", "Auto colour": "Strength", "Hue and saturation": "Lightness", "RGB": "Red",
               "Advanced colour": "Lightness", "Black and white": None, "Split tone": "Saturation"},
    "Detail": {"Sharpen": "Amount", "Clarity": "Strength", "Blur": None, "Noise": "Luminance", "Grain": None},
}
PHOTO = os.environ.get("PHOTO", "/usr/share/forensics-samples/original-files/pic2/IMG_20200608_111614.jpg")
SHOTS = os.environ.get("SHOTS")  # a folder for a picture of each page

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures"
    folder.mkdir(exist_ok=True)
    photo = folder / "IMG_001.jpg"
    subprocess.run(["convert", PHOTO, "-resize", "900x600!", "-strip", photo], check=True)
    mark = desktop.folder / "mark.png"
    subprocess.run(["convert", "-size", "200x100", "xc:red", mark], check=True)

    def seen():
        """The picture, once it is drawn."""
        def look():
            program.wait_idle()
            return desktop.run("sh", "-c", "import -window root -crop 900x720+380+90 -depth 8 rgb:- | cksum")
        return wait_for(lambda: (first := look()) == look() and first, "the picture to rest")

    def shot(name):
        if SHOTS:
            program.wait_idle()
            desktop.shot(f"{SHOTS}/{name}.png")

    def open_page(*path):
        program.menu("Filter", *path)
        program.find("Cancel")

    def push(slider):
        """A click on its track, towards the right."""
        place = wait_for(lambda: max((p for p in program.places(slider) if p["enabled"] and 130 < p["x"] < 220),
                                     key=lambda p: p["y"], default=None), f"the slider “{slider}”")
        program.click_at({"x": place["x"] + 35, "y": place["y"]})

    def done():
        program.click("Done")
        wait_for(lambda: not program.places("Cancel"), "the page to close")

    def done_and_undone(name):
        shot(name)
        done()
        program.find("Not saved")
        program.keys("ctrl+z")
        wait_for(lambda: not program.places("Not saved"), f"“{name}” to be one step")

    def start():
        started = desktop.start("MirellDesk", "--edit", photo)
        started.find("900 × 600, 24 bit")
        return started

    program = start()
    opened = seen()
    shot("List")
    open_page("Light", "Exposure")  # beside a page the picture lies elsewhere
    plain = seen()
    program.click("Cancel")
    for menu, pages in PAGES.items():
        for name, slider in pages.items():
            open_page(menu, name)
            if slider:
                push(slider)
            wait_for(lambda: seen() != plain, f"the preview of “{name}”")
            done_and_undone(name)
    assert seen() == opened

    for path in (("Light", "Curves"), ("Colour", "Colour wheel"), ("Colour", "Colour cast"), ("Colour", "Colour table"),
                 ("Repair", "Red eye"), ("Geometry", "Resize")):
        open_page(*path)
        program.click_at({"x": 870, "y": 480})
        shot(path[1])
        program.click("Cancel")
    open_page("Light", "Light equaliser")
    for tab in ("Basic", "Bands", "Curves"):
        program.click(tab)
        program.click("Automatic")
        shot(f"Equaliser {tab}")
    program.keys("Escape")
    assert seen() == opened

    # An effect from its thumbnail; the browser comes back.
    open_page("Special effects")
    program.row("Bulge")
    shot("Effects")
    program.click_row("Bulge")
    program.find("Centre across")
    shot("Bulge")
    program.click("Done")
    program.row("Bulge")
    program.click("Cancel")
    assert seen() != opened
    program.keys("ctrl+z")

    # From the list. What was shown is what is applied, and the preset outlives the program.
    program.find("Dehaze")
    program.click_at(min(program.places("Dehaze"), key=lambda p: p["x"]))  # not the adjustment layer
    program.click("Reset")
    wait_for(lambda: seen() == plain, "the picture as it was")
    push("Strength")
    shown = wait_for(lambda: (now := seen()) != plain and now, "the preview")
    program.click("Save preset")
    program.wait_title("Save preset")
    program.type("Mountains")
    program.keys("Return")
    program.click("Cancel")
    program.close()

    program = start()
    open_page("Light", "Dehaze")
    program.click("Reset")
    program.click_at(max(program.places("Preset"), key=lambda p: p["y"]))
    program.keys("Home", "Return")
    wait_for(lambda: seen() == shown, "the preset")
    program.click("Apply")
    program.find("Not saved")
    assert seen() == shown
    program.click("Cancel")
    program.keys("ctrl+z")

    def paint():
        program.drag_once({"x": 700, "y": 500}, {"x": 1000, "y": 560}, None)

    open_page("Light", "Dodge and burn")
    paint()
    done_and_undone("Dodge and burn")

    open_page("Colour", "Black and white")
    program.click("Single colours")  # makes room
    program.click("Paint where the filter acts")
    paint()
    done_and_undone("Edit brush")

    open_page("Add", "Text")
    program.wait_focus("QPlainTextEdit")
    framed = seen()
    program.type("First light")
    wait_for(lambda: seen() != framed, "the text")
    done_and_undone("Text")

    # The last text is there again, and what is typed takes its place.
    open_page("Add", "Text")
    program.wait_focus("QPlainTextEdit")
    wait_for(lambda: seen() != framed, "the last text")
    program.keys("Delete")
    wait_for(lambda: seen() == framed, "the last text to be gone")
    program.click("Cancel")
    wait_for(lambda: not program.places("Cancel"), "the page to close")

    open_page("Add", "Watermark")
    program.find("Picture")
    program.click_at(max((p for p in program.places("Picture") if p["x"] < 300), key=lambda p: p["x"]))  # not its caption
    program.wait_title("Choose a watermark")
    program.type(str(mark))
    program.keys("Return")
    program.wait_title("IMG_001")
    done_and_undone("Watermark")

    open_page("Plug-ins", "frei0r-1", "Cartoon")  # another maker's
    done_and_undone("Cartoon")

    open_page("Geometry", "Crop")
    shot("Crop")
    program.click_at({"x": 950, "y": 500})
    program.keys("Return")
    program.find("450 × 300, 24 bit")
    open_page("Geometry", "Crop")
    program.find("Ratio")
    program.click_at(next(place for place in program.places("Ratio") if "Combo" in place["class"]))  # not its caption
    program.keys("End", "Return")
    program.wait_title("Own ratio")
    program.type("2.25")
    program.keys("Return")
    program.wait_title("IMG_001")
    done()
    program.find("450 × 200, 24 bit")
