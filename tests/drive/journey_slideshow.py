"""A person shows a folder on the whole screen, looks at the settings and comes back to the list."""
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Summer"
    make_pictures(folder, 4)
    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    program.row("IMG_001.jpg")

    program.keys("ctrl+s")
    program.wait_title("Slide show")

    def bar():  # comes when the mouse moves
        program.xdo("mousemove", 500, 400)
        program.xdo("mousemove", 540, 440)
        return program.places("Next picture")
    wait_for(bar, "the control bar")
    program.click("Next picture")
    program.keys("Right", "p", "Escape")
    program.wait_title("Summer")

    program.keys("alt+v", "n")
    program.wait_title("Slide show settings")
    program.click("Start slide show")
    wait_for(lambda: program.title() == "Slide show", "the slide show")
    program.keys("Escape")
    program.wait_title("Summer")
    assert program.close() < 2
