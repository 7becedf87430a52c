"""The private folder: made, filled, looked at, closed, opened again and emptied; without its password nothing is found."""
import os
import subprocess
import sys

from drive import Desktop, copy_photos, make_pictures, wait_for


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/private-{name}.png")


def found_below_home(*needles):
    """Also as texts of the catalog and the settings, which have two bytes a letter."""
    for path in desktop.home.rglob("*"):
        if path.is_file() and not path.is_symlink():
            data = path.read_bytes()
            for needle in needles:
                if needle in data:
                    yield f"{path}: {needle[:40]}"


def both(text):
    return text.encode(), text.encode("utf-16-le")


def choose(program, command):
    program.menu("File", "Private folder", command)


def is_offered(menu, command):
    program.menu(menu)
    offered = next(item for item in program.menu_items() if item["text"] == command)["enabled"]
    program.keys("Escape", "Escape")  # the menu, then the bar
    return offered


with Desktop(sys.argv[1]) as desktop:
    pictures = desktop.home / "Pictures"
    trip = pictures / "Honeymoon"
    photos = copy_photos(trip, "veil.jpg", "sunset.jpg")
    make_pictures(pictures, 2)
    bytes_of = {photo.name: photo.read_bytes() for photo in photos}
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()

    # It has been in use for everything that remembers pictures.
    favourites = desktop.home / ".local/share/Orv Systems/Favorites"
    program.click_row("Honeymoon")
    program.menu("File", "Add to favourites")
    wait_for((favourites / "Honeymoon").is_symlink, "the favourite folder")
    program.wait_idle()
    program.click_row("Honeymoon", double=True)
    program.wait_title("Honeymoon")
    program.click_row("veil.jpg")
    program.menu("File", "Add to favourites")
    program.click("Add")
    wait_for((favourites / "Best pictures/veil.jpg").is_symlink, "the favourite picture")
    program.wait_idle()
    program.click_row("veil.jpg")
    program.menu("Tools", "Find duplicates…")
    program.click("Between two lists")
    wait_for(lambda: len(program.places("Add a folder…")) == 2, "the second list")
    program.click_at(max(program.places("Add a folder…"), key=lambda place: place["y"]))
    program.wait_title("Add a folder")
    program.type(trip)
    program.keys("Return")
    program.wait_title("Find duplicates")
    program.click("Find")
    program.find("No duplicate pictures were found.")
    program.keys("Return")
    program.click("Cancel")
    program.wait_title("Honeymoon")
    program.menu("File", "Copy to folder…")
    program.wait_title("Copy to folder")
    program.keys("Return")
    wait_for((trip / "veil - copy.jpg").exists, "the copy")
    program.wait_idle()
    (trip / "veil - copy.jpg").unlink()
    program.keys("ctrl+a")
    program.menu("File", "Create", "Screen saver…")
    program.click("Save")
    wait_for((desktop.home / ".local/share/Orv Systems/torvel.data").exists, "the screen saver's list")
    program.wait_title("Honeymoon")
    program.keys("ctrl+a")
    program.menu("File", "Burn", "Add to the burn basket")
    wait_for(lambda: len(program.rows("veil.jpg")) == 2, "it in the burn basket, too")
    program.menu("View", "Up one level")
    program.wait_title("Pictures")
    program.wait_idle()

    # A folder is moved in; the first time, a password is made up.
    program.click_row("Honeymoon")
    choose(program, "Move to private folder…")
    program.click("Move")
    program.wait_title("Open the private folder")
    program.click("New private folder…")
    program.wait_title("New private folder")
    program.type("open sesame")
    program.keys("Tab")
    program.type("open sesame")
    shot("new")
    program.keys("Return")
    wait_for(lambda: not trip.exists(), "the folder to be moved", 60)
    program.wait_idle()

    # It is looked at like any other.
    program.menu("View", "Panes", "Private folder")
    program.find("Close")
    program.click("Go to the private folder") if program.places("Go to the private folder") else None
    program.click_row("Honeymoon")
    program.wait_title("Honeymoon")
    program.row("veil.jpg")
    program.wait_idle()
    shot("open")
    program.click_row("veil.jpg", double=True)
    program.wait_title("veil.jpg")
    program.wait_idle()
    assert not is_offered("View", "Use as background")  # its name would stay in the settings
    program.keys("Escape")
    program.wait_title("Honeymoon")
    assert not is_offered("File", "Add to favourites")

    # The dialog for copying doesn't keep where something was to go.
    program.click_row("veil.jpg")
    program.menu("File", "Copy to folder…")
    program.wait_title("Copy to folder")
    program.keys("Return")
    program.find("Keep both")
    program.click("Cancel")
    program.wait_title("Honeymoon")
    program.menu("File", "Burn", "Add to the burn basket")
    wait_for(lambda: len(program.rows("veil.jpg")) == 2, "it in the burn basket, too")

    # A pasted picture doesn't lie beside the locked ones for everybody to read, where no list shows it.
    private = desktop.home / ".local/share/Orv Systems/data/1"
    locked = sorted(private.iterdir())
    program.click_row("Private folder")
    program.wait_title("Private folder")
    desktop.started.append(subprocess.Popen(
        ["xclip", "-quiet", "-selection", "clipboard", "-t", "image/jpeg", pictures / "IMG_001.jpg"], env=desktop.env,
        stderr=subprocess.DEVNULL))
    wait_for(lambda: "image/jpeg" in desktop.run("xclip", "-o", "-selection", "clipboard", "-t", "TARGETS"), "the clipboard")
    program.keys("ctrl+v")
    program.wait_title("Save picture from clipboard")
    program.keys("Return")
    wait_for((pictures / "Clipboard.png").exists, "the pasted picture")
    assert sorted(private.iterdir()) == locked
    program.menu("File", "New picture…")
    program.find("New pictures can't be saved in this folder.")
    program.keys("Return")

    # The pane of the favourites doesn't take it.
    program.click("Favourites")
    group = program.row("Best pictures")
    program.drag_once(program.row("Honeymoon"), group | {"y": group["y"] + 100}, None)
    program.wait_idle()
    assert [path.name for path in favourites.rglob("*")] == ["Best pictures"]

    # Closed, it is nowhere.
    wait_for(lambda: "Honeymoon" not in desktop.run(desktop.build / "bin/regedit", "list"), "settings that tell where one is now")
    choose(program, "Close private folder")
    program.wait_idle()
    program.row("IMG_001.jpg")
    assert not program.rows("veil.jpg") and not program.rows("Honeymoon")
    shot("closed")
    names = *both("veil.jpg"), *both("Honeymoon")
    settings = b"".join(path.read_bytes() for path in desktop.home.rglob("Settings.db*"))
    assert not any(name in settings for name in names)  # a killed program would leave them so
    program.close()
    middle = {name: data[len(data) // 2:][:64] for name, data in bytes_of.items()}
    assert not list(found_below_home(*middle.values(), b"open sesame", *both("open sesame")[1:]))
    found = [hit for hit in found_below_home(*names) if "/Orv Systems/data/" not in hit]
    assert not found, found

    # Another password opens nothing, the right one all of it; it goes back to where it was.
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    choose(program, "Open private folder…")
    program.wait_title("Open the private folder")
    program.type("sesame")
    program.keys("Return")
    program.click("Try again")
    program.wait_title("Open the private folder")
    program.type("open sesame")
    program.keys("Return")
    program.wait_title("Private folder")
    program.click_row("Honeymoon")
    choose(program, "Restore from private folder…")
    program.wait_title("Move to folder")
    program.keys("Return")
    wait_for(lambda: trip.exists() and {p.name: p.read_bytes() for p in trip.iterdir() if p.suffix != ".tmp"} == bytes_of, "what was restored", 60)
    program.wait_idle()
    wait_for(lambda: not list(private.glob("[0-9]*.zip")), "an empty private folder")
    wait_for(lambda: not program.rows("Honeymoon"), "the pane without the folder")

    # View sends its picture there, too, and goes on with the next.
    program.keys("alt+Home")
    program.click_row("IMG_001.jpg", double=True)
    program.wait_title("IMG_001.jpg")
    program.menu("File", "Move to private folder…")
    program.click("Move")
    program.wait_title("IMG_002.jpg")
    wait_for(lambda: list(private.glob("[0-9]*.zip")) and not (pictures / "IMG_001.jpg").exists(), "the picture to be moved")
    program.close()

    # The session ended with the program open, so its next start makes the catalog forget the picture.
    assets = next(desktop.home.rglob("Asset.dbf"))
    assert b"IMG_001" in assets.read_bytes()
    program = desktop.start("MirellDesk", pictures)
    wait_for(lambda: b"IMG_001" not in assets.read_bytes(), "the catalog to forget the picture")
    program.wait_idle()
    program.row("IMG_002.jpg")
    program.close()

    # Alone, it makes the catalog forget the picture, too.
    program = desktop.start("MirellDesk", pictures / "IMG_002.jpg")
    program.wait_title("IMG_002.jpg")
    program.wait_idle()
    program.menu("File", "Move to private folder…")
    program.click("Move")
    program.wait_title("Open the private folder")
    program.type("open sesame")
    program.keys("Return")
    wait_for(lambda: not (pictures / "IMG_002.jpg").exists(), "the picture to be moved")
    program.wait_idle()
    program.keys("alt+F4")
    wait_for(lambda: program.process.poll() is not None, "the end of the program", 60)
    assert b"IMG_002" not in assets.read_bytes()

    # Many desktops end a session by taking the display away: the settings' file doesn't tell then what they held before.
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    log = next(desktop.home.rglob("Settings.db-wal"))
    assert log.stat().st_size > 0
    desktop.server.kill()
    wait_for(lambda: program.process.poll() is not None, "the end of the program")
    assert log.stat().st_size == 0
