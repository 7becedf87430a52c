"""The catalog leaves and comes back, whole and in part, as a catalog and as a text; and people keep several of them."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for
from tables import read_table


def begin(*path):
    program.menu("Tools", "Catalog", *path)


def fill(*texts):
    """The fields of a page, from the first one; each has a button behind it."""
    for text in texts:
        program.keys("ctrl+a")
        program.type(text)
        program.keys("Tab", "Tab")


def export(name, *choices, question=None):
    begin("Export…")
    program.wait_title("Export catalog")
    for choice in choices:
        program.click(choice)
    program.click("Next")
    program.find("Export")
    fill(outside, name)
    program.click("Export")
    if question:
        program.click(question)
    wait_for(lambda: program.places("The catalog has been exported"), "the end", 60)
    program.click("Finish")
    wait_for(lambda: "Export" not in program.title(), "the wizard to close")


def import_from(file):
    begin("Import…")
    program.wait_title("Import catalog")
    fill(outside / file)
    program.click("Import")
    restart("The catalog has been imported")


def restart(result=None):
    if result:
        wait_for(lambda: program.places(result), f"“{result}”", 60)
    program.click("Restart")
    return desktop.end_restarted(program)


def start(folder):
    program = desktop.start("MirellDesk", folder)
    program.row("IMG_004.jpg")
    program.wait_idle()
    return program


def expect(*path, found):
    """What the list shows of this rating or category."""
    program.menu("View", "Show only", *path)
    wait_for(lambda: not program.rows("IMG_004.jpg"), "the others to go")
    assert bool(program.rows(found[0])) == found[1], found
    program.menu("View", "Show only", "All")
    program.row("IMG_004.jpg")


def names(catalog):
    return {row["NAME"]: row["RATING"] for row in read_table(catalog, "Asset")}


with Desktop(sys.argv[1]) as desktop:
    pictures, outside = desktop.home / "Pictures/Summer", desktop.folder / "outside"
    make_pictures(pictures, 4)
    program = start(pictures)
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+4")
    program.click_row("IMG_003.jpg")
    program.menu("Edit", "Category", "Places")
    program.wait_idle()

    # Out: everything, and what is known of one picture.
    export("Gift", question="Create")
    assert (outside / "Gift.dbin").exists()
    known = names(outside / "Gift")
    assert known["IMG_001.jpg"] == 4 and "IMG_002.jpg" in known, known
    program.click_row("IMG_003.jpg")
    export("Part", "Only the selected files (1)")
    assert "IMG_003.jpg" in names(outside / "Part") and "IMG_001.jpg" not in names(outside / "Part")
    program.click_row("IMG_003.jpg")
    export("List", "Only the selected files (1)", "As a text file with")
    text = (outside / "List.txt").read_bytes()
    (outside / "marked.xml").write_bytes(b"\xff\xfe" + text)
    subprocess.run(["xmllint", "--noout", outside / "marked.xml"], check=True)
    assert "<AssetCategory>Places</AssetCategory>" in text.decode("utf-16-le")

    # Another catalog knows nothing of this, until it is told.
    begin("New…")
    program.wait_title("New catalog")
    program.type("Club")
    program.click("Create")
    program.click("Switch")
    desktop.end_restarted(program)
    program = start(pictures)
    expect("Rating", "4 stars", found=("IMG_001.jpg", False))
    import_from("List.txt")
    program = start(pictures)
    expect("Category", "Places", found=("IMG_003.jpg", True))
    import_from("Gift.dbin")
    program = start(pictures)
    expect("Rating", "4 stars", found=("IMG_001.jpg", True))

    # A file goes, and the folder gets another name; what was said stays.
    program.close()
    (pictures / "IMG_002.jpg").unlink()
    moved = pictures.with_name("Holidays")
    pictures.rename(moved)
    program = desktop.start("MirellDesk", desktop.home)
    program.wait_idle()
    begin("Folders…")
    program.wait_title("Folders in the catalog")
    program.click_row("Summer")
    program.click("New location…")
    program.wait_title("Choose the new location")
    program.type(moved)
    program.keys("Return")
    program.wait_title("Folders in the catalog")
    wait_for(lambda: program.rows("Holidays"), "the folder's new name")
    restart()
    program = start(moved)
    expect("Rating", "4 stars", found=("IMG_001.jpg", True))
    begin("Check and optimise…")
    program.wait_title("Check and optimise catalog")
    program.click("Next")
    remove = "Remove them from the catalog, with their ratings, keywords and categories"
    wait_for(lambda: program.places(remove), "the list")
    program.click(remove)
    program.click("Next")
    desktop.start_again("MirellDesk", moved)  # what a later start asks for isn't lost with the restart
    assert str(moved) in restart("The catalog has been checked")
    catalogs = desktop.home / ".local/share/Orv Systems/Catalogs/250Hemlar"
    assert "IMG_002.jpg" not in names(catalogs / "Club") and names(catalogs / "Club")["IMG_001.jpg"] == 4

    # Back to the first one, from the list of recent ones.
    program = start(moved)
    program.menu("Tools", "Catalog", "Recent")
    program.click_at(wait_for(lambda: [place for item in program.menu_items() if "Default.dbin" in item["text"] for place in program.places(item["text"])],
                              "the first catalog in the list")[0])
    desktop.end_restarted(program)
    program = start(moved)
    expect("Rating", "4 stars", found=("IMG_001.jpg", True))
