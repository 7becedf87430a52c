"""A photographer's week: from the card to the print, then the catalog is lost and comes back, and no original has changed."""
import hashlib
import os
import shutil
import subprocess
import sys
import threading
import time
from pathlib import Path

from drive import Desktop, contents, make_pictures, wait_for
from importing import wait_for_end
from map_servers import MapServer
from paper import Printer
from phone import File, Phone

TOOLS = Path(__file__).parents[2] / "tools"
PLAIN = 14  # pictures beside the nine that the story speaks of


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/{name}.png")


def fill_card(card):
    """Photographs of people, two camera files, one of them with its JPEG, and others."""
    faces = sorted((desktop.build / "test-data/faces").glob("*.jpg"))
    for picture in make_pictures(card, PLAIN, "PLAIN_{:04}.JPG", "600x400")[1:]:
        picture.rename(picture.with_stem(picture.stem + " from somebody who likes long names" * 3))
    for number, face in enumerate(faces[:5], 1):
        shutil.copy(face, card / f"IMG_{number:04}.JPG")
    for number in (6, 7):
        subprocess.run([TOOLS / "make-camera-file", faces[number - 5], card / f"IMG_{number:04}.DNG", "--size=900x600"], check=True)
    shutil.copy(faces[1], card / "IMG_0006.JPG")
    for place, path in enumerate(sorted(card.iterdir())):
        subprocess.run(["exiftool", "-q", "-overwrite_original", f"-DateTimeOriginal=2026:06:{10 + place // 4} 10:0{place % 4}:00",
                        "-GPSLatitude=", "-GPSLongitude=", path], check=True)


def digests(files):
    return {hashlib.sha1(data).hexdigest() for data in files}


def choose(*names):
    program.click_row(names[0])
    program.xdo("keydown", "ctrl")
    for name in names[1:]:
        program.click_row(name)
    program.xdo("keyup", "ctrl")
    program.wait_idle()


def import_card():
    desktop.start_again("MirellDesk", f"--detect={desktop.home / 'Card'}")
    program.click("Add keywords")
    program.wait_title("Add keywords")
    program.type("Wedding")
    program.keys("Return")
    program.wait_title("Import")
    program.click("Save preset")
    program.type("Weddings")
    program.keys("Return")
    program.wait_title("Import")
    program.wait_idle()
    shot("1-import")
    program.click("Import")
    wait_for_end(program)
    program.click("Show the new pictures")
    program.row("IMG_0001.JPG")


def cull():
    program.wait_idle()
    program.menu("Edit", "Next picture after marking")
    program.click_row("IMG_0001.JPG")
    for stars in "51423":
        program.keys(f"ctrl+{stars}")
        program.wait_idle()
    shot("2-cull")


def develop():
    program.click_row("IMG_0007.DNG")
    program.keys("ctrl+alt+d")
    program.find("900 × 600, RAW")
    program.find("Exposure")
    knob = sorted(program.places("Exposure"), key=lambda place: place["x"])[-2]  # between its caption and its number
    program.drag(knob, {"x": knob["x"] + 10, "y": knob["y"]}, lambda: program.places("Not saved"))
    program.wait_idle()
    shot("3-develop")
    program.click("Save")
    wait_for(lambda: not program.places("Develop settings"), "Manage")
    program.wait_idle()
    program.click_row("IMG_0007.DNG")
    program.keys("ctrl+shift+d")
    program.wait_title("Copy settings")
    program.keys("Return")
    program.wait_title("Pictures")
    choose("IMG_0006.DNG", "IMG_0005.JPG")
    program.keys("ctrl+shift+v")
    wait_for((pictures / "[Originals]/IMG_0005.JPG").exists, "the settings in the others")
    wait_for((pictures / "[Developed]/IMG_0006.DNG.jpg").exists, "the developed variant")
    program.wait_idle()


def name_people():
    quiet = 0
    while quiet < 20:  # the search for faces looks at one picture after the other
        quiet = 0 if program.places("FaceSearch") else quiet + 1
        time.sleep(0.1)
    program.click("29227")
    program.find("PeopleViews")
    program.keys("ctrl+2")
    program.click_row("Who is this?")
    program.wait_idle()
    program.keys("F2")
    program.wait_focus("CLabelEdit")
    program.type("Anna")
    program.keys("Return")
    program.wait_idle()
    shot("4-people")
    program.click("29219")
    program.wait_title("Pictures")


