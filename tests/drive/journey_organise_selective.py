"""A folder, a camera and a year decide together what is shown. Back and forward know it, and so does the next start."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for


def wait_shown(program, *names):
    everything = [f"{place} {number:03}.jpg" for place in ("Sea", "Hill") for number in (1, 2)]
    wait_for(lambda: all(bool(program.rows(name)) == (name in names) for name in everything), f"only {names}")


def scroll_to(program, name):
    program.xdo("mousemove", 120, 400)

    def is_there():
        if not program.rows(name):
            program.xdo("click", 5)  # the wheel
        return program.rows(name)
    wait_for(is_there, name)


with Desktop(sys.argv[1]) as desktop:
    pictures = desktop.home / "Pictures"
    for place in ("Sea", "Hill"):
        for picture, camera in zip(make_pictures(pictures / place, 2, place + " {:03}.jpg"), ("Little Box", "Big Box")):
            subprocess.run(["exiftool", "-q", "-overwrite_original", f"-Model={camera}", "-ISO=400",
                            "-DateTimeOriginal=2024:05:03 12:00:00", picture], check=True)
    program = desktop.start("MirellDesk", pictures / "Sea")
    program.wait_idle()
    program.click_row("Hill")
    wait_shown(program, "Hill 001.jpg", "Hill 002.jpg")
    program.wait_idle()

    program.menu("View", "Combine folders, catalog and dates")
    program.click("Catalog")
    scroll_to(program, "Lens model")
    program.click_row("Camera model")
    program.click_row("Big Box")
    wait_shown(program, "Hill 002.jpg")

    # Another folder takes the place of the first, the camera stays.
    program.click("Folders")
    program.click_row("Sea")
    wait_shown(program, "Sea 002.jpg")
    program.click("Back")
    wait_shown(program, "Hill 002.jpg")
    program.click("Forward")
    wait_shown(program, "Sea 002.jpg")
    program.keys("ctrl+q")
    assert program.process.wait(20) == 0

    program = desktop.start("MirellDesk")
    wait_shown(program, "Sea 002.jpg")

    # Without the folder: the camera's pictures from everywhere.
    wait_for(lambda: len(program.rows("Sea")) == 2, "both trees")
    program.click_at(max(program.rows("Sea"), key=lambda place: place["y"]), button=3)  # the folder tree is above
    program.click("Remove from the selection")
    wait_shown(program, "Sea 002.jpg", "Hill 002.jpg")
    program.menu("View", "Combine folders, catalog and dates")
    wait_shown(program, "Sea 002.jpg", "Hill 002.jpg")
    program.close()
