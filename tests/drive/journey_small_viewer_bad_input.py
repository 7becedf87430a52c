"""The small viewer meets damaged files, files that change and vanish, odd names, a huge picture and a huge folder."""
import os
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for


def paint(path, colour, size="1800x1200"):
    subprocess.run(["convert", "-size", size, f"xc:{colour}", path], check=True)


def write_panorama(path, width=60000, height=17000):
    """A gigapixel in one grey. Each block of a JPEG can say "as before" in two bits."""
    def segment(kind, data):
        return bytes([0xFF, kind]) + (len(data) + 2).to_bytes(2, "big") + data
    one_code = bytes([1] + [0] * 15 + [0])
    path.write_bytes(b"\xff\xd8" + segment(0xDB, bytes([0] + [1] * 64))
                     + segment(0xC0, b"\x08" + height.to_bytes(2, "big") + width.to_bytes(2, "big") + b"\x01\x01\x11\x00")
                     + segment(0xC4, b"\x00" + one_code) + segment(0xC4, b"\x10" + one_code) + segment(0xDA, b"\x01\x01\x00\x00\x3f\x00")
                     + bytes(width * height // 256) + b"\xff\xd9")


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures"
    half, none = make_pictures(folder, 2, "d{}.jpg")
    half.write_bytes(half.read_bytes()[:half.stat().st_size // 2])
    none.write_bytes(b"no picture at all")
    for name, colour in (("a", "red"), ("b", "lime"), ("c", "blue")):
        paint(folder / f"{name}.png", colour)
    odd = os.fsdecode(b"e \xff%1.png")
    (folder / odd).write_bytes((folder / "c.png").read_bytes())
    write_panorama(folder / "f.jpg")

    program = desktop.start("MirellGlance", folder / "a.png")

    def sees(colour):
        middle = program.find("Picture")
        wait_for(lambda: desktop.colour_at(middle["x"], middle["y"]) == colour, colour, 120)

    def says(part):
        wait_for(lambda: part in program.find("Picture")["description"], f"“{part}” over the picture")

    # Put in its place by another program: in the same zoom.
    program.find("1/7")
    sees("#FF0000")
    program.keys("slash", "plus")
    program.find("150%")
    paint(desktop.home / "new.png", "yellow")
    (desktop.home / "new.png").rename(folder / "a.png")
    sees("#FFFF00")
    program.find("150%")

    program.keys("asterisk", "Right")
    sees("#00FF00")
    (folder / "b.png").unlink()
    says("“b.png” doesn't exist any more")
    sees("#00FF00")
    program.keys("Right")
    sees("#0000FF")
    program.find("2/6")

    program.keys("Right")
    says("damaged")
    program.find("900 × 600, 24 bit, JPG")
    program.keys("Right")
    program.find("This file can't be shown")
    program.keys("Right")
    sees("#0000FF")
    program.keys("Right")
    program.find("60000 × 17000, 8 bit, JPG")
    sees("#808080")

    many = desktop.home / "Many"
    many.mkdir()
    for number in range(1, 100001):  # a file can't have so many names
        if number % 50000 == 1:
            paint(first := many / f"{number}.png", "red" if number == 1 else "blue")
        else:
            os.link(first, many / f"{number}.png")
    desktop.start("MirellGlance", many / "20.png")
    wait_for(lambda: program.places("20/100000"), "the whole folder", 120)
    program.keys("End")
    sees("#0000FF")
    program.wait_title("100000.png")

    # After the last picture of a folder there is only another one to open.
    only = desktop.home / "Only" / odd
    only.parent.mkdir()
    (folder / odd).rename(only)
    desktop.start("MirellGlance", only)
    program.find("1/1")
    program.keys("Delete")
    program.click("Delete")
    program.wait_title("No pictures")
    assert not only.exists()
    program.keys("Return")
    program.wait_title("Open a picture")
    program.keys("Escape")
    assert program.process.wait(20) == 0