def retouch_and_play():
    program.click_row("IMG_0003.JPG")
    program.keys("ctrl+alt+e")
    program.wait_title("IMG_0003.JPG")
    program.wait_idle()
    program.menu("Tools", "Actions", "Record an action")
    program.find("Stop and save…")
    program.keys("ctrl+j")
    program.find("IMG_0003.JPG copy 1")
    program.menu("Layer", "New adjustment", "Black and white")
    program.find("Black and white 1")
    program.wait_idle()
    program.click("Stop and save…")
    program.wait_title("Save the action")
    program.type("Quiet")
    program.keys("Tab")
    program.type("Week")
    program.keys("Return")
    program.wait_title("IMG_0003.JPG")
    program.wait_idle()
    program.keys("ctrl+s")
    program.wait_title("Save")
    program.type("Retouched")
    program.keys("Return")
    program.wait_title("Retouched.orvc - ")  # not "Saving Retouched.orvc"
    shot("5-edit")
    program.keys("ctrl+w")
    program.wait_title("Pictures")
    program.row("Retouched.orvc")
    program.wait_idle()

    program.click_row("IMG_0001.JPG")
    program.keys("ctrl+a")
    program.wait_idle()
    before = set(pictures.glob("*.jpg"))
    program.menu("Tools", "Actions", "Week", "Quiet", "Run")
    shot("5-play")

    def are_selected():  # else they take the selection from the next
        made = [picture.stat().st_size for picture in pictures.glob("*.jpg") if picture not in before]
        return len(made) == PLAIN + 9 and program.places(f"{len(made)} selected ({sum(made) / 2**20:.1f} MB)")
    wait_for(are_selected, "all that the action has made", 120)
    program.wait_idle()


def place_on_map():
    choose("IMG_0006.DNG", "IMG_0007.DNG")  # their sidecars take it
    program.menu("View", "Panes", "Map")
    program.wait_idle()
    program.menu("Tools", "Metadata", "Places", "Place in the middle of the map")
    program.find("2 pictures have a new place")
    program.click("Save")
    wait_for(lambda: not program.places("2 pictures have a new place"), "the places in the files")
    program.wait_idle()
    shot("6-map")
    program.menu("View", "Panes", "Map")


def rename_and_export():
    choose("IMG_0006.DNG", "IMG_0006.JPG", "IMG_0007.DNG")
    program.keys("F2")
    program.wait_title("Rename 3 files")
    program.keys("ctrl+a")
    program.type("Dance ##")
    shot("7-rename")
    program.click("Rename")
    program.wait_title("Rename files")
    program.click("Close")
    program.row("Dance 01.DNG")
    program.wait_idle()
    choose("Dance 01.DNG", "IMG_0005.JPG")
    program.menu("File", "Export…")
    program.wait_title("Export 2 pictures")
    program.click("Save as new preset")
    program.wait_title("Save as new preset")
    program.type("For Ann")
    program.keys("Return")
    program.wait_title("Export 2 pictures")
    program.click("In a subfolder:")
    program.keys("Tab")
    program.type("For Ann")
    program.click("Save preset")
    program.click("Export")
    wait_for(lambda: len(contents(pictures / "For Ann")) == 2, "the exported pictures", 60)
    program.find("and 1 folder")  # they are selected: else they take the selection from the next
    program.wait_idle()


def print_and_publish():
    choose("IMG_0001.JPG", "IMG_0002.JPG", "Dance 01.DNG")
    program.keys("ctrl+p")
    program.wait_title("Print")
    program.click("Contact sheet")
    program.click("File names")
    program.wait_idle()
    shot("8-print")
    program.click("Print")
    words = subprocess.run(["pdftotext", printer.take(), "-"], capture_output=True, text=True).stdout
    assert "IMG_0001.JPG" in words and "Dance 01.DNG" in words, words
    program.wait_title("Pictures")

    album = desktop.home / "Album"
    program.menu("File", "Create", "Web album…")
    program.wait_title("Create a web album")
    program.click("Next")
    program.click("Album's folder")
    program.keys("ctrl+a")
    program.type(album)
    program.click("Next")
    program.wait_title("MirellDesk")  # the folder isn't there
    program.click("Create")
    program.wait_title("Create a web album")
    program.click("Create album")
    program.find("The album has been created.")
    shot("9-album")
    program.click("Finish")
    assert (album / "index.html").exists()


