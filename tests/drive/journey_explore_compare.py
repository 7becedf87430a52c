"""A person compares a series side by side, keeps the best picture and deletes the worst."""
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Series"
    photos = make_pictures(folder, 6, size="3000x2000")
    sidecar = photos[1].with_suffix(".xmp")

    def shown():
        """The names below the panes, from left to right."""
        return [name for name in (photo.name for photo in photos) if any(p["y"] < 700 for p in program.places(name))]

    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+a", "ctrl+shift+m")
    program.wait_title("Compare pictures")
    program.wait_idle()
    program.row("IMG_006.jpg")
    desktop.shot(desktop.build / "compare-four.png")

    # Texts, tones, and a closer look at all of them.
    program.keys("i", "shift+h", "slash")
    program.wait_title("(100.0 %)")
    program.wait_idle()
    desktop.shot(desktop.build / "compare-details.png")
    program.keys("asterisk")
    program.wait_idle()
