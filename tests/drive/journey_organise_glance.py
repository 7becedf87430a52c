"""The small viewer's options, and its ways into the main program's modes."""
import subprocess
import sys

from drive import Desktop, wait_for

with Desktop(sys.argv[1]) as desktop:
    picture = desktop.home / "Pictures/small.png"
    picture.parent.mkdir()
    subprocess.run(["convert", "-size", "300x200", "xc:#808080", picture], check=True)
    program = desktop.start("MirellGlance", picture)
    program.find("1/1")
    place = program.find("Picture")

    def colour(dx=0):
        return desktop.colour_at(place["x"] + dx, place["y"])
    wait_for(lambda: colour() == "#808080", "the picture")
    ground = colour(dx=-300)

    def choose(answer):
        program.keys("alt+o")
        program.wait_title("Options")
        program.click("Correct the gamma of the screen")
        program.click("Gamma")
        program.keys("ctrl+a")
        program.type("2")  # the last typed value counts
        program.click("Show the toolbar")
        program.click(answer)
        program.wait_title("small.png")

    choose("Cancel")
    assert colour() == "#808080" and program.places(32778)
    choose("Save")
    wait_for(lambda: colour() > "#A0", "the brighter picture")
    assert not program.places(32778)
    assert colour(dx=-300) == ground
    program.keys("Escape")
    assert program.process.wait(20) == 0
    program = desktop.start("MirellGlance", picture)
    program.find("1/1")
    wait_for(lambda: colour() > "#A0", "the brighter picture again")

    program.keys("ctrl+e")
    assert program.process.wait(30) == 0
    wait_for(lambda: "small.png" in desktop.run("xdotool", "search", "--name", "small.png", "getwindowname"), "the editor")
    desktop.run(desktop.build / "bin/MirellDesk", "--kill")
