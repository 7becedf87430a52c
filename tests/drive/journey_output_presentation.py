"""Pictures become a presentation, then go into a copy of it; an office program shows both."""
import os
import subprocess
import sys
import zipfile

from drive import Desktop, make_pictures, wait_for

SHOTS = os.environ.get("SHOTS")


def shot(name):
    if SHOTS:
        desktop.shot(f"{SHOTS}/{name}.png")


def pages(presentation):
    """The words of each slide, as LibreOffice shows it."""
    pdf = desktop.home / (presentation.stem + ".pdf")
    subprocess.run(["soffice", f"-env:UserInstallation=file://{desktop.home}/office", "--headless", "--convert-to", "pdf",
                    "--outdir", desktop.home, presentation], check=True, capture_output=True, timeout=300)
    text = subprocess.run(["pdftotext", pdf, "-"], check=True, capture_output=True, text=True).stdout
    pictures = subprocess.run(["pdfimages", "-list", pdf], check=True, capture_output=True, text=True).stdout
    return text.split("\f")[:-1], [int(line.split()[0]) for line in pictures.splitlines()[2:]]


def parts(presentation, folder):
    with zipfile.ZipFile(presentation) as package:
        return [package.read(name).decode() for name in package.namelist()
                if name.startswith(folder) and name.endswith(".xml")]


with Desktop(sys.argv[1]) as desktop:
    folder, output = desktop.home / "Pictures/Trip", desktop.home / "Documents"
    output.mkdir(exist_ok=True)
    make_pictures(folder, 3)

    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+a")

    # A slide for each, with its name on top and a caption that could be markup.
    program.menu("File", "Create", "Presentation…")
    program.wait_title("Create a presentation")
    program.click("Next")
    program.click("Show each for")
    program.keys("ctrl+a")
    program.type("7")
    shot("presentation-slides")
    program.click("Next")
    program.click("Caption")
    program.click("Text")
    program.keys("ctrl+a")
    program.type("Lake & <b>sun</b>")
    shot("presentation-texts")
    program.click("Save as")
    program.keys("ctrl+a")
    program.type(str(output / "first"))
    program.click("Create")
    program.find("The presentation has been created.")
    shot("presentation-result")
    program.click("Finish")
    first = output / "first.pptx"
    words, pictures = pages(first)
    assert len(words) == 3 and pictures == [1, 2, 3], (words, pictures)
    assert "IMG_002" in words[1] and "Lake & <b>sun</b>" in words[1], words
    assert all('advTm="7000"' in slide for slide in parts(first, "ppt/slides/"))

    # Into a copy of it, all on one slide behind the others.
    before = first.read_bytes()
    program.menu("File", "Create", "Presentation…")
    program.wait_title("Create a presentation")
    program.click("Next")
    program.click("Make")
    program.type("Add")
    program.keys("Return")
    program.click("From the file")
    program.type(str(first))
    program.click("New slides stand")
    program.type("At the end")
    program.keys("Return")
    program.click("Pictures on a slide")
    program.type("4")
    program.keys("Return")
    program.click("Next")
    shot("presentation-four")
    program.click("Save as")
    program.keys("ctrl+a")
    program.type(str(output / "second.pptx"))
    program.click("Create")
    program.find("The presentation has been created.")
    program.click("Finish")
    words, pictures = pages(output / "second.pptx")
    assert len(words) == 4 and pictures == [1, 2, 3, 4, 4, 4], (words, pictures)
    assert all('advTm="3000"' in slide for slide in parts(output / "second.pptx", "ppt/slides/"))
    assert first.read_bytes() == before
