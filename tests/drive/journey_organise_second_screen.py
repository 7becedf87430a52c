"""A person with two screens sees the chosen picture large, or all thumbnails, on the other one, in Manage, View and Media."""
import subprocess
import sys

from drive import Desktop, wait_for

SECOND = "Second screen"

with Desktop(sys.argv[1], size="3000x900") as desktop:
    for monitor in (("left", "1500/400x900/240+0+0", "screen"), ("right", "1500/400x900/240+1500+0", "none")):
        subprocess.run(["xrandr", "--setmonitor", *monitor], env=desktop.env, check=True)
    desktop.run("xdotool", "mousemove", "700", "500")  # new windows come where the pointer is
    folder = desktop.home / "Pictures"
    folder.mkdir()
    for name, colour in (("a", "#c00000"), ("b", "#00c000"), ("c", "#0000c0")):
        subprocess.run(["convert", "-size", "300x300", f"xc:{colour}", folder / f"{name}.png"], check=True)

    program = desktop.start("MirellDesk", folder)
    program.click_row("a.png")
    program.wait_idle()

    def wait_seen(colour, x=2250, y=450):
        wait_for(lambda: desktop.colour_at(x, y).lower() == colour, f"{colour} on the second screen")

    program.menu("Window", SECOND, "Picture")
    wait_seen("#c00000")
    program.keys("Right")  # the keyboard has stayed in the list
    wait_seen("#00c000")

    # View and Media go on with it.
    program.keys("Return")
    program.wait_title("b.png")
    program.wait_idle()
    program.keys("Next")
    program.wait_title("c.png")
    wait_seen("#0000c0")
    program.click("Media")
    program.click("Show my pictures")
    program.wait_title("Media")
    program.wait_idle()
    program.click_row("a.png")
    wait_seen("#c00000")
    program.click("Manage")
    program.wait_title("Pictures")

    # Thumbnails there choose in the list here.
    program.menu("Window", SECOND, "Thumbnails")
    there = wait_for(lambda: next((row for row in program.rows("b.png") if row["x"] > 1500), None), "the thumbnails")
    program.click_at(there)
    program.find("b.png")  # in the status bar
    program.keys("Return")
    program.wait_title("b.png")
    program.keys("Escape")
    program.wait_title("Pictures")

    # It comes back with the next start, and goes for good when it is closed.
    program.close()
    program = desktop.start("MirellDesk", folder)
    wait_for(lambda: any(row["x"] > 1500 for row in program.rows("c.png")), "the thumbnails of last time")
    program.menu("Window", SECOND, "Thumbnails")
    wait_for(lambda: all(row["x"] < 1500 for row in program.rows("c.png")), "the second screen to be free")
    program.close()
