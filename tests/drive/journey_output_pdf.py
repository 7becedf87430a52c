"""Pictures become PDF documents: a show with transitions, one document, and one for each picture."""
import os
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

SHOTS = os.environ.get("SHOTS")


def pages(pdf):
    """Sound, and with so many pages as there are pictures in it."""
    subprocess.run(["qpdf", "--check", pdf], check=True, capture_output=True)
    listed = subprocess.run(["pdfimages", "-list", pdf], check=True, capture_output=True, text=True).stdout
    return [tuple(int(word) for word in line.split()[3:5]) for line in listed.splitlines()[2:]]


def shot(name):
    if SHOTS:
        desktop.shot(f"{SHOTS}/{name}.png")


def make(kind, name):
    program.menu("File", "Create", "PDF…")
    program.wait_title("Create a PDF")
    program.click(kind)
    program.click("Next")
    program.find("Chosen pictures (3)")
    shot(f"pdf-{name}-pictures")


with Desktop(sys.argv[1]) as desktop:
    folder, output = desktop.home / "Pictures/Trip", desktop.home / "Documents/new & 100%"
    make_pictures(folder, 3)
    # Held upright: its pixels lie on their side.
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-n", "-Orientation=6", folder / "IMG_002.jpg"], check=True)

    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+a")

    # A show: the second picture gives way in another way than the others.
    make("A slide show", "show")
    program.click_at(max(program.rows("IMG_002.jpg"), key=lambda place: place["x"]))
    program.click("Transition")
    program.type("Box")
    program.keys("Return")
    shot("pdf-transition")
    program.click("Next")
    program.click("Save as")
    program.keys("ctrl+a")
    program.type(str(output / "show"))
    shot("pdf-show-output")
    program.click("Create")
    program.wait_title("MirellDesk")  # the folder isn't there
    program.click("Create")
    program.find("The PDF has been created.")
    shot("pdf-result")
    show = output / "show.pdf"
    assert pages(show) == [(900, 600), (600, 900), (900, 600)], pages(show)
    text = show.read_bytes()
    assert text.count(b"/Trans <<") == 3 and text.count(b"/S /Box") == 1 and b"/PageMode /FullScreen" in text

    # Back, and once more: nothing is replaced unasked.
    program.click("Back")
    program.click("Create")
    program.wait_title("MirellDesk")
    program.click("Cancel")
    program.keys("Escape")
    assert show.read_bytes() == text

    make("One document", "single")
    program.click("Next")
    program.click("Save as")
    program.keys("ctrl+a")
    program.type(str(output / "all.pdf"))
    program.click("Create")
    program.find("The PDF has been created.")
    program.click("Finish")
    assert len(pages(output / "all.pdf")) == 3

    make("A document for each picture", "separate")
    program.click("Next")
    program.click("Save in")
    program.keys("ctrl+a")
    program.type(str(output))
    program.click("Create")
    program.find("3 PDF files have been created.")
    program.click("Finish")
    wait_for(lambda: sorted(path.name for path in output.iterdir())
             == ["IMG_001.pdf", "IMG_002.pdf", "IMG_003.pdf", "all.pdf", "show.pdf"], "the documents")
    assert pages(output / "IMG_002.pdf") == [(600, 900)]
