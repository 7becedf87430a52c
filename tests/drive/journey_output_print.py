"""Pictures on paper: what arrives at the printer has the sizes, places, words and colours that the dialog showed."""
import contextlib
import os
import re
import shutil
import subprocess
import sys
from pathlib import Path

from drive import Desktop, make_pictures, wait_for
from paper import Printer

MM = 25.4
SHOTS = os.environ.get("SHOTS")


def run(*command, **how):
    return subprocess.run([str(part) for part in command], capture_output=True, text=True, check=True, **how).stdout


def page_size(pdf):
    """Millimetres."""
    line = next(line for line in run("pdfinfo", pdf).splitlines() if line.startswith("Page size"))
    return [float(word) / 72 * MM for word in line.split()[2:5:2]]


def images(pdf):
    """The pictures of all pages as (width, height) on the paper, in millimetres."""
    rows = [line.split() for line in run("pdfimages", "-list", pdf).splitlines()[2:]]
    return [(int(row[3]) / float(row[12]) * MM, int(row[4]) / float(row[13]) * MM) for row in rows]


def ink(pdf, page=1):
    """Where something is printed: left, top, width, height in millimetres."""
    picture = pdf.with_suffix(".png")
    picture.write_bytes(subprocess.run(["pdftoppm", "-r", "254", "-png", "-f", str(page), "-l", str(page), pdf], capture_output=True,
                                       check=True).stdout)
    size, left, top = run("convert", picture, "-fuzz", "2%", "-trim", "-format", "%wx%h %X %Y", "info:").split()
    return [int(number) / 10 for number in (left, top, *size.split("x"))]


def near(got, expected, by=0.5):
    assert len(got) == len(expected) and all(abs(a - b) <= by for a, b in zip(got, expected)), (got, expected)


def shot(name):
    if SHOTS:
        desktop.shot(f"{SHOTS}/{name}.png")


def choose(field, text):
    program.click(field)
    program.type(text)
    program.keys("Return")


def enter(field, text):
    program.click(field)
    program.keys("ctrl+a")
    program.type(text)


def open_dialog(*rows):
    program.click_row(rows[0])
    for row in rows[1:]:
        program.xdo("keydown", "ctrl")
        program.click_row(row)
        program.xdo("keyup", "ctrl")
    program.keys("ctrl+p")
    program.wait_title("Print")


def print_it():
    program.click("Print")
    pages = printer.take()
    wait_for(lambda: not any(window["class"] == "CPrintDlg" for window in program.windows()), "the dialog to close")
    wait_for(program.title, "the keyboard to be back in a window")
    return pages


def chart(path, size="1200x800"):
    """A picture whose corners can be told apart."""
    run("convert", "-size", size, "xc:#c83c28", "-fill", "#2878c8", "-draw", "rectangle 0,0 599,399", path)


def desktop_programs(name):
    found = []
    for process in desktop.processes():
        with contextlib.suppress(FileNotFoundError):  # it has just ended
            found += [process] * (os.path.basename(os.readlink(f"/proc/{process}/exe")) == name)
    return found


