"""Three pages from the feeder are put in order and become one TIFF, as scanimage sees them; a jam keeps what was scanned."""
import os
import subprocess
import sys

from drive import Desktop, wait_for
from drives import have_own_mounts, silent_share


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/{name}.png")


def pixels(file):
    return subprocess.run(["convert", file, "-depth", "8", "rgb:-"], capture_output=True, check=True).stdout


def choose(program, name, entry):
    program.click(name)
    program.click_row(entry)


have_own_mounts()
with Desktop(sys.argv[1], locale="en_GB.UTF-8") as desktop:
    pictures = desktop.home / "Pictures"
    pictures.mkdir()
    drivers = desktop.folder / "sane"  # a driver that comes with the library plays the scanner
    drivers.mkdir()
    (drivers / "dll.conf").write_text("test\n")
    settings = ["number_of_devices 1", "mode Color", "depth 8", "resolution 75", "test-picture \"Color pattern\"", "br_x 80", "br_y 100"]
    (drivers / "test.conf").write_text("\n".join(settings) + "\n")
    desktop.env["SANE_CONFIG_DIR"] = str(drivers)
    expected = desktop.folder / "expected.tif"
    subprocess.run(["scanimage", "-d", "test:0", "--mode", "Color", "--resolution", "75", "--test-picture", "Color pattern", "-x", "200",
                    "-y", "200", "--format=tiff", "-o", expected], env=desktop.env, check=True)

    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    program.menu("File", "Import", "From a scanner…")
    program.wait_title("Scan")
    program.click("Scan several pages, one after the other")
    program.click("All pages in one file")
    shot("scan-options")
    program.click("Next")
    program.find("Preview")
    wait_for(lambda: program.places("Resolution"), "the scanner's options")
    choose(program, "Resolution", "75 dpi")
    program.click("Preview")
    wait_for(lambda: not program.places("Stop"), "the preview")
    program.wait_idle()
    shot("scan-preview")
    choose(program, "From", "Automatic Document Feeder")
    program.click("Scan")
    program.row("Page 009.tif")  # all that the feeder has after the preview
    program.wait_idle()
    shot("scan-pages")
    for number in range(4, 10):
        program.click_row(f"Page {number:03}.tif")
        program.click("Delete")
        wait_for(lambda: not program.rows(f"Page {number:03}.tif"), "the page to go")
    program.click_row("Page 003.tif")
    program.click("Earlier")
    program.click("Earlier")
    wait_for(lambda: program.row("Page 003.tif")["x"] < program.row("Page 001.tif")["x"], "the new order")
    folder = next(path.parent for path in pictures.rglob("Page 003.tif"))
    subprocess.run(["mogrify", "-negate", folder / "Page 003.tif"], check=True)  # so that it can be told from the others
    program.click("Next")
    program.find("Show the new pictures")
    shot("scan-done")
    documents = [path for path in pictures.rglob("*") if path.is_file()]
    assert len(documents) == 1, documents
    catalog = next(desktop.home.rglob("Asset.dbf"))
    wait_for(lambda: documents[0].name.encode() in catalog.read_bytes(), "the document in the catalog")
    program.click("Finish")
    program.wait_title("MirellDesk")
    program.row(documents[0].name)
    pages = [pixels(f"{documents[0]}[{page}]") for page in range(3)]
    wanted = pixels(expected)
    assert pages[1] == pages[2] == wanted, [len(page) for page in (*pages, wanted)]
    assert pages[0] == bytes(255 - value for value in wanted)
    assert subprocess.run(["identify", "-format", "%x %U\n", f"{documents[0]}[0]"], capture_output=True, text=True).stdout.startswith("75")

    # One picture, straight into the folder for scans.
    program.menu("File", "Import", "Scan one picture…")
    program.wait_title("Scan")
    wait_for(lambda: program.places("Resolution"), "the scanner's options")
    choose(program, "From", "Flatbed")
    program.click("Scan")
    wait_for(lambda: list(pictures.glob("Scan_*.jpg")), "the scan")
    program.wait_title("MirellDesk")

    # Paper gets stuck: what was scanned is kept, and the message says what to do.
    (drivers / "test.conf").write_text("\n".join(["number_of_devices 2", *settings[1:]]) + "\n")
    program.menu("File", "Import", "From a scanner…")
    program.wait_title("Scan")
    program.click_row("Noname frontend-tester (test:0)")
    program.keys("Return")  # one page on, not two
    program.click("A file for each page")
    program.click("Next")
    wait_for(lambda: program.places("Resolution"), "the scanner's options")
    program.click("Scan")
    wait_for(lambda: list(pictures.rglob("*_0002.jpg")), "a page")
    program.click("All options of this scanner")
    program.find("read-delay")
    shot("scan-all-options")
    program.click("Back")
    program.find("All pages in one file")
    (drivers / "test.conf").write_text("\n".join([*settings, "read-status-code SANE_STATUS_JAMMED"]) + "\n")
    desktop.run(desktop.build / "bin/regedit", "delete", r"User\Software\Orv Systems\Mirell Hemlar\250", "ScannerSettings")
    program.click("Next")
    wait_for(lambda: program.places("Resolution"), "the scanner's options")
    program.click("Scan")
    program.find("Paper is stuck in the feeder.")
    shot("scan-jam")
    program.keys("Return")
    program.click("Next")
    program.click("Finish")
    program.close()

    # Killed in the middle of a document: the catalog has its pages as soon as somebody scans again, and their drive is there.
    (drivers / "test.conf").write_text("\n".join(settings) + "\n")
    desktop.run(desktop.build / "bin/regedit", "delete", r"User\Software\Orv Systems\Mirell Hemlar\250", "ScannerSettings")
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    program.menu("File", "Import", "From a scanner…")
    program.wait_title("Scan")
    program.click("All pages in one file")
    program.click("Next")
    wait_for(lambda: program.places("Resolution"), "the scanner's options")
    choose(program, "From", "Automatic Document Feeder")
    program.click("Scan")
    program.row("Page 002.tif")
    program.kill()
    day, away = next(pictures.rglob("Page 001.tif")).parent.parent, desktop.home / "away"
    day.rename(away)
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    program.menu("File", "Import", "From a scanner…")
    program.wait_title("Scan")
    program.keys("Escape")
    program.wait_title("Pictures")
    day.mkdir()
    with silent_share(day):
        program.menu("File", "Import", "From a scanner…")
        program.find("All pages in one file")
        program.keys("Escape")
        program.wait_title("Pictures")
    day.rmdir()
    away.rename(day)
    program.menu("File", "Import", "From a scanner…")
    program.wait_title("Scan")
    catalog = next(desktop.home.rglob("Asset.dbf"))
    wait_for(lambda: b"Page 001.tif" in catalog.read_bytes(), "the pages in the catalog")

    # A picture of its own stays one when the person thinks of a document and then changes his mind.
    program.click("A file for each page")
    program.click("Next")
    wait_for(lambda: program.places("Resolution"), "the scanner's options")
    choose(program, "From", "Flatbed")
    before = set(pictures.rglob("*.jpg"))
    program.click("Scan")
    wait_for(lambda: set(pictures.rglob("*.jpg")) - before, "the picture")
    program.wait_idle()
    program.click("Back")
    program.click("All pages in one file")
    program.click("Next")
    wait_for(lambda: program.places("Resolution"), "the scanner's options")
    program.keys("Escape")
    program.wait_title("MirellDesk")

    # Pages wait for their document also when the person has gone back and thinks of single pictures.
    program.menu("File", "Import", "From a scanner…")
    program.wait_title("Scan")
    program.click("All pages in one file")
    program.click("Next")
    wait_for(lambda: program.places("Resolution"), "the scanner's options")
    choose(program, "From", "Automatic Document Feeder")
    program.click("Scan")
    program.row("Page 002.tif")
    program.wait_idle()
    program.click("Back")
    program.click("A file for each page")
    program.keys("Escape")
    program.click("Keep")
    program.wait_title("MirellDesk")

    # The session ends while pages wait for their document: they stay, and nobody is asked.
    program.menu("File", "Import", "From a scanner…")
    program.wait_title("Scan")
    program.click("All pages in one file")
    program.click("Next")
    wait_for(lambda: program.places("Resolution"), "the scanner's options")
    choose(program, "From", "Automatic Document Feeder")
    before = set(pictures.rglob("Page *.tif"))
    program.click("Scan")
    program.row("Page 002.tif")
    program.wait_idle()
    program.close()
    assert set(pictures.rglob("Page *.tif")) - before
