"""A person shows a folder on the whole screen, from Manage and from View, with other settings, a film and music."""
import shutil
import subprocess
import sys
from pathlib import Path

from drive import Desktop, wait_for

SAMPLES = Path("/usr/share/forensics-samples/original-files")
COLOURS = {"a.png": "#FF0000", "b.png": "#00FF00", "c.png": "#0000FF"}

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Summer"
    folder.mkdir(parents=True)
    for name, colour in COLOURS.items():
        subprocess.run(["convert", "-size", "900x600", f"xc:{colour}", folder / name], check=True)
    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    program.row("a.png")

    def wait_colour(colour, x=800, y=500):
        wait_for(lambda: desktop.colour_at(x, y) == colour, f"{colour} at {x}, {y}")

    def wait_show():
        wait_for(lambda: program.title() == "Slide show", "the slide show")

    def bar(name):  # comes when the mouse moves
        def comes():
            program.xdo("mousemove", 760, 875)
            program.xdo("mousemove", 740, 870)
            return program.places(name)
        return wait_for(comes, f"“{name}” in the control bar")[0]

    def settings():
        program.keys("alt+v")
        program.click(2201)
        program.wait_title("Slide show settings")

    def leave():
        program.keys("Escape")
        program.wait_title("Summer")

    # Buttons, keys and the wheel. What is changed on the way is kept.
    program.keys("ctrl+s")
    wait_show()
    program.keys("p")
    wait_colour("#FF0000")
    program.click_at(bar("Next picture"))
    wait_colour("#00FF00")
    bar("2 / 3")
    program.keys("Left")
    wait_colour("#FF0000")
    program.xdo("mousemove", 300, 300, "click", 4)
    wait_colour("#0000FF")
    program.keys("r", "1")
    bar("Repeat is off")
    program.keys("Right")  # after the last picture it ends by itself
    program.wait_title("Summer")

    # Every transition, two pictures side by side and a text, for this once.
    settings()
    assert program.find("Each picture")["text"] == "2 s"
    assert not program.find("Start again at the end")["checked"]
    program.click("Start again at the end")
    program.click("All")
    program.click("Style")
    program.keys("Down", "Down", "Return")
    program.click("Texts")
    program.click("Text at the top")
    program.keys("Tab")
    program.type("Summer holidays")
    program.click("Remember these settings")
    program.click("Start")
    wait_show()
    wait_colour("#00FF00", 1200)
    wait_colour("#0000FF", 400)
    leave()
    settings()
    assert program.find("All") and not program.find("Start again at the end")["checked"]

    # Music and a film. Without a sound device the show is silent and says nothing.
    music = desktop.home / "Music"
    music.mkdir()
    shutil.copy(SAMPLES / "audio1/debian.mp3", music)
    program.click("Music")
    program.click("Music folder")
    program.type(str(music))
    program.click("Save")
    program.wait_title("Summer")
    shutil.copy(SAMPLES / "movie1/VID_20191220_170832.mp4", folder / "b2.mp4")
    program.row("b2.mp4")
    program.click_row("a.png", double=True)
    program.wait_title("a.png")
    program.keys("ctrl+s")
    wait_show()
    bar("3 / 4")
    assert sorted(window["title"] for window in program.windows() if window["title"])[0] == "Slide show"
    program.wait_title("a.png")  # by itself, after the film and the last picture
    assert program.close() < 3
