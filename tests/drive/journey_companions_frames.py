"""Picture frames on the desktop: from Manage to a frame; buttons, dragging, a second frame, options, viewing, a new start, the login.
With and without somebody who mixes see-through windows."""
import subprocess
import sys

from drive import Desktop, wait_for

RED, GREEN, BLUE = "#FF0000", "#00FF00", "#0000FF"
ROOT = "#204060"


def make_colours(folder, *colours):
    folder.mkdir(parents=True)
    for number, colour in enumerate(colours, 1):
        subprocess.run(["convert", "-size", "800x600", f"xc:{colour}", folder / f"{number}.png"], check=True)


with Desktop(sys.argv[1]) as desktop:
    desktop.run("xsetroot", "-solid", ROOT)
    autostart = desktop.home / ".config/autostart/MirellReel.desktop"
    trip = desktop.home / "Pictures/100%25 sun #1"
    make_colours(trip, RED, GREEN, BLUE)
    make_colours(desktop.home / "Pictures/Zoo", BLUE)

    desk = desktop.start("MirellDesk", trip)
    desk.wait_idle()
    desk.menu("View", "Show on the desktop")
    frames = desktop.started_by(desk, "MirellReel")
    frames.find("Frame1")

    def colour(frame="Frame1", dx=0, dy=0):
        place = frames.find(frame)
        return desktop.colour_at(place["x"] + dx, place["y"] + dy)

    def corner(frame="Frame1"):
        place = frames.find(frame)
        return place["x"] - place["width"] // 2 + 1, place["y"] - place["height"] // 2 + 1

    def leave():
        frames.xdo("mousemove", 800, 990)

    desktop.run("xdotool", "getactivewindow", "windowminimize")

    # Nobody mixes windows: the frame has no shadow, and its margins aren't black.
    assert corner() == (1600 - 320 - 35, 35), corner()
    wait_for(lambda: colour() == RED, "the first picture")
    wait_for(lambda: colour(dx=-158, dy=-118) == ROOT, "the desktop beside the frame")
    frames.xdo("mousemove", frames.find("Frame1")["x"], frames.find("Frame1")["y"])
    frames.click("Next picture")
    wait_for(lambda: colour() == GREEN, "the next picture")
    frames.click("Previous picture")
    wait_for(lambda: colour() == RED, "the picture before")
    frames.click("Pause")
    frames.find("Play")
    leave()
    wait_for(lambda: not frames.places("Play"), "the buttons to go")

    # A large screen is gone for a while.
    for command in ("newmode small 38.25 800 832 912 1024 600 603 607 624", "addmode screen small", "output screen --mode small"):
        desktop.run("xrandr", *f"--{command}".split())
    wait_for(lambda: corner() == (0, 0), "the frame where there is room")
    desktop.run("xrandr", "--output", "screen", "--mode", "1600x1000")
    wait_for(lambda: corner() == (1600 - 320 - 35, 35), "the frame in its place")

    # It is drawn to the screen's corner.
    middle = frames.find("Frame1")
    frames.drag(middle, {"x": 160 + 25, "y": 120 + 20}, lambda: frames.find("Frame1")["x"] < 300)
    leave()
    wait_for(lambda: corner() == (0, 0), "the frame in the corner")

    desktop.started.append(subprocess.Popen(["xcompmgr"], env=desktop.env, stderr=subprocess.DEVNULL))
    wait_for(lambda: colour() not in (RED, ROOT), "a frame that is a little see-through")
    assert colour()[1:3] > "E8" and colour(dx=-158, dy=-118) not in (ROOT, "#000000")
    frames.xdo("mousemove", middle["x"], 400, "mousemove", 160, 120)
    wait_for(lambda: colour(dx=20) == RED, "a solid frame under the pointer")

    # A second one, with options of its own.
    frames.click("Frame1", button=3)
    frames.click("New frame")
    wait_for(lambda: colour("Frame2")[1:3] > "E0", "the usual folder in a second frame")
    frames.click("Frame2", button=3)
    frames.click("Options…")
    frames.wait_title("Slide-show options")
    assert not autostart.exists() and not frames.find("Start at login")["checked"]
    frames.click("Start at login")
    frames.click("Folder")
    frames.keys("ctrl+a")
    frames.type(str(desktop.home / "Pictures/Zoo"))
    frames.click("Save")
    wait_for(autostart.exists, "the start at login")
    subprocess.run(["desktop-file-validate", autostart], check=True)
    wait_for(lambda: colour("Frame2")[5:] > "E0", "the other folder")

    # The keyboard goes from frame to frame, and leaves no button behind.
    leave()
    desktop.start_again("MirellReel")
    wait_for(lambda: frames.title().endswith("1"), "the first frame to have the keyboard")
    frames.keys("Tab", "ctrl+Tab")
    wait_for(lambda: frames.title().endswith("2"), "the second one to have it")
    wait_for(lambda: not frames.places("Previous picture"), "the buttons to go")

    # Looking at the picture, in the main program while that runs.
    frames.click("Frame1", double=True)
    desk.wait_title("1.png")
    desk.close()

    # A new start has one frame, where the first one was.
    frames.click("Frame1", button=3)
    frames.click("Quit")
    wait_for(lambda: not desktop.run("xdotool", "search", "--name", "MirellReel"), "the frames to go")
    frames = desktop.start("MirellReel")
    wait_for(lambda: corner() == (0, 0), "the frame in its place")
    assert not frames.places("Frame2")
    desktop.start_again("MirellReel")  # brings the frames to the front

    frames.click("Frame1", button=3)
    frames.click("Options…")
    assert frames.find("Start at login")["checked"]
    frames.click("Start at login")
    frames.click("Save")
    wait_for(lambda: not autostart.exists(), "no start at login")
    desktop.start_again("MirellReel", "--kill")
    assert frames.process.wait(20) == 0
