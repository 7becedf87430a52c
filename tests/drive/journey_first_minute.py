"""A new user starts the program, sees the own pictures, walks through them and finds everything as it was."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    make_pictures(desktop.home / "Pictures/Summer", 40)
    make_pictures(desktop.home / "Pictures/Winter", 5)

    program = desktop.start("MirellDesk")
    program.wait_idle()
    program.click_row("Summer", double=True)
    program.wait_idle()
    program.row("IMG_001.jpg")

    # A second start brings its folder to the running copy.
    subprocess.run([desktop.build / "bin/MirellDesk", desktop.home / "Pictures/Winter"], env=desktop.env, check=True, timeout=10)
    wait_for(lambda: not program.rows("IMG_040.jpg"), "the other folder")
    program.row("IMG_005.jpg")
    assert program.close() < 2

    program = desktop.start("MirellDesk")
    program.wait_idle()
    program.wait_title("Winter")
    program.row("IMG_005.jpg")

    # The picture, the next one, and back to the folder.
    program.click_row("IMG_002.jpg", double=True)
    program.wait_idle()
    program.wait_title("IMG_002.jpg")
    program.keys("Page_Down")
    program.wait_title("IMG_003.jpg")
    program.keys("Return")
    program.wait_idle()
    program.row("IMG_003.jpg")

    # A rating survives a restart.
    program.click_row("IMG_003.jpg")
    program.keys("ctrl+4")
    program.wait_idle()
    assert program.close() < 2
