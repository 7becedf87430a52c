"""The file list with mouse and keyboard: marks, names, groups and their table of contents, address box, preview."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for


def beside(place, dx, dy):
    return {"x": place["x"] + dx, "y": place["y"] + dy}


with Desktop(sys.argv[1]) as desktop:
    summer = desktop.home / "Pictures/Summer"
    make_pictures(summer, 3, "Boat {}.jpg")
    make_pictures(summer, 70, "Meadow {}.jpg", "300x200")
    make_pictures(summer, 2, "Zoo {}.jpg")
    make_pictures(desktop.home / "Pictures/Winter", 1, "Snow.jpg")
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-Model=Kestrel 8", "-FNumber=2.8", summer / "Boat 3.jpg"], check=True)
    (summer / "Broken.jpg").write_bytes(b"no picture")
    program = desktop.start("MirellDesk", summer)
    program.wait_idle()

    # The fifth star stands at the right end of the name's line.
    program.click_at(beside(program.row("Boat 2.jpg"), 59, 50))

    # One name after the other.
    program.click_row("Boat 1.jpg")
    program.keys("F2")
    program.type("Barge")
    program.keys("Tab")
    wait_for((summer / "Barge.jpg").exists, "the first name")
    program.row("Barge.jpg")
    program.type("Bark")
    program.keys("Return")
    wait_for((summer / "Bark.jpg").exists, "the second name")

    # Typed letters find a picture, and the preview tells how it was taken.
    program.menu("View", "Preview", 21995)
    program.menu("View", "Preview", 21996)
    program.type("bo")
    wait_for(lambda: program.find("InfoPalette")["description"] == "Kestrel 8, F-number: f/2.8", "the camera")
    program.menu("View", "Preview", 10731)
    wait_for(lambda: program.find("InfoPalette")["x"] < program.find("Histogram")["x"] - 200, "the parts side by side")
    program.menu("View", "Preview", 10732)
    program.click_row("Broken.jpg")
    wait_for(lambda: not program.places("Preview of the picture"), "the preview to give up")

    # Groups come with their table of contents.
    program.menu("View", "Group by", 12151)
    assert not program.rows("Zoo 1.jpg")
    program.click_row("Z")
    program.click_row("Zoo 1.jpg", button=3)
    program.find(2031)
    program.keys("Escape")
    program.menu("View", "Show only", "Rating", 31103)
    program.row("Bark.jpg")
    wait_for(lambda: not program.rows("Barge.jpg"), "only the picture with five stars")
    program.menu("View", "Show only", 31097)

    # The film strip has the picture above it, and its buttons walk on.
    program.click(2014)
    program.click_row("Barge.jpg")
    program.click(1992)
    wait_for(lambda: program.find("PreviewCtrl")["description"] == "Bark.jpg", "the next picture")
    program.click(2009)

    # A typed path is completed, and back by the folders of before.
    program.click("PathBox")
    program.type("~/Pictures/W")
    program.row("~/Pictures/Winter")
    program.keys("Down", "Return")
    program.row("Snow.jpg")
    program.click("Folders of before (F4)")
    program.keys("Down", "Return")
    program.row("Barge.jpg")

    program.keys("ctrl+e")
    program.type("bark")
    program.keys("Return")
    wait_for(lambda: program.rows("Bark.jpg") and not program.rows("Barge.jpg"), "what was searched for")
    assert program.close() < 2

    # Each way of showing them is there again at the next start.
    program = desktop.start("MirellDesk", summer)
    for style, height in ((2012, 24), (2015, 105), (2014, 137)):
        program.menu("View", "Show as", style)
        program.close()
        program = desktop.start("MirellDesk", summer)
        assert program.row("Barge.jpg")["height"] == height
