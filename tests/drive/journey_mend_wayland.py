"""The first minute under Wayland. The compositor shows its screen on the display of the tests, which brings it keys."""
import subprocess
import sys

from drive import PATIENCE, Desktop, copy_photos, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    compositor = subprocess.Popen(
        ["weston", "--backend=x11-backend.so", "--use-pixman", "--no-config", "--socket=wayland-test", "--width=1400", "--height=900",
         "--idle-time=0"], env=desktop.env, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    desktop.started.append(compositor)
    wait_for((desktop.runtime / "wayland-test").exists, "the compositor", 60)
    desktop.env |= {"WAYLAND_DISPLAY": "wayland-test", "QT_QPA_PLATFORM": "wayland"}
    pictures = make_pictures(desktop.home / "Pictures/Trip", 3)
    *_, photo = copy_photos(pictures[0].parent, "small.jpg", "z.jpg")
    program = desktop.start("MirellDesk", pictures[0].parent)
    program.row(pictures[0].name)
    program.wait_title("Trip")
    program.wait_idle()
    program.keys("Home", "Return")
    program.wait_title(pictures[0].name)

    # To the full screen and back, from a maximized window.
    for picture in pictures[1:]:
        program.wait_idle()
        program.keys("F11")
        program.wait_idle()
        program.keys("Next")
        program.wait_title(picture.name)
    program.keys("Delete")
    program.find("Cancel")
    program.keys("Escape")
    program.wait_title(pictures[2].name)

    # Others wait for a second only: too short for one processor to pack 12 megapixels.
    program.keys("End")
    program.wait_title(photo.name)
    program.keys("ctrl+c")
    wait_for(lambda: "image/png" in desktop.run("wl-paste", "--list-types"), "the copy")
    program.longest_hold()
    pasted = desktop.folder / "pasted.png"
    subprocess.run(["wl-paste", "--type", "image/png"], env=desktop.env, stdout=pasted.open("wb"), check=True)
    hold = program.longest_hold()
    assert hold["computing"] < 2000 * PATIENCE, hold
    assert desktop.run("identify", "-format", "%wx%h", pasted) == "4000x3000"

    # What the program has copied itself is a picture for it, too.
    program.keys("ctrl+alt+e")
    program.find("4000 × 3000, 24 bit")
    program.keys("ctrl+c", "ctrl+v")
    program.find("Not saved")
    program.keys("ctrl+z")
    wait_for(lambda: not program.places("Not saved"), "the picture without the layer")
    program.keys("ctrl+w")
    program.wait_title(photo.name)
    program.keys("Escape")
    program.wait_title("Trip")
    program.close()

    # The compositor goes, and takes the program along: not the work.
    program = desktop.start("MirellDesk", "--edit", pictures[0])
    program.find("900 × 600, 24 bit")
    program.wait_idle()
    program.keys("ctrl+j")
    program.find("Not saved")
    compositor.kill()
    assert program.process.wait(60) == 1
    assert (pictures[0].parent / "IMG_001 (unsaved).orvc").exists()
    assert not list(desktop.home.rglob("MirellDesk.running"))
