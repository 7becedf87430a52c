"""A file with layers is a picture like any other: a thumbnail, in View, with stars; and its layers stay as they are."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Layers"
    make_pictures(folder, 1)
    ground, veil, layered = desktop.folder / "ground.png", desktop.folder / "veil.png", folder / "Poster.orvc"
    subprocess.run(["convert", "-size", "1500x1000", "xc:rgb(200,0,0)", ground], check=True)
    subprocess.run(["convert", "-size", "1500x1000", "xc:rgba(0,0,200,0.4)", veil], check=True)
    imgtool = desktop.build / "bin/imgtool"
    desktop.run(imgtool, "stack", layered, ground, veil)
    before = layered.read_bytes()

    def shows_both_layers(x, y):
        return all(abs(seen - mixed) < 8 for seen, mixed in zip(bytes.fromhex(desktop.colour_at(x, y)[1:]), (120, 0, 80)))

    program = desktop.start("MirellDesk", folder)
    cell = program.row("Poster.orvc")
    wait_for(lambda: shows_both_layers(cell["x"], cell["y"] - 20), "the thumbnail")

    program.click_row("Poster.orvc", double=True)
    program.wait_title("Poster.orvc")
    wait_for(lambda: shows_both_layers(800, 450), "the picture in View")
    program.keys("4")
    program.keys("ctrl+bracketright")  # turning it would flatten it
    program.wait_idle()

    program.keys("Return")
    program.row("IMG_001.jpg")
    program.wait_idle()
    program.menu("View", "Show only", "Rating", "4 stars")
    wait_for(lambda: not program.rows("IMG_001.jpg"), "the picture without stars to go")

    # A title goes into the file.
    program.click_row("Poster.orvc")
    program.wait_idle()
    program.click("Title")
    program.type("For the wall")
    program.keys("Return")
    wait_for(lambda: b"For the wall" in layered.read_bytes(), "the title in the file")
    after = layered.read_bytes()
    pixels = before[before.index(b"PAGE"):before.index(b"INDX")]
    assert pixels in after, "the layers aren't as they were"
    desktop.run(imgtool, "flatten", layered, desktop.folder / "flat.png")
    assert desktop.run("convert", desktop.folder / "flat.png", "-format", "%wx%h %[pixel:p{9,9}]", "info:") == "1500x1000 srgb(120,0,80)"

    # A guide is a change, too.
    program.click_row("Poster.orvc", double=True)
    program.wait_title("Poster.orvc")
    program.keys("ctrl+e")
    program.wait_idle()
    program.keys("ctrl+r")
    program.drag_once(program.find("Top ruler"), program.find("Picture"), None)
    program.find("Not saved")
    program.keys("ctrl+s")
    wait_for(lambda: layered.read_bytes() != after, "the guide in the file")
    program.close()
