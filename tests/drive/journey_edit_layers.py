"""A person works in the layers pane: orders, renames and masks layers, gives one a shadow, and needs no mouse for it."""
import subprocess
import sys

from drive import Desktop, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Layers"
    folder.mkdir(parents=True)
    document, ground, patch = folder / "Flag.orvc", desktop.folder / "ground.png", desktop.folder / "patch.png"
    subprocess.run(["convert", "-size", "600x400", "xc:lime", f"PNG24:{ground}"], check=True)
    subprocess.run(["convert", "-size", "600x400", "xc:none", "-fill", "red", "-draw", "rectangle 100,100 299,299",
                    "-fill", "#006AFF", "-draw", "rectangle 300,100 499,299", patch], check=True)
    desktop.run(desktop.build / "bin/imgtool", "stack", document, ground, patch)
    RED, BLUE, BESIDE = (700, 440), (900, 440), (1015, 500)

    def shows(place, colour):
        wait_for(lambda: all(abs(a - b) < 48 for a, b in zip(bytes.fromhex(desktop.colour_at(*place)[1:]), bytes.fromhex(colour))),
                 f"#{colour} at {place}")

    def control(name, kind):
        return wait_for(lambda: next((p for p in program.places(name) if p["class"] == kind), None), f"“{name}”")

    def is_above(upper, lower):
        return program.find(upper)["y"] < program.find(lower)["y"]

    program = desktop.start("MirellDesk", "--edit", document)
    shows(RED, "FF0000")

    top = program.find("Layer 2")
    program.drag(top, top | {"y": top["y"] + 70}, lambda: is_above("Layer 1", "Layer 2"))
    shows(RED, "00FF00")
    program.keys("ctrl+Up", "F2")
    program.wait_title("Rename layer")
    program.type("<b>Flag")
    program.keys("Return")
    program.wait_title("Flag.orvc")
    assert is_above("<b>Flag", "Layer 1")
    program.keys("space")
    shows(RED, "00FF00")
    program.keys("space", "shift+Tab", "shift+Tab", "shift+Tab", "Down")  # Screen
    shows(RED, "FFFF00")
    program.keys("ctrl+z")
    shows(RED, "FF0000")

    # A shadow, from the row's menu
    program.click("<b>Flag", button=3)
    program.click("Effects…")
    program.wait_title("Layer effects")
    program.keys("End", "space")
    shows(BESIDE, "000000")
    program.keys("Escape")
    program.wait_title("Flag.orvc")
    program.keys("ctrl+z")

    # A mask without what is blue. Cancelled, the preview leaves nothing behind.
    for answer, left in ("Cancel", "006AFF"), ("Make the mask", "00FF00"):
        program.menu("Layer", "Mask", "From pixel targeting…")
        program.wait_title("Mask from pixel targeting")
        program.keys("Right")
        program.click_at(control("Blue", "CMirellFancySlider"))
        program.keys("Home")
        shows(BLUE, "00FF00")
        program.click(answer)
        program.wait_title("Flag.orvc")
        shows(BLUE, left)
        assert bool(program.places("Feathering")) == (answer != "Cancel")
    program.click("Invert")
    shows(BLUE, "006AFF")
    program.click("Switch off")
    shows(RED, "FF0000")

    # A selection without what is blue becomes the mask of an adjustment, which brings the closed pane back.
    program.keys("F7")
    wait_for(lambda: not program.places("List of layers"), "the pane to go")
    program.menu("Select", "By pixel targeting…")
    program.wait_title("Selection from pixel targeting")
    program.keys("Right")
    program.click_at(control("Blue", "CMirellFancySlider"))
    program.keys("Home", "Return")
    program.wait_title("Flag.orvc")
    program.wait_idle()
    program.menu("Layer", "New adjustment", "Negative")
    program.find("Negative 1")
    shows(RED, "22DDDD")
    shows(BLUE, "006AFF")
    program.keys("ctrl+z", "ctrl+z")
    shows(RED, "FF0000")

    # From the list through the settings to the kinds of adjustment: the last of the first row is Negative.
    program.keys("ctrl+F7", *["Tab"] * 7)
    program.wait_focus("QToolButton")
    program.keys(*["Right"] * 11, "space")
    shows(RED, "00FFFF")
    program.click("Add adjustment layer (Curves)")
    program.keys("ctrl+F7", *["Tab"] * 4)
    program.wait_focus("CurveControl")
    program.keys("Prior", *["shift+Down"] * 30)  # its white end, and not the picture before
    shows(RED, "000000")
    program.menu("Window", "Theme", "Light")
    program.wait_idle()
    program.keys("ctrl+F7", "Delete")
    shows(RED, "00FFFF")
    program.close()

    # Two shots from the hand, each sharp in one half, become one that is sharp in both.
    scene, series, result = desktop.folder / "scene.png", folder / "Series.orvc", desktop.folder / "result.png"
    subprocess.run(["convert", "-seed", "5", "-size", "62x42", "plasma:", "-attenuate", "2", "+noise", "Gaussian", "-sample", "1000%",
                    "+level", "20%,80%", "-depth", "8", scene], check=True)
    for shot, soft, frame in (ground, "310x420+0+0", "+14+7"), (patch, "310x420+310+0", "+10+10"):
        subprocess.run(["convert", scene, "-region", soft, "-blur", "0x2", "+region", "-crop", "600x400" + frame, "+repage", shot], check=True)
    desktop.run(desktop.build / "bin/imgtool", "stack", series, ground, patch)
    program = desktop.start("MirellDesk", "--edit", series)
    program.find("Layer 2")
    program.menu("Layer", "HDR merge…")
    program.wait_title("HDR merge")
    wait_for(lambda: not program.places("Merging the pictures…"), "the preview")
    program.click("Merge")
    program.find("Layer 3")
    program.wait_title("Series.orvc")
    program.keys("ctrl+z")
    program.menu("Layer", "Focus stack…")
    program.click("Stack")
    program.find("Layer 3")
    program.wait_title("Series.orvc")
    program.keys("ctrl+s")
    program.wait_notice("is saved")
    program.close()
    desktop.run(desktop.build / "bin/imgtool", "decode", series, result)

    def likeness(picture):
        return float(subprocess.run(["compare", "-metric", "PSNR", picture, f"{scene}[600x400+10+10]", "null:"], capture_output=True).stderr)
    assert likeness(result) > likeness(patch) + 6, (likeness(result), likeness(patch))
