"""A person zooms and pans in Edit, pulls a guide, selects by hand, and finds a saved selection again."""
import subprocess
import sys

from drive import Desktop, wait_for

RED, BLUE, GUIDE = "#C80000", "#0000C8", "#32E1E1"

with Desktop(sys.argv[1]) as desktop:
    picture = desktop.home / "Halves.png"
    subprocess.run(["convert", "-size", "1500x2000", "xc:" + RED, "xc:" + BLUE, "+append", "-type", "TrueColor", picture], check=True)
    subprocess.run(["convert", "-size", "3000x1800", "xc:" + BLUE, "-type", "TrueColor", desktop.home / "Next.png"], check=True)
    program = desktop.start("MirellDesk", "--edit", picture)
    program.find("3000 × 2000, 24 bit")
    middle = program.find("Picture")

    def at(right, down):
        return {"x": middle["x"] + right, "y": middle["y"] + down}

    def shows(right, down, colour, what):
        wait_for(lambda: desktop.colour_at(middle["x"] + right, middle["y"] + down) == colour, what)

    shows(-30, 0, RED, "the picture")
    shows(30, 0, BLUE, "its right half")
    assert not program.places("Hide the navigator")

    program.click("Actual size")
    program.find("Hide the navigator")
    program.drag_once(at(-100, 0), at(100, 0), None)
    shows(150, 0, RED, "the picture to follow the hand")
    program.xdo("mousemove", middle["x"], middle["y"], "click", 4)
    shows(250, 0, RED, "the wheel to zoom around the pointer")
    program.click("Fit the picture")
    shows(30, 0, BLUE, "all of it again")
    program.click_at(middle, button=2)
    wait_for(lambda: desktop.colour_at(100, 5) == RED, "it on the whole screen")
    program.keys("Escape")
    shows(30, 0, BLUE, "the window again")
    program.wait_title(picture.name)

    program.keys("ctrl+r")
    program.drag_once(program.find("Top ruler"), at(0, -150), None)
    wait_for(lambda: GUIDE in [desktop.colour_at(middle["x"] - 50, middle["y"] - 150 + y) for y in (-1, 0, 1)], "a guide")
    program.keys("ctrl+r")

    # The wand takes the red half; a rectangle with Ctrl leaves a hole, which stays when the rest is deleted.
    program.click("Magic wand")
    program.click_at(at(-100, 0))
    program.wait_idle()

    def take_rectangle():  # once the wand is done
        program.keys("m")
        return not program.places("Connected")
    wait_for(take_rectangle, "the rectangle")
    program.drag_once(at(-200, -50), at(-100, 50), "ctrl")
    program.menu("Select", "Saved selections", "Save…")
    program.wait_title("Save selection")
    program.type("Left")
    program.keys("Return")
    saved = wait_for(lambda: next(desktop.home.rglob("3000x2000/Left.bmp"), None), "the file")
    assert desktop.run("identify", "-format", "%w %h %[fx:p{10,10}] %[fx:p{2990,10}]", saved) == "3000 2000 1 0"

    program.wait_idle()
    program.keys("ctrl+d")
    program.menu("Select", "Saved selections", "Load…")
    program.click("Load")
    program.wait_idle()
    program.menu("Select", "Put into the basket")
    program.row("Selection 1")
    program.keys("Delete")
    program.menu("Window", "Selection basket")
    wait_for(lambda: desktop.colour_at(middle["x"] - 50, middle["y"]) in ("#646464", "#C8C8C8"), "the checkerboard")
    shows(-150, 0, RED, "the hole")
    shows(30, 0, BLUE, "what wasn't selected")
    program.keys("ctrl+z")
    shows(-50, 0, RED, "undo")
    program.menu("Edit", "Undo all")

    # A way to fit is also that of the next picture, and a tool may be chosen before that is open.
    program.click("Actual size")
    program.keys("Next", "m")
    program.wait_title("Next.png")
    program.find("3000 × 1800, 24 bit")
    program.find("100%")
    wait_for(lambda: any(place["checked"] for place in program.places("Select a rectangle")), "the tool")

    # The buttons that one never uses.
    program.click("Magic wand", button=3)
    program.keys("Down", "Down", "Down", "Down", "Down", "Down", "Return")
    wait_for(lambda: not program.places("Smart erase"), "the button to go")
    program.close()
    program = desktop.start("MirellDesk", "--edit", picture)
    program.find("Magic wand")
    assert not program.places("Smart erase")

    # Room for the picture: each layout remembers its own sides.
    program.menu("Window", "Panes", "Panes on the left")
    program.click("29480")
    wait_for(lambda: not program.places("Repair") and not program.rows(picture.name), "filters and film strip to go")
    program.keys("Escape")
    program.wait_focus("CImageViewWnd")
    wait_for(lambda: not program.places("29478")[0]["enabled"], "View, which has no panes on the left")
    program.keys("ctrl+e")
    program.click("29478")
    program.find("Repair")

    # On a small screen, or with everything twice as large, no menu is hidden, and they stay where they are.
    def gap():
        menu, button = program.places("Help")[0], program.places("29478")[0]
        return button["x"] - button["width"] // 2 - menu["x"] - menu["width"] // 2
    if button := program.places("Restore"):
        program.click_at(button[0])
    for width in (1280, 960):
        program.xdo("getactivewindow", "windowsize", width, 800)
        wait_for(lambda: program.places("29478")[0]["x"] < width * 2 // 3 and gap() >= 0 and len({gap() for _ in range(20)}) == 1,
                 "room for all menus")
