"""A person compares a series side by side: looks closely, deletes one picture, and goes back with the best ones tagged."""
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Series"
    photos = make_pictures(folder, 7, size="3000x2000")
    sidecar = photos[1].with_suffix(".jpg.xmp")
    sidecar.write_text('<x:xmpmeta xmlns:x="adobe:ns:meta/"/>')
    (folder / "notes.txt").write_text("It isn't compared, and hinders nobody.")
    trash = desktop.home / ".local/share/Trash/files"

    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+a", "ctrl+shift+m")
    program.wait_title("Compare pictures - IMG_001.jpg")
    program.row("IMG_007.jpg")
    program.wait_idle()

    # Texts, tones, and a closer look at all of them.
    program.keys("i", "shift+h", "slash")
    program.wait_title("(100.0%)")
    program.keys("F6")
    program.wait_title("IMG_002.jpg (100.0%)")
    program.keys("asterisk")
    wait_for(lambda: "100.0" not in program.title(), "the whole pictures")

    # The next one that no pane has, and one that is dragged into the pane.
    program.keys("F6", "Next")
    program.wait_title("IMG_005.jpg")
    pane = next(place for place in program.places("IMG_005.jpg") if place["class"] == "CCImageView")
    program.drag(program.row("IMG_007.jpg"), pane, lambda: "IMG_007.jpg" in program.title())

    # One is deleted, with its sidecar; another one only leaves the comparison.
    program.click_row("IMG_002.jpg")
    program.keys("Delete")
    program.find("Cancel")
    program.keys("Return")
    wait_for(lambda: not photos[1].exists() and not sidecar.exists(), "the picture and its sidecar to go")
    wait_for(lambda: (trash / photos[1].name).exists() and (trash / sidecar.name).exists(), "both in the trash")
    wait_for(lambda: not program.rows("IMG_002.jpg"), "the strip without it")
    program.click_row("IMG_006.jpg")
    program.keys("ctrl+w")
    wait_for(lambda: not program.rows("IMG_006.jpg"), "the strip without the other one")
    assert photos[5].exists()

    # One alone, with all that is known of it, and in a plain window.
    program.click_row("IMG_003.jpg")
    program.keys("s", "o", "p")
    program.click("Navigator")
    program.click("Magnifier")
    program.find("Magnification")
    program.keys("v")
    program.wait_title("IMG_003.jpg (3000 × 2000)")
    program.keys("Right")
    program.wait_title("IMG_001.jpg (3000 × 2000)")
    program.keys("Escape")
    program.wait_title("Compare pictures")

    # The best are rated and ticked. They come back selected, and tagged.
    program.keys("F2")
    program.click_row("IMG_003.jpg")
    program.keys("4", "k")
    program.click_row("IMG_005.jpg")
    program.keys("k")
    program.find("2 of 5 kept")
    program.click("Keep selected")
    program.wait_title("MirellDesk")
    program.wait_idle()
    program.menu("View", "Show only", "Tagged")
    wait_for(lambda: not program.rows("IMG_001.jpg"), "only the tagged ones")
    assert program.rows("IMG_003.jpg") and program.rows("IMG_005.jpg") and not program.rows("IMG_007.jpg")

    # Opened by the menu, it gives the keyboard back to the list, too. The panes there have their sizes.
    program.keys("ctrl+a")
    height = program.find("Preview")["height"]
    program.menu("View", "Compare…")
    program.wait_title("Compare pictures")
    program.keys("Escape")
    program.wait_title("MirellDesk")
    program.wait_focus("CAdvancedFileListCtrl")
    program.wait_idle()
    assert program.find("Preview")["height"] == height

    # Whoever logs out while comparing ends the program in order, too.
    program.keys("ctrl+a", "ctrl+shift+m")
    program.wait_title("Compare pictures")
    program.close()
