"""The Dashboard tells what the catalog holds, leafs through the years, catalogs a folder and begins a backup."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for


def shows(name, value):
    """The figure that stands beside the name."""
    wait_for(lambda: any(place.get("text") == value for place in program.places(name)), f"{name}: {value}", 60)


with Desktop(sys.argv[1]) as desktop:
    pictures = desktop.home / "Pictures/Trips"
    for year, count in ((2019, 2), (2021, 3)):
        for picture in make_pictures(pictures, count, name=f"{year}_{{}}.jpg"):
            subprocess.run(["exiftool", "-q", "-overwrite_original", f"-DateTimeOriginal={year}:05:04 10:00:00", "-Model=K1",
                            "-ISO=200", picture], check=True)
    later = desktop.home / "Pictures/Later"
    make_pictures(later / "deep", 2)
    program = desktop.start("MirellDesk", pictures)
    program.row("2021_3.jpg")
    program.wait_idle()

    program.click("Dashboard")
    shows("Pictures and videos", "5")
    shows("Most used camera", "K1")
    shows("Last backup", "Never")
    program.click("Previous")
    wait_for(lambda: program.places("2019"), "the year before that one")
    program.click("Next")
    wait_for(lambda: program.places("2021"), "the newest year")

    for page, name, value in (("ctrl+2", "Pictures", "5"), ("ctrl+3", "Most used ISO speed", "ISO 200"),
                              ("ctrl+4", "Most common file type", "JPEG")):
        program.keys(page)
        shows(name, value)

    # A folder that the catalog doesn't know yet.
    program.menu("File", "Catalog folders…")
    program.wait_title("Add folders to the catalog")
    program.click("Add to the catalog")
    program.find("All files are in the catalog.")
    program.keys("Return")
    program.wait_title("Dashboard")
    program.keys("ctrl+1")
    shows("Pictures and videos", "7")
    program.menu("File", "Back up…")
    program.wait_title("Back up catalog")
    program.keys("Escape")
    program.wait_title("Dashboard")
    program.menu("Help", "Welcome…")
    program.wait_title("Welcome to MirellDesk")
    program.keys("Escape")
    program.wait_title("Dashboard")
