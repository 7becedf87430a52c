"""A person uses every tool of Edit on a grey picture, takes it all back and forth, saves it and finds it again."""
import subprocess
import sys

from drive import Desktop, wait_for

GREY, BLACK, WHITE = "#808080", "#000000", "#FFFFFF"

with Desktop(sys.argv[1], locale="de_DE.UTF-8") as desktop:
    photo = desktop.home / "Pictures/grey.png"
    photo.parent.mkdir(parents=True, exist_ok=True)
    subprocess.run(["convert", "-size", "800x600", "xc:rgb(128,128,128)", f"PNG24:{photo}"], check=True)
    program = desktop.start("MirellDesk", "--edit", photo)
    program.find("800 × 600, 24 bit")
    program.wait_idle()
    middle = program.find("Picture")

    def on_screen(x, y):
        return middle["x"] - 400 + x, middle["y"] - 300 + y

    def colour(x, y):
        return desktop.colour_at(*on_screen(x, y))

    def expect(x, y, wanted):
        """All is grey here, and a soft brush may be a few levels short."""
        wait_for(lambda: abs(int(colour(x, y)[1:3], 16) - int(wanted[1:3], 16)) < 8, f"{wanted} at {x}, {y}")

    def go(*points):
        for point in points:
            program.xdo("mousemove", *on_screen(*point))

    def drag(*points, button=1, meanwhile=lambda: None):
        go(points[0])
        program.xdo("mousedown", button)
        go(*points[1:])
        meanwhile()
        program.xdo("mouseup", button)

    def choose(key, control):
        program.keys(key)
        program.find(control)

    def seen():
        go((-30, -30))
        program.wait_idle()
        return [colour(x, y) for x, y in ((150, 50), (150, 200), (400, 200), (700, 60), (300, 380), (600, 250))]

    # The paint is there before the button is up. The wheel makes the brush larger, and it stays so.
    choose("b", "Spacing of the dabs")
    go((50, 50))
    program.xdo("click", "--repeat", 30, "--delay", 5, 4)
    drag((50, 50), (150, 50), (250, 50), meanwhile=lambda: expect(150, 54, BLACK))
    drag((50, 100), (250, 100), button=3)
    expect(150, 100, WHITE)

    choose("u", "Filled")
    drag((80, 150), (150, 200), (220, 250), meanwhile=lambda: expect(150, 200, WHITE))
    expect(80, 200, BLACK)
    program.keys("shift+u")
    drag((320, 150), (480, 250))
    expect(400, 200, WHITE)
    program.keys("l")
    drag((550, 60), (750, 60))
    expect(700, 60, BLACK)
    program.keys("shift+l")
    drag((550, 120), (750, 120))
    expect(725, 130, BLACK)
    program.menu("Tools", "Shapes", "Curve")
    drag((50, 300), (250, 300))
    drag((150, 380))
    expect(150, 360, BLACK)
    program.menu("Tools", "Shapes", "Polygon")
    for corner in ((540, 300), (600, 180), (660, 300)):
        drag(corner)
    program.keys("Return")
    expect(600, 250, WHITE)

    # A colour from the picture fills the ellipse; a gradient keeps inside the selection.
    program.keys("i")
    drag((400, 50))
    choose("k", "Connected")
    drag((400, 200))
    expect(400, 170, GREY)
    program.keys("d", "m")
    drag((280, 320), (500, 400))
    choose("g", "Linear gradient")
    drag((340, 360), (480, 360))
    expect(300, 380, BLACK)
    program.keys("ctrl+alt+x")  # an exported copy has it before it is confirmed
    program.wait_title("Export")
    program.click("Export")
    program.wait_title(photo.name)
    wait_for(photo.with_suffix(".jpg").exists, "the copy")
    program.wait_idle()
    copy = subprocess.run(["convert", photo.with_suffix(".jpg"), "-format", "%[pixel:p{300,380}]", "info:"], capture_output=True, text=True)
    assert copy.stdout in ("srgb(0,0,0)", "gray(0)", "black"), copy
    program.keys("Return", "ctrl+d")
    expect(260, 380, GREY)

    choose("b", "Spacing of the dabs")
    drag((700, 400))
    program.keys("e")
    go((680, 60))
    expect(700, 404, BLACK)
    drag((680, 60), (680, 70))
    go((600, 20))
    wait_for(lambda: colour(680, 60) != BLACK, "the eraser")
    program.keys("ctrl+z")

    # What the selection brush has covered is moved.
    choose("shift+b", "Strength")
    go((700, 400))
    program.xdo("click", "--repeat", 60, "--delay", 5, 4)
    drag((700, 400))
    choose("v", "Keep proportions")
    drag((700, 400), (700, 450), (700, 520))
    expect(695, 515, BLACK)
    program.keys("Return", "ctrl+d")

    # Letters that are keys of the window go into the text.
    choose("t", "Kind of text")
    drag((60, 450))
    program.type("benz mix")
    program.keys("ctrl+shift+Left")
    program.click("Bold")
    program.find("benz mix")
    program.keys("Escape")
    finished = seen()

    program.menu("Edit", "Undo all")
    assert seen() == [GREY] * 6
    program.keys(*["ctrl+y"] * 25)
    assert seen() == finished

    program.keys("ctrl+s")
    program.wait_title("Save")
    program.type("Drawn")
    program.keys("Return")
    program.wait_title("Drawn.orvc")
    program.close()

    program = desktop.start("MirellDesk", "--edit", photo.with_name("Drawn.orvc"))
    program.find("benz mix")
    assert seen() == finished
    choose("b", "Spacing of the dabs")
    drag((400, 500))  # the text is selected
    program.click("Cancel")
    program.menu("Tools", "Canvas size")
    program.click("Width")
    program.keys("ctrl+a")
    program.type("900")
    program.click("Apply (Enter)")
    program.find("900 × 600, 24 bit")
    program.menu("Window", "Colour")
    program.click("Colour field")
    program.keys("ctrl+z")
    program.find("800 × 600, 24 bit")
    program.close()

    # Another reader finds a picture of 16 bits as it was, beside the stroke.
    deep, before = photo.with_name("deep.tif"), desktop.folder / "before.tif"
    subprocess.run(["convert", "-size", "800x600", "plasma:", "-depth", "16", before], check=True)
    deep.write_bytes(before.read_bytes())
    program = desktop.start("MirellDesk", "--edit", deep)
    program.wait_title("deep.tif")
    program.wait_idle()
    choose("b", "Spacing of the dabs")
    drag((100, 100), (700, 100))
    program.keys("ctrl+s")
    program.wait_notice("is saved")
    program.close()

    def pixels(file, part):
        return subprocess.run(["convert", f"{file}[{part}]", "-depth", "16", "rgb:-"], capture_output=True, check=True).stdout

    assert pixels(deep, "800x400+0+200") == pixels(before, "800x400+0+200")
    assert pixels(deep, "800x200+0+0") != pixels(before, "800x200+0+0")