with Desktop(sys.argv[1], locale="en_GB.UTF-8") as desktop, Printer(desktop.folder) as printer:
    desktop.env |= printer.env
    summer = desktop.home / "Pictures/Summer"
    make_pictures(summer, 5, "photo{}.jpg")
    chart(summer / "chart.png")
    run("convert", "-size", "400x600", "xc:#507050", summer / "tall.jpg")

    profile = desktop.home / ".local/share/icc/paper.icc"
    profile.parent.mkdir(parents=True)
    content = Path("/usr/share/color/icc/ghostscript/rommrgb.icc").read_bytes()
    profile.write_bytes(content[:12] + b"prtr" + content[16:])

    program = desktop.start("MirellDesk", summer)
    program.wait_idle()

    # One picture of 6 x 4 inches, upright and sideways.
    open_dialog("chart.png")
    choose("Paper", "A4")
    program.click_row("152 × 102 mm")
    shot("one-picture")
    pages = print_it()
    near(page_size(pages), (210, 297))
    near(images(pages)[0], (152.4, 101.6))
    near(ink(pages), ((210 - 152.4) / 2, 25.4, 152.4, 101.6))

    open_dialog("chart.png")
    choose("Direction", "Sideways")
    pages = print_it()
    near(page_size(pages), (210, 297))  # paper lies in the tray as it always does
    near(ink(pages), (25.4, (297 - 152.4) / 2, 101.6, 152.4))

    # A contact sheet with names, a header and page numbers.
    open_dialog("chart.png", "photo1.jpg", "photo2.jpg", "photo3.jpg", "photo4.jpg", "photo5.jpg", "tall.jpg")
    choose("Direction", "Upright")
    program.click("Contact sheet")
    enter("Columns", "2")
    enter("Rows", "3")
    program.click("File names")
    wait_for(lambda: program.places("Page 1 of 2"), "two pages")
    shot("sheet")
    pages = print_it()
    words = run("pdftotext", pages, "-")
    assert all(name in words for name in ("chart.png", "photo5.jpg", "tall.jpg")), words
    width = (210 - 2 * 25.4 - 12.7) / 2  # of a cell
    near(images(pages)[0], (width, width * 2 / 3))
    near(ink(pages)[:3], (25.4, ink(pages)[1], 210 - 2 * 25.4))

    # Two prints of 13 x 18 cm on one sheet, cut to fit, in the colours of a printer's profile.
    open_dialog("chart.png", "photo1.jpg")
    program.click("Layout")
    program.click_row("Two 13 × 18 cm\nPictures are cropped to fit")
    choose("Managed by", "MirellDesk")
    choose("Profile", "Artifex Software ROMM")
    shot("layout")
    pages = print_it()
    near([side for size in images(pages) for side in size], (177.8, 127) * 2)
    near(ink(pages), ((210 - 177.8) / 2, (297 - 256.5) / 2, 177.8, 256.5))
    run("pdfimages", "-png", pages, pages.with_suffix(""))
    for place, colour in (("+20+20", "40 120 200"), ("+900+700", "200 60 40")):
        got = run("convert", f"{pages.with_suffix('')}-000.png", "-crop", "1x1" + place, "-depth", "8", "-format",
                  "%[fx:r*255] %[fx:g*255] %[fx:b*255]", "info:").split()
        expected = re.findall(r"=([\d.]+)", run("transicc", "-i", "*sRGB", "-o", profile, "-t1", input=colour))
        near([float(value) for value in got], [float(value) for value in expected], 2)

    # A printer that refuses says why, and the dialog keeps what was chosen.
    subprocess.run(["cupsreject", "-r", "no more ink", "Photo"], env=desktop.env, check=True)
    open_dialog("chart.png")
    program.click("One picture a page")
    program.click("Print")
    program.find("OK")
    shot("refused")
    program.click("OK")
    subprocess.run(["cupsaccept", "Photo"], env=desktop.env, check=True)
    pages = print_it()
    near(images(pages)[0], (152.4, 101.6))

    # So does one whose service breaks off. What that has whole is printed; what nobody can know isn't called a failure.
    open_dialog("chart.png")
    for before, returns, words in (
            ("end", True, "The pictures weren't printed: the print service doesn't answer"),
            ("answer", False, "The print service broke off, and can't say whether it prints the pages.")):
        with printer.breaking_off(before, returns):
            program.click("Print")
            program.find(words)
            shot(f"broken-off-{before}")
            program.click("OK")
    near(images(printer.take())[0], (152.4, 101.6))
    with printer.breaking_off("answer"):
        near(images(print_it())[0], (152.4, 101.6))

    # A contact sheet that becomes a file. A bare name is one beside the pictures.
    program.menu("File", "Contact sheet…")
    program.wait_title("Create a contact sheet")
    program.click("File")
    program.wait_focus("QComboBox")
    program.keys("ctrl+a")
    program.type("small.jpg")
    program.click("Create")
    wait_for((summer / "small.jpg").exists, "the sheet")
    wait_for(lambda: "Summer" in program.title(), "the dialog to close")

    # When a picture can't be read and the person gives up, the dialog has the keyboard again.
    (summer / "torn.jpg").write_text("no picture")
    program.click_row("torn.jpg")
    program.menu("File", "Contact sheet…")
    program.wait_title("Create a contact sheet")
    program.click("Create")
    program.click("Stop")
    program.wait_title("Create a contact sheet")
    program.keys("Escape")
    program.wait_title("Summer")

    # A letter.
    (summer / "letter.rtf").write_text(r"{\rtf1 Dear printer\page how are you}")
    program.keys("F5")
    program.click_row("letter.rtf")
    program.wait_idle(120)  # an office program makes its thumbnail
    program.keys("ctrl+p")
    program.wait_title("Print letter.rtf")
    program.click("Print")
    letter = printer.take(120)
    words = run("pdftotext", letter, "-")
    assert "Dear printer" in words and "how are you" in words, words

    # In View what is seen is printed: the frame that was drawn on one of several pages, with automatic levels.
    run("convert", "-size", "600x400", "pattern:checkerboard", "pattern:checkerboard", "-type", "TrueColor", summer / "pages.tif")
    program.keys("F5")
    program.click_row("pages.tif", double=True)
    program.wait_title("pages.tif")
    program.wait_idle()
    program.keys("a")
    program.drag({"x": 700, "y": 350}, {"x": 900, "y": 450}, lambda: program.places("Selection: 201 × 100"))
    program.keys("ctrl+p")
    program.wait_title("Print")
    shot("selection")
    pages = print_it()
    assert len(images(pages)) == 1, images(pages)
    near(images(pages)[0], (152.4, 152.4 * 100 / 201), 3)
    run("pdfimages", "-png", pages, pages.with_suffix(""))
    assert run("convert", f"{pages.with_suffix('')}-000.png", "-format", "%[fx:minima] %[fx:maxima]", "info:") == "0 1"
    program.keys("a")
    program.keys("Escape", "Escape")  # the frame goes first
    program.wait_title("Summer")

    # So it is with a document, which is printed whole without a frame.
    shutil.copy(letter, summer / "letter.pdf")
    program.keys("F5")
    program.click_row("letter.pdf", double=True)
    program.wait_title("letter.pdf")
    program.wait_idle()
    program.keys("ctrl+p")
    program.wait_title("Print letter.pdf")
    program.keys("Escape")
    program.wait_title("letter.pdf")
    program.drag({"x": 700, "y": 350}, {"x": 800, "y": 450}, lambda: desktop.colour_at(700, 700) != "#FFFFFF", key="shift")
    program.keys("ctrl+p")
    program.wait_title("Print")
    program.click("One picture a page")
    assert len(images(print_it())) == 1
    program.close()

    # The small viewer hands its picture over, and stays. A program that was started for a print alone ends with it.
    viewer = desktop.start("MirellGlance", summer / "tall.jpg")
    viewer.wait_title("tall.jpg")
    viewer.wait_idle()
    viewer.keys("ctrl+p")
    wait_for(lambda: desktop.run("xdotool", "getactivewindow", "getwindowname").strip() == "Print", "the print dialog")
    viewer.keys("Escape")
    wait_for(lambda: len(desktop_programs("MirellDesk")) == 0, "the program to end")
    viewer.close()
    silent = desktop.start("MirellDesk", "--print-silent", summer / "tall.jpg")
    near(page_size(printer.take()), (210, 297))
    wait_for(lambda: silent.process.poll() == 0, "the program to end")

    # It speaks up when it can't print, or not all of them.
    (summer / "broken.jpg").write_bytes(b"no picture")
    silent = desktop.start("MirellDesk", "--print-silent", summer / "tall.jpg", summer / "broken.jpg")
    silent.find("broken.jpg")
    silent.click("OK")
    assert len(images(printer.take())) == 1
    wait_for(lambda: silent.process.poll() == 0, "the program to end")
    subprocess.run(["cupsreject", "Photo"], env=desktop.env, check=True)
    silent = desktop.start("MirellDesk", "--print-silent", summer / "tall.jpg")
    silent.click("OK")
    wait_for(lambda: silent.process.poll() == 0, "the program to end")
