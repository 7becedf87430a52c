"""File commands mean the pane that has the keyboard: Del on a check box of Search leaves the selected picture alone."""
import subprocess
import sys

from drive import Desktop, wait_for

with Desktop(sys.argv[1]) as desktop:
    picture = desktop.home / "Pictures" / "Town" / "boat.jpg"
    picture.parent.mkdir(parents=True)
    subprocess.run(["convert", "-size", "320x240", "plasma:", picture], check=True)
    program = desktop.start("MirellDesk", picture.parent)
    program.click_row(picture.name)

    program.keys("ctrl+f")
    program.click("Pictures only")
    program.wait_focus("QCheckBox")
    program.keys("Delete")
    program.wait_idle()
    assert len(program.windows()) == 1 and picture.exists(), program.windows()

    program.click_row(picture.name)
    program.keys("Delete")
    program.click("Delete")
    wait_for(lambda: not picture.exists(), "the picture to go")
    program.close()
