"""View mode meets what can go wrong: damaged and changing files, an odd name, a huge panorama, a huge folder."""
import os
import struct
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for


def make_panorama(path, width=65000, height=15400):
    """A grey JPEG file of a gigapixel, without computing one: all its blocks are the same six bits."""
    small = subprocess.run(["cjpeg", "-grayscale"], input=b"P5 8 8 255\n" + b"\x80" * 64, capture_output=True, check=True).stdout
    frame, scan = small.index(b"\xff\xc0"), small.index(b"\xff\xda")
    header = small[:frame + 5] + struct.pack(">HH", height, width) + small[frame + 9:scan + 10]
    path.write_bytes(header + b"\x28\xa2\x8a" * (width // 8 * (height // 8) // 4 + 1) + b"\xff\xd9")


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Odd"
    first, cut, changing, vanishing, odd = make_pictures(folder, 5, "{}.jpg", "2400x1600")
    cut.write_bytes(cut.read_bytes()[:cut.stat().st_size // 2])
    (folder / "2b.jpg").write_bytes(b"no picture")
    os.rename(odd, os.fsencode(folder) + b"/5\xff.jpg")
    make_panorama(folder / "6.jpg")

    program = desktop.start("MirellDesk", first)
    program.find("1/7")

    def mark():
        return program.find("Picture")["description"]

    # A file that is cut shows its upper half and says so; one without a picture says that.
    program.keys("Next")
    program.find("2400 × 1600, 24 bit, JPG")
    wait_for(mark, "the mark on a damaged picture")
    program.keys("Next")
    program.wait_title("2b.jpg")
    wait_for(mark, "the reason why there is no picture")

    # Another program writes the picture anew: the zoom stays.
    program.keys("Next")
    program.wait_title("3.jpg")
    wait_for(lambda: not mark(), "the mark to go")
    program.keys("slash")
    program.find("100%")
    program.keys("plus")
    program.find("150%")
    subprocess.run(["convert", changing, "-resize", "2000x", changing], check=True)
    program.find("2000 × 1333, 24 bit, JPG")
    program.find("150%")

    # One that vanishes stays, says so, and the next key goes on.
    program.keys("asterisk", "Next")
    program.wait_title("4.jpg")
    program.find("2400 × 1600, 24 bit, JPG")
    vanishing.unlink()
    wait_for(lambda: "gone" in mark(), "the word that it is gone")
    program.keys("Next")
    program.find("5/6")

    # A name that isn't UTF-8 is shown, and can be replaced by one that is.
    program.find("2400 × 1600, 24 bit, JPG")
    assert not mark()
    program.keys("F2")
    program.wait_title("Rename")
    program.type("5 mended")
    program.keys("Return")
    wait_for((folder / "5 mended.jpg").exists, "the new name")
    program.wait_title("5 mended.jpg")

    # The panorama is shown, and says that it isn't all of it when one looks closely.
    program.keys("End")
    program.find("65000 × 15400, 8 bit, JPG")
    program.keys("slash")
    wait_for(lambda: program.places("Very large: shown with 63% of its resolution") or "memory" in mark(), "the panorama", 240)
    program.keys("asterisk")
    assert program.close() < 5

    crowd = desktop.home / "Pictures/Crowd"
    seeds = make_pictures(crowd, 2, "seed{}.jpg", "300x200")  # a file can have only so many names
    for number in range(99_998):
        os.link(seeds[number % 2], crowd / f"{number:05}.jpg")
    program = desktop.start("MirellDesk", crowd / "50000.jpg")
    wait_for(lambda: program.places("50001/100000"), "the whole folder", 120)
    program.keys("Next")
    program.find("50002/100000")
    program.keys("Delete")
    wait_for(lambda: len(program.windows()) > 1, "the question")
    program.wait_idle()
    program.click("Delete")
    program.find("50002/99999")
    program.wait_title("50002.jpg")
    program.keys("End")
    program.find("99999/99999")
    assert program.close() < 5
