"""Pictures become a presentation, then go into a copy of it; an office program shows both."""
import os
import re
import subprocess
import sys
import zipfile
from xml.etree import ElementTree

from drive import Desktop, make_pictures

SHOTS = os.environ.get("SHOTS")
names = {"draw": "urn:oasis:names:tc:opendocument:xmlns:drawing:1.0",
         "presentation": "urn:oasis:names:tc:opendocument:xmlns:presentation:1.0"}


def shot(name):
    if SHOTS:
        desktop.shot(f"{SHOTS}/{name}.png")


def slides(presentation):
    """What LibreOffice finds: for each slide its words, its number of pictures, and its notes; and the seconds of all."""
    subprocess.run(["soffice", f"-env:UserInstallation=file://{desktop.home}/office", "--headless", "--convert-to", "odp",
                    "--outdir", desktop.home, presentation], check=True, capture_output=True, timeout=300)
    with zipfile.ZipFile(desktop.home / (presentation.stem + ".odp")) as package:
        content = ElementTree.fromstring(package.read("content.xml"))
    found = []
    for page in content.iter("{%s}page" % names["draw"]):
        notes = page.find("presentation:notes", names)
        spoken = "".join(notes.itertext()) if notes is not None else ""
        if notes is not None:
            page.remove(notes)
        found.append(("".join(page.itertext()), len(page.findall(".//draw:image", names)), spoken))
    times = {style.get("{%s}duration" % names["presentation"]) for style in content.iter()} - {None}
    return found, times


def add_to(presentation):
    """Opens the wizard on a copy of that one."""
    program.menu("File", "Create", "Presentation…")
    program.wait_title("Create a presentation")
    program.click("Next")
    program.click("Make")
    program.type("Add")
    program.keys("Return")
    program.click("From the file")
    program.keys("ctrl+a")
    program.type(str(presentation))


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
    program.click("Notes")
    program.click("Text")
    program.keys("ctrl+a")
    program.type("Speak slowly")
    shot("presentation-texts")
    program.click("Save as")
    program.keys("ctrl+a")
    program.type(str(output / "first"))
    program.click("Create")
    program.find("The presentation has been created.")
    shot("presentation-result")
    program.click("Finish")
    first = output / "first.pptx"
    found, times = slides(first)
    assert [pictures for _, pictures, _ in found] == [1, 1, 1] and times == {"PT7S"}, (found, times)
    assert "IMG_002" in found[1][0] and "Lake & <b>sun</b>" in found[1][0] and "Speak slowly" in found[1][2], found

    # Into a copy of it, all on one slide behind the others. It is write-protected, as templates are.
    before = first.read_bytes()
    first.chmod(0o444)
    add_to(first)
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
    found, times = slides(output / "second.pptx")
    assert [pictures for _, pictures, _ in found] == [1, 1, 1, 3] and times == {"PT3S"}, (found, times)
    assert first.read_bytes() == before

    # Into a copy of one whose pictures lie beside it: they come along.
    linked, third = output / "linked.odp", output / "third.pptx"
    with zipfile.ZipFile(desktop.home / "first.odp") as old, zipfile.ZipFile(linked, "w") as new:
        for name in old.namelist():
            new.writestr(name, re.sub(rb'"Pictures/[^"]+"', b'"../../Pictures/Trip/IMG_002.jpg"', old.read(name))
                         if name == "content.xml" else old.read(name))
    add_to(linked)
    program.click("Next")
    program.click("Save as")
    program.keys("ctrl+a")
    program.type(str(third))
    program.click("Create")
    program.find("The presentation has been created.")
    program.click("Finish")
    with zipfile.ZipFile(third) as package:
        assert (folder / "IMG_002.jpg").read_bytes() in map(package.read, package.namelist())
