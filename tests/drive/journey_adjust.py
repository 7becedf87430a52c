"""A person stacks every kind of adjustment, changes them, saves, and finds the same pixels after a new start."""
import subprocess
import sys

from drive import Desktop, wait_for

# Each kind with a button, and one of its sliders.
KINDS = {
    "Exposure": "Contrast", "Levels": None, "Curves": None, "Light equaliser": "Darkening", "White balance": "Tint",
    "Vibrance": "Hue", "Advanced colour": "Vibrance", "RGB": "Red", "Split tone": "Shadows saturation",
    "Add colour": "Density", "Black and white": "Brightness", "Negative": None, "Photo effect": None, "Skin tune": "Glow",
    "Sharpen": "Radius", "Blur": "Strength", "Noise reduction": "Luminance", "Clarity": "Soft glow", "Dehaze": "Amount",
    "Gradient map": None, "Vignette": "Distance", "Posterise": "Levels", "Threshold": "Threshold", "Colour LUT": None,
}
OTHERS = {"Saturation": "Saturation", "DirectionalBlur": "Angle", "HSL": "Hue", "ColorBalance": "Saturation", "LowLight": "Strength"}

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Adjust"
    folder.mkdir(parents=True)
    photo, document, imgtool = desktop.folder / "photo.png", folder / "Stack.orvc", desktop.build / "bin/imgtool"
    subprocess.run(["convert", "-seed", "3", "-size", "600x400", "plasma:", "-depth", "8", photo], check=True)
    desktop.run(imgtool, "stack", document, photo, *("AdjustmentLayer" + kind for kind in OTHERS))

    def seen():
        """A sum of the pixels in the middle of the canvas, once they are drawn."""
        def look():
            program.wait_idle()
            return desktop.run("import", "-window", "root", "-crop", "240x160+680+380", "-format", "%#", "info:")
        return wait_for(lambda: (first := look()) == look() and first, "the picture to rest")

    def changes(act, what):
        before = seen()
        act()
        wait_for(lambda: seen() != before, f"{what} to change the picture")

    def slider(name):
        """Labels, numbers and titles have its name too."""
        return wait_for(lambda: next((p for p in program.places(name) if p.get("class") == "CMirellFancySlider"), None), f"the slider “{name}”")

    def push(name, by=35):
        place = slider(name)
        program.click_at(place | {"x": place["x"] + by})

    def start():
        started = desktop.start("MirellDesk", "--edit", document)
        started.find("600 × 400, 24 bit")
        return started

    # The five kinds without a button, from the top down, by keyboard.
    program = start()
    program.keys("ctrl+F7", "Home")
    for kind, name in reversed(OTHERS.items()):
        changes(lambda: push(name), kind)
        program.keys("ctrl+F7", "Down")
    program.keys("Home")

    for kind, name in KINDS.items():
        program.click(f"Add adjustment layer ({kind})")
        program.find(f"{kind} 1")
        if name:
            changes(lambda: push(name), kind)
        elif kind == "Curves":
            program.click("Pick the tones to change in the picture")
            changes(lambda: program.drag_once({"x": 800, "y": 500}, {"x": 800, "y": 470}, None), "dragging on it")
        elif kind == "Levels":
            program.click("Pick a grey point in the picture")
            changes(lambda: program.click_at({"x": 800, "y": 460}), "the eyedropper")
        elif kind == "Colour LUT":
            table = desktop.folder / "swap.cube"
            table.write_text("LUT_3D_SIZE 2\n" + "".join(f"{b} {r} {g}\n" for b in (0, 1) for g in (0, 1) for r in (0, 1)))

            def load():
                program.click("Load LUTs…")
                program.wait_title("Choose a LUT")
                program.type(str(table))
                program.keys("Return")
                program.wait_title("Stack.orvc")
            changes(load, kind)
            table.unlink()
        if kind in ("Black and white", "Negative", "Blur", "Gradient map", "Posterise", "Threshold"):  # they would hide the rest
            changes(lambda: push("Opacity", -35), "the opacity")

    finished = seen()
    program.keys("ctrl+s")
    program.wait_notice("is saved")
    program.close()

    # Its layers, drawn anew, are the picture that it was saved with.
    kept, drawn = desktop.folder / "kept.png", desktop.folder / "drawn.png"
    desktop.run(imgtool, "decode", document, kept)
    desktop.run(imgtool, "flatten", document, drawn)
    assert subprocess.run(["compare", "-metric", "AE", kept, drawn, "null:"], capture_output=True).returncode == 0

    program = start()
    wait_for(lambda: seen() == finished, "the picture as it was")  # an empty canvas rests, too
    program.keys("ctrl+F7", "Home", "Down")
    changes(lambda: push("Threshold", -35), "a slider of the reopened document")
    program.keys("ctrl+F7")
    program.menu("Edit", "Undo all")
    wait_for(lambda: seen() == finished, "the picture as it was")
    program.close()