def receive():
    """Two pictures from a phone, as it says them."""
    tray = desktop.started_by(program, "MirellTray")
    program.menu("File", "Import", "From a phone by Wi-Fi…")
    program.click("Start receiving")
    picture = desktop.folder / "screen.png"

    def read_code():
        desktop.shot(picture)
        return desktop.run("zbarimg", "--quiet", "--raw", "-Sdisable", "-Sqrcode.enable", picture).strip()
    phone = Phone.from_link(wait_for(read_code, "a code that can be read"))
    answer = threading.Thread(target=lambda: tray.click("Receive"))
    answer.start()
    transfer = phone.begin(2)
    answer.join()
    for number, photo in enumerate(make_pictures(desktop.folder / "phone", 2, "phone{}.jpg"), 1):
        transfer.send(number, [File(photo)])
    transfer.end()

    def is_closed():  # the companion's notice may have the keyboard first
        program.keys("Escape")
        return len(program.windows()) == 1
    wait_for(is_closed, "the window with the code to close")
    program.click_row("IMG_0001.JPG")
    program.wait_title("Pictures")
    assert len(list(pictures.glob("*/phone?.jpg"))) == 2


def back_up_and_lose(backups):
    program.menu("Tools", "Back up…")
    program.wait_title("Back up catalog")
    program.click("Next")
    program.click("Also save the files")
    program.click("Next")
    program.click("Browse…")
    program.wait_title("Choose the backup folder")
    program.type(backups)
    program.keys("Return")
    program.wait_title("Back up catalog")
    program.click("Next")
    wait_for(lambda: any("free" in place["text"] for place in program.places("Size")), "the size")
    program.click("Back up")
    wait_for(lambda: program.places("The backup is finished"), "the backup", 60)
    program.click("Finish")
    program.wait_title("Pictures")
    program.close()
    shutil.rmtree(desktop.home / ".local/share/Orv Systems/Catalogs")


def restore(backups):
    program.wait_idle()
    program.menu("Tools", "Restore…")
    program.wait_title("Restore catalog")
    program.click("Look in another folder…")
    program.wait_title("Choose the backup folder")
    program.type(backups)
    program.keys("Return")
    program.wait_title("Restore catalog")
    program.find("Restore")
    shot("10-restore")
    program.click("Restore")
    program.wait_title("MirellDesk")
    program.click("Restore")
    program.click("Restart")
    desktop.end_restarted(program)


def find_again():
    def wait_list(shown, hidden):
        wait_for(lambda: program.rows(shown) and not program.rows(hidden), f"a list with {shown}, without {hidden}")
        program.wait_idle()

    program.click("Catalog")
    program.click_row("Anna")
    program.wait_title("Anna")
    wait_list("IMG_0002.JPG", "PLAIN_0001.JPG")
    program.keys("alt+Left")
    program.keys("ctrl+e")
    program.type("wedding -phone")
    program.keys("Return")
    wait_list("PLAIN_0001.JPG", "phone1.jpg")
    program.keys("alt+Left")
    program.menu("View", "Calendar", "Months")
    program.click_row("11 June 2026")
    wait_list("IMG_0005.JPG", "IMG_0001.JPG")
    program.menu("View", "Calendar", "Months")
    program.menu("View", "Panes", "Map")
    shot("11-found")
    wait_for(lambda: any(place["class"] == "CGeoTagMap" for place in program.rows("Dance 02.DNG")), "its marker on the map")


server = MapServer()
with Desktop(sys.argv[1], locale="en_GB.UTF-8") as desktop, Printer(desktop.folder) as printer:
    desktop.env |= printer.env
    server.tell(desktop)
    card, pictures = desktop.home / "Card/DCIM/100", desktop.home / "Pictures"
    pictures.mkdir()
    fill_card(card)
    originals = digests(contents(card).values())
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    import_card()
    cull()
    develop()
    name_people()
    retouch_and_play()
    place_on_map()
    rename_and_export()
    print_and_publish()
    receive()
    backups = desktop.home / "Backups"
    backups.mkdir()
    back_up_and_lose(backups)
    program = desktop.start("MirellDesk", pictures)
    restore(backups)
    program = desktop.start("MirellDesk", pictures)
    program.row("IMG_0001.JPG")
    program.wait_idle()
    find_again()
    program.close()
    now = digests(contents(pictures).values())
    assert originals <= now, len(originals - now)
