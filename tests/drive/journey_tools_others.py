"""Other programs see what a person draws, selects and saves, and an input method writes a text in Korean."""
import subprocess
import sys

from drive import Desktop, wait_for

SHAPES = """<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600">
<rect width="800" height="600" fill="#808080"/>
<g stroke="black" stroke-width="10" fill="white">
<rect x="80" y="150" width="140" height="100"/>
<ellipse cx="400" cy="200" rx="80" ry="50"/>
<path d="M540,300 600,180 660,300Z" paint-order="stroke"/>
<path d="M50,450C150,560 150,560 250,450" fill="none" stroke-linecap="round"/>
<path d="M550,60H750M550,120H722"/>
<path d="M750,120 720,95V145Z" fill="black" stroke="none"/>
</g></svg>"""

with Desktop(sys.argv[1]) as desktop:
    photo, shapes = desktop.home / "Pictures/grey.png", desktop.folder / "shapes.svg"
    photo.parent.mkdir(parents=True)
    subprocess.run(["convert", "-size", "800x600", "xc:rgb(128,128,128)", f"PNG24:{photo}"], check=True)
    desktop.env["QT_IM_MODULE"] = "ibus"
    desktop.started.append(subprocess.Popen(["ibus-daemon", "--panel=disable", "--emoji-extension=disable"], env=desktop.env,
                                            stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL))
    wait_for(lambda: not desktop.run("ibus", "engine", "hangul") and "hangul" in desktop.run("ibus", "engine"), "the input method")
    program = desktop.start("MirellDesk", "--edit", photo)
    program.find("800 × 600, 24 bit")
    program.wait_idle()
    middle = program.find("Picture")

    def drag(*points):
        places = [(middle["x"] - 400 + x, middle["y"] - 300 + y) for x, y in points]
        program.xdo("mousemove", *places[0], "mousedown", 1)
        for place in places[1:]:
            program.xdo("mousemove", *place)
        program.xdo("mouseup", 1)

    program.keys("u")
    program.find("Filled")
    drag((80, 150), (150, 200), (220, 250))
    program.keys("shift+u")
    drag((320, 150), (480, 250))
    program.keys("l")
    drag((550, 60), (750, 60))
    program.keys("shift+l")
    drag((550, 120), (750, 120))
    program.menu("Tools", "Shapes", "Curve")
    drag((50, 450), (250, 450))
    drag((150, 560))
    program.menu("Tools", "Shapes", "Polygon")
    for corner in ((540, 300), (600, 180), (660, 300)):
        drag(corner)
    program.keys("Return", "ctrl+s")
    program.wait_notice("is saved")
    shapes.write_text(SHAPES)
    subprocess.run(["rsvg-convert", "-o", shapes.with_suffix(".png"), shapes], check=True)
    other = desktop.run("convert", str(photo), str(shapes.with_suffix(".png")), "-compose", "difference", "-composite", "-alpha", "off",
                        "-colorspace", "gray", "-threshold", "10%", "-morphology", "Erode", "Square:1", "-format", "%[fx:mean*w*h]", "info:")
    assert float(other) == 0, f"{other} pixels differ, edges left out"

    program.keys("m")
    drag((300, 100), (400, 300), (500, 350))
    program.menu("Select", "Saved selections", "Save…")
    program.wait_title("Save")
    program.type("Box")
    program.keys("Return")
    kept = desktop.home / ".local/share/Orv Systems/Saved Selections/800x600/Box.bmp"
    wait_for(kept.exists, "the saved selection")
    wait_for(lambda: desktop.run("convert", str(kept), "-format", "%wx%h %@", "info:").startswith("800x600 200x250"), "its box")

    program.keys("ctrl+d", "t")
    program.find("Kind of text")
    drag((60, 350))
    program.keys("Hangul")
    program.type("tkwls")
    program.keys("Escape")
    program.find("사진")
    program.menu("Edit", "Undo all")
    program.wait_idle()

    # A copy has the gradient that is seen, though nobody has confirmed it.
    program.keys("d", "g")
    program.find("Linear gradient")
    drag((200, 300), (400, 300), (600, 300))
    program.keys("ctrl+c")
    corner = "xclip -o -selection clipboard -t image/png | convert - -format '%[pixel:p{50,300}]' info:"
    wait_for(lambda: "a(0,0,0,1)" in desktop.run("sh", "-c", corner), "the copied gradient")
    program.menu("Edit", "Undo all")
    program.wait_idle()
    program.close()
