"""A person looks at a picture closely, turns it, saves it in another format and finds the new file beside it."""
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Summer"
    make_pictures(folder, 3)
    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    program.click_row("IMG_002.jpg", double=True)
    program.wait_title("IMG_002.jpg")
    program.wait_idle()
    program.keys("plus", "plus", "f", "Escape", "asterisk")

    before = (folder / "IMG_002.jpg").read_bytes()
    program.keys("ctrl+bracketright")
    wait_for(lambda: (folder / "IMG_002.jpg").read_bytes() != before, "the turned file")
    program.wait_idle()

    program.keys("ctrl+shift+s")
    program.wait_title("Save")
    program.type("turned")
    program.keys("Return")
    wait_for(lambda: (folder / "turned.jpg").exists(), "the saved file")
    program.wait_title("turned.jpg")

    # Another program deletes a picture: it stays on the screen until the person goes on.
    program.keys("Prior")
    program.wait_title("IMG_002.jpg")
    (folder / "IMG_002.jpg").unlink()
    program.wait_idle()
    assert "IMG_002.jpg" in program.title()
    program.keys("Next")
    program.wait_title("turned.jpg")

    # Another one adds a picture: it takes its place in the row, and the person stays where they are.
    make_pictures(folder, 1, "IMG_004.jpg")
    program.row("IMG_004.jpg")
    assert "turned.jpg" in program.title()
    program.keys("Prior")
    program.wait_title("IMG_004.jpg")
    program.keys("Return")
    program.wait_idle()
    program.row("turned.jpg")
    assert program.close() < 2
