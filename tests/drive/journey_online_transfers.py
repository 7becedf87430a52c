"""From Manage to the online storage and back, by copy and paste: a folder with odd names goes up; the program is killed amid a film,
offers it again and sends only what was missing; what comes down is
the same, a picture goes up out of a ZIP archive, the last window asks before it takes an upload along, and a service that
refuses is told."""
import subprocess
import sys
import time
import zipfile

from drive import Desktop, contents, copy_photos, wait_for
from online import OnlineService, kept, open_online, sign_in, wait_page

MANAGE = 29219


def count(service, operation):
    return service.get()["requests"].count(operation)


with Desktop(sys.argv[1]) as desktop, OnlineService(desktop.folder / "service") as service:
    desktop.env["QTWEBENGINE_DISABLE_SANDBOX"] = "1"  # tests may run as root
    service.tell(desktop)
    pictures = desktop.home / "Pictures"
    trip, back = pictures / "Trip & Säge", pictures / "Back"
    copy_photos(trip, "lake & boat.jpg", "день.jpg")
    back.mkdir()

    def start():
        program = desktop.start("MirellDesk", pictures)
        program.wait_idle()
        open_online(program)
        pages = count(service, "SignIn")
        wait_page(service, "clientpage_signin", pages + 1)
        program.wait_idle()
        sign_in(program)
        wait_for(lambda: program.places("ann"), "the name of the account")
        return program

    program = start()
    program.click(MANAGE)
    program.wait_title("Pictures")
    program.click_row(trip.name)
    program.keys("ctrl+c")
    program.click_row("ann")  # in the folder tree
    program.wait_idle()
    program.keys("ctrl+v")
    wait_for(lambda: len(kept(service)) == 2, "two pictures at the service", 60)
    assert kept(service) == [f"{trip.name}/lake & boat.jpg", f"{trip.name}/день.jpg"], kept(service)
    program.row(trip.name)

    # A film, and the program is killed: what the service has already isn't sent again.
    film = pictures / "film.mp4"
    subprocess.run(["ffmpeg", "-loglevel", "error", "-f", "lavfi", "-i", "testsrc2=size=640x360:rate=25", "-t", "20", "-b:v", "4M", film], check=True)
    blocks = film.stat().st_size // 65536
    service.set(delay=0.1)
    before = count(service, "UploadBlock")
    program.click_row("Pictures")
    program.click_row(film.name)
    program.keys("ctrl+c")
    program.click_row("ann")
    program.wait_idle()
    program.keys("ctrl+v")
    wait_for(lambda: count(service, "UploadBlock") > before + 20, "a part of the film", 60)
    service.set(delay=1)  # else all of it may have arrived before the program is killed
    time.sleep(4)  # the list of transfers is kept every few seconds
    program.kill()
    service.set(delay=0)
    program = start()
    program.click(MANAGE)
    program.click("Resume")  # it is offered wherever people are
    wait_for(lambda: len(kept(service)) == 3, "the film", 60)
    sent = count(service, "UploadBlock") - before
    assert sent < blocks * 1.5 + 20, f"{sent} blocks of a film of {blocks}"

    # And all of it comes back the same.
    program.click_row("ann")
    program.row(film.name)
    program.wait_idle()
    program.click_row(trip.name)
    program.keys("ctrl+a", "ctrl+c")
    program.click_row("Pictures")
    program.click_row("Back", double=True)
    program.wait_title("Back")
    program.wait_idle()
    program.keys("ctrl+v")
    wait_for(lambda: len(contents(back)) == 3, "three files here", 60)
    went = {f"{trip.name}/{name}": data for name, data in contents(trip).items()} | {film.name: film.read_bytes()}
    wait_for(lambda: contents(back) == went, "the same files")

    # Out of an archive. The catalog doesn't know online pictures: they get no stars.
    with zipfile.ZipFile(pictures / "pack.zip", "w") as pack:
        pack.write(trip / "день.jpg", "inner.jpg")
    program.click_row("Pictures")
    program.click_row("pack.zip", double=True)
    program.click_row("inner.jpg")
    program.keys("ctrl+c")
    program.click_row("ann")
    program.wait_idle()
    service.set(delay=0.5)
    program.keys("ctrl+v")
    wait_for(lambda: "CreateUpload" in service.get()["requests"][-9:], "the upload", 60)
    program.keys("ctrl+w")  # the only window
    program.wait_title("Pause transfers")
    program.keys("Escape")
    program.wait_title("MirellDesk")
    service.set(delay=0)
    wait_for(lambda: "inner.jpg" in kept(service), "the picture of the archive", 60)
    program.click_row("inner.jpg")
    program.menu("Edit", "Rating")
    assert not any(item["enabled"] for item in program.menu_items()), "stars for an online picture"
    program.keys("Escape", "Escape")

    # A service that refuses: the person reads it, and the picture stays.
    service.set(refuse=["DeleteMultiOnlineAssets"])
    program.click_row("ann")
    program.click_row(film.name)
    program.keys("Delete")
    program.click("Delete for ever")
    program.find("“localhost” refused this.")
    program.click("Cancel")
    program.row(film.name)

    # Who agrees to pause isn't asked again.
    program.click_row("Pictures")
    program.wait_title("Pictures")
    program.click_row(trip.name)
    program.keys("ctrl+c")
    program.click_row("ann")
    program.wait_idle()
    before = count(service, "CreateUpload")
    service.set(delay=1)
    program.keys("ctrl+v")
    wait_for(lambda: count(service, "CreateUpload") > before, "the upload", 60)
    program.keys("ctrl+w")
    program.wait_title("Pause transfers")
    program.click("Close")
    assert program.process.wait(60) == 0
    assert service.get()["problems"] == []
