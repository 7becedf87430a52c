"""Several windows and both modes: what is done in one shows in the others, and the next start finds it as it was."""
import sys

from drive import Desktop, make_pictures, wait_for, wait_settled


def place_of_window(desktop):
    return wait_settled(lambda: desktop.run("xdotool", "getactivewindow", "getwindowgeometry").split()[2:], "the window to rest")


def is_full_screen(desktop):
    return "FULLSCREEN" in desktop.run("xprop", "-id", desktop.run("xdotool", "getactivewindow").strip(), "_NET_WM_STATE")


def wait_windows(program, count):
    wait_for(lambda: len(program.windows()) == count, f"{count} windows")


def has_chosen(program, name):
    program.wait_title("Harbour")
    program.find(name)  # in the status bar


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Harbour"
    make_pictures(folder, 8)
    program = desktop.start("MirellDesk", folder)
    program.click_row("IMG_002.jpg")
    program.wait_idle()

    # A second window: a new name, the theme and a new key reach the first one.
    program.keys("ctrl+n")
    wait_for(lambda: len(program.rows("IMG_003.jpg")) == 2, "the second window")
    program.click_row("IMG_003.jpg")
    program.keys("F2")
    program.type("Lighthouse")
    program.keys("Return")
    wait_for(lambda: len(program.rows("Lighthouse.jpg")) == 2, "the new name in both windows")
    program.menu("View", "Theme", 114001)
    program.menu("Window", 2016)
    program.click("Keyboard")
    program.click("Find a command")
    program.type("Full screen")
    program.click_row("Full screen")
    program.click("New keys")
    program.keys("F9")
    program.click("Assign")
    program.click("Apply")
    program.wait_title("Harbour")
    program.keys("ctrl+w")
    wait_windows(program, 1)

    # To people both modes are one window, also when it was made larger in the other one.
    program.click_at(program.places("Restore")[0])
    wait_for(lambda: "1600x1000" not in place_of_window(desktop), "a smaller window")
    program.xdo("getactivewindow", "windowsize", 1200, 700)
    wait_for(lambda: "1200x700" in place_of_window(desktop), "the new size")
    place = place_of_window(desktop)
    program.click_row("IMG_001.jpg", double=True)
    program.wait_title("IMG_001.jpg")
    assert place_of_window(desktop) == place
    program.keys("Page_Down")
    program.wait_title("IMG_002.jpg")
    program.keys("Return")
    has_chosen(program, "IMG_002.jpg")
    assert place_of_window(desktop) == place

    # Full screen outlasts a look at a picture.
    program.keys("F9")
    wait_for(lambda: is_full_screen(desktop), "full screen")
    program.keys("Return")
    program.wait_title("IMG_002.jpg")
    program.keys("Return")
    program.wait_title("Harbour")
    wait_for(lambda: is_full_screen(desktop), "full screen again")
    program.keys("Escape")
    wait_for(lambda: place_of_window(desktop) == place, "the old place")

    # Ended from the View mode; a start without arguments goes on from there.
    program.click_row("IMG_005.jpg", double=True)
    program.wait_title("IMG_005.jpg")
    program.keys("ctrl+q")
    assert program.process.wait(20) == 0
    program = desktop.start("MirellDesk")
    has_chosen(program, "IMG_005.jpg")
    assert place_of_window(desktop) == place
    assert not any(window["notice"] for window in program.windows())
    menu = program.find("Help")
    wait_for(lambda: desktop.colour_at(menu["x"] + 80, menu["y"]) == "#E4E4E4", "the light theme")

    # A pane that slides out only when it is wanted has its tab at the edge again.
    program.click("Maximise")
    wait_for(lambda: "1600x1000" in place_of_window(desktop), "the whole screen")
    program.click_at(max(program.places("Hide automatically"), key=lambda pin: pin["x"]))
    tab = wait_settled(lambda: next((p for p in program.places("Properties") if p["width"] < 40), None), "the tab")
    assert program.close() < 2
    program = desktop.start("MirellDesk")
    wait_for(lambda: tab in program.places("Properties"), "the tab")

    # Some plug-in settings need a new start, which the program makes itself.
    program.menu("Tools", 2051)
    program.click_row("Drawings")
    program.keys("space")
    program.click("Apply")
    program.click("Restart now")
    assert program.process.wait(20) == 0
    wait_for(lambda: desktop.run("xdotool", "search", "--name", "Harbour"), "the new copy")
    desktop.start_again("MirellDesk", "--kill")
