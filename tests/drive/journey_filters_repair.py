"""A person makes two red things vanish from a striped wall, by brush and by selection, and bends a stripe."""
import os
import subprocess
import sys

from drive import Desktop, wait_for

with Desktop(sys.argv[1]) as desktop:
    (desktop.home / "Pictures").mkdir(exist_ok=True)
    photo = desktop.home / "Pictures/wall.png"
    subprocess.run(["convert", "-size", "900x600", "pattern:vertical3", "-scale", "400%", "-crop", "900x600+0+0", "+repage",
                    "+level-colors", "navy,green", "-fill", "#FF0000", "-draw", "rectangle 195,295 255,305",
                    "-draw", "rectangle 600,280 640,320", f"PNG24:{photo}"], check=True)

    def red():
        """Where something red is on the screen: left, top, right, bottom."""
        program.wait_idle()
        box = desktop.run("sh", "-c", "import -window root png:- | convert - -fill black +opaque '#FF0000' "
                          "-morphology Open Square:2 -format %@ info: 2>/dev/null")
        width, height, left, top = map(int, box.replace("x", "+").split("+"))
        return (left, top, left + width, top + height) if width else None

    def drag(x1, y1, x2, y2):
        program.drag_once({"x": x1, "y": y1}, {"x": x2, "y": y2}, None)

    program = desktop.start("MirellDesk", "--edit", photo)
    program.find("900 × 600, 24 bit")
    program.menu("Tools", "Smart erase")
    left, top, _, bottom = wait_for(red, "the picture")
    middle = (top + bottom) // 2
    program.xdo("mousemove", left, middle, "click", "--repeat", 20, "--delay", 20, 4)  # the wheel widens the brush
    drag(left, middle, left + 60, middle)
    square = wait_for(lambda: (now := red())[0] > left + 300 and now, "the first to vanish")

    program.keys("m")
    drag(square[0] - 6, square[1] - 6, square[2] + 6, square[3] + 6)
    program.menu("Select", "Smart fill")
    wait_for(lambda: not red(), "the second to vanish")
    program.keys("ctrl+z", "ctrl+z")
    wait_for(lambda: red() == square, "each to be one step")

    program.menu("Filter", "Geometry", "Liquify")
    program.find("Density")
    square = red()
    drag(square[0] + 20, square[1] + 20, square[0] + 20, square[1] - 60)
    wait_for(lambda: red()[1] < square[1] - 15, "the square to follow the brush")
    if shots := os.environ.get("SHOTS"):
        desktop.shot(f"{shots}/Liquify.png")
    program.click("Done")
    wait_for(lambda: not program.places("Cancel"), "the page to close")
    program.keys("ctrl+s")
    wait_for(lambda: not program.places("Not saved"), "the picture to be saved")
    assert desktop.run("convert", photo, "-format", "%[hex:p{620,240}]", "info:").startswith("FF0000")
    assert desktop.run("convert", photo, "-crop", "400x600+0+0", "-format", "%[fx:maxima.r<0.1]", "info:") == "1"
    program.close()
