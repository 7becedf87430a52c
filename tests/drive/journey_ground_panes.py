"""Two panes that share a place are hidden at the edge together. One slides in, is made wider, and is as wide after a restart;
both come back together. What has slid in follows the selection and has its own keys. A pane that floats lies above the
window, also after a restart, and keeps the keyboard."""
import signal
import subprocess
import sys
import time

from drive import Desktop, make_pictures, wait_for


def at_the_edge(name):
    return wait_for(lambda: next((p for p in program.places(name) if p["width"] < 40 and p["height"] > 40), None), f"“{name}” at the edge")


def right_end():
    """Of what has slid in: its pin stands there."""
    return min(p["x"] for p in program.places("Hide automatically"))


with Desktop(sys.argv[1], size="1400x900") as desktop:
    folder = desktop.home / "Pictures/Summer"
    make_pictures(folder, 2)
    program = desktop.start("MirellDesk", folder)
    program.wait_title("Summer")
    program.wait_idle()
    program.click_at(max(program.places("Hide automatically"), key=lambda p: p["x"]))
    program.click_row("IMG_002.jpg")
    program.click_at(at_the_edge("Properties"))
    program.click("Title")
    program.type("Lake")
    program.keys("Return")
    wait_for(lambda: subprocess.run(["exiftool", "-s3", "-ObjectName", folder / "IMG_002.jpg"], capture_output=True).stdout == b"Lake\n",
             "the title in the selected picture")
    program.click_at(max(program.places("Hide automatically"), key=lambda p: p["x"]))
    program.click_at(min(program.places("Hide automatically"), key=lambda p: (p["y"], p["x"])))
    program.click_at(at_the_edge("Folders"))
    program.click_row("Summer")
    program.keys("F2")
    program.wait_idle()
    program.type("Winter")
    program.keys("Escape")
    program.wait_idle()
    assert folder.is_dir(), "a name that was given up"
    program.click_at(at_the_edge("Catalog"))
    program.row("Ratings")
    before = wait_for(lambda: right_end() > 250 and right_end(), "the catalog to slide in")
    edge = {"x": before + 40, "y": 500}
    program.drag(edge, {"x": edge["x"] + 120, "y": 500}, lambda: right_end() > before + 80)
    wide = right_end()

    pin = max(program.places("Hide automatically"), key=lambda p: p["x"])
    program.keys("Escape")
    program.drag({"x": pin["x"] - 150, "y": pin["y"]}, {"x": 700, "y": 450},
                 lambda: any(window["title"] == "Properties" for window in program.windows()))
    program.close()

    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    caption = program.find("Nothing selected")
    assert caption["x"] < 1100
    wait_for(lambda: desktop.colour_at(caption["x"], caption["y"] - 90) == "#1F1F1F", "the floating pane in front")

    # The window manager sleeps amid clicks in both windows, and hears only of some: the keyboard goes with the last one.
    # It sleeps again amid its work on them, so that it may give the keyboard long after it has let go of the clicks.
    program.click_row("IMG_001.jpg")
    places = program.row("IMG_002.jpg"), program.find("Title"), program.row("IMG_001.jpg"), program.find("Headline")
    for awake in (0.001, 0.003, 0.006, 0.01):
        desktop.manager.send_signal(signal.SIGSTOP)
        for place in places:
            program.xdo("mousemove", place["x"], place["y"], "click", 1, "sleep", 0.02, "key", "End")
        program.xdo("mousemove", places[0]["x"], places[0]["y"], "click", 5)  # the wheel takes no keyboard
        time.sleep(0.3)
        desktop.manager.send_signal(signal.SIGCONT)
        time.sleep(awake)
        desktop.manager.send_signal(signal.SIGSTOP)
        time.sleep(0.3)
        desktop.manager.send_signal(signal.SIGCONT)
        time.sleep(1)
        program.wait_title("Properties")

    program.click_at(at_the_edge("Catalog"))
    wait_for(lambda: right_end() == wide, "the catalog as wide as before")
    program.click_at(min(program.places("Hide automatically"), key=lambda p: p["x"]))
    wait_for(lambda: not any(p["width"] < 40 and p["height"] > 40 for p in program.places("Catalog")), "the pane to come back")

    # In a comparison, which Escape ends otherwise
    program.click_row("IMG_001.jpg")
    program.wait_title("Summer")  # the floating Properties had the keyboard
    program.keys("ctrl+a", "ctrl+shift+m")
    program.wait_title("Compare pictures")
    program.keys("o", "p")
    program.find("Magnifier")
    program.click_at(min(program.places("Hide automatically"), key=lambda p: p["y"]))
    program.click_at(at_the_edge("Properties"))
    program.find("Magnifier")
    program.keys("Escape")
    wait_for(lambda: not program.places("Magnifier"), "the pane to go")
    program.wait_idle()
    program.wait_title("Compare pictures")
