"""A person looks at a picture closely, turns it, saves it in another format and finds the new file beside it."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1], locale="de_DE.UTF-8", zone="Europe/Berlin") as desktop:
    folder = desktop.home / "Pictures/Summer"
    make_pictures(folder, 3)
    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    program.click_row("IMG_002.jpg", double=True)
    program.wait_title("IMG_002.jpg")
    program.wait_idle()
    program.keys("plus", "plus", "f", "Escape", "asterisk")

    # At its actual size nothing scrolls, so that a drag draws a frame. A click into it zooms to it.
    program.drag({"x": 700, "y": 350}, {"x": 900, "y": 450}, lambda: program.places("Selection: 201 × 100"))
    program.drag({"x": 700, "y": 400}, {"x": 650, "y": 420}, lambda: program.places("Selection: 250 × 100"))  # a handle
    program.click_at({"x": 800, "y": 400})
    wait_for(lambda: not program.places("Selection: 250 × 100"), "the zoom to the frame")
    program.drag_once({"x": 700, "y": 350}, {"x": 900, "y": 450}, None)  # pans: the menu isn't that of a frame
    program.click_at({"x": 800, "y": 400}, button=3)
    program.find("Fit the window")
    program.keys("Escape", "asterisk")

    before = (folder / "IMG_002.jpg").read_bytes()
    program.keys("ctrl+bracketright")
    wait_for(lambda: (folder / "IMG_002.jpg").read_bytes() != before, "the turned file")
    program.wait_idle()

    # Stars and caption go along to the saved file.
    program.keys("4", "ctrl+d")
    program.wait_title("aption")
    program.type("At the lake")
    program.keys("Return")
    program.find("At the lake")
    program.wait_title("IMG_002.jpg")
    program.keys("ctrl+shift+s")
    program.wait_title("Save")
    program.type("turned")
    program.keys("Return")
    wait_for(lambda: (folder / "turned.jpg").exists(), "the saved file")
    program.wait_title("turned.jpg")
    program.find("At the lake")
    assert desktop.run("convert", folder / "turned.jpg", "-auto-orient", "-format", "%wx%h", "info:") == "600x900"

    # A JPEG file loses whenever it is written anew: what it was can be brought back.
    program.keys("ctrl+shift+s")
    program.wait_title("Save")
    program.keys("Return")
    program.click("Replace")
    wait_for((folder / "[Originals]/turned.jpg").exists, "the original")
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

    # A document lists its pages, a picture after it none.
    pages = [folder / name for name in ("IMG_001.jpg", "IMG_003.jpg", "IMG_004.jpg")]
    subprocess.run(["convert", *pages, folder / "Album.tif"], check=True)
    program.click_row("Album.tif", double=True)
    program.click_row("Page 3")
    program.find("900 × 600, 24 bit, TIFF, Page 3 of 3")
    program.click("Page number")
    program.keys("ctrl+a")
    program.keys("2", "Return")
    program.find("900 × 600, 24 bit, TIFF, Page 2 of 3")
    wait_for(lambda: program.find("Picture")["focus"], "the keyboard to be the picture's again")
    program.keys("Next")
    wait_for(lambda: not program.rows("Page 3"), "the pages to go")

    # Wheel and film strip go on, too; an animation plays; going on by itself leaves it again.
    program.wait_title("IMG_001.jpg")
    program.click_at(program.find("Picture"), button=5)
    program.wait_title("IMG_003.jpg")
    subprocess.run(["convert", "-delay", "5", *pages, "-resize", "90x", folder / "Moving.gif"], check=True)
    program.click_row("Moving.gif")
    program.wait_title("Moving.gif")
    program.keys("Pause")
    program.wait_title("turned.jpg")
    program.keys("Prior")  # the person takes over
    program.wait_title("Moving.gif")

    # A picture of the clipboard becomes a file.
    program.keys("Home")
    program.find("900 × 600, 24 bit, TIFF, Page 1 of 3")
    program.drag({"x": 800, "y": 350}, {"x": 900, "y": 400}, lambda: program.places("Selection: 101 × 50"))
    program.keys("ctrl+c")
    wait_for(lambda: "image/png" in desktop.run("xclip", "-o", "-selection", "clipboard", "-t", "TARGETS"), "the copy")
    program.keys("ctrl+v")
    program.wait_title("clipboard")
    program.wait_idle()
    program.click("Save")
    program.wait_title("Clipboard.png")
    assert desktop.run("identify", "-format", "%wx%h", folder / "Clipboard.png") == "101x50"

    program.keys("Escape")
    program.wait_title("Summer")
    assert program.close() < 2
