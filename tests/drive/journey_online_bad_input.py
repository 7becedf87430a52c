"""A service that is full, refuses, cuts what it sends, answers nonsense or nothing, or isn't trusted any more, and a damaged list of
transfers: each time the person reads which file it is about and why, and nothing is lost on either side."""
import shutil
import sys

from drive import Desktop, contents, make_pictures, wait_for
from online import OnlineService, kept, open_online, sign_in, wait_page
from service import make_certificate

MANAGE = 29219

with Desktop(sys.argv[1]) as desktop, OnlineService(desktop.folder / "service") as service:
    desktop.env["QTWEBENGINE_DISABLE_SANDBOX"] = "1"  # tests may run as root
    service.tell(desktop)
    pictures = desktop.home / "Pictures"
    back = pictures / "Back"
    make_pictures(pictures, 2)
    back.mkdir()

    def start():
        program = desktop.start("MirellDesk", pictures)
        program.wait_idle()
        open_online(program)
        wait_page(service, "clientpage_signin", service.get()["requests"].count("SignIn") + 1)
        program.wait_idle()
        sign_in(program)
        wait_for(lambda: program.places("ann"), "the name of the account")
        return program

    def paste(name, source, open_target):
        source()
        program.click_row(name)
        program.keys("ctrl+c")
        open_target()
        program.wait_idle()
        program.keys("ctrl+v")

    def to_pictures():
        program.click_row("Pictures")
        program.row("Back")
        program.wait_idle()

    def to_back():
        to_pictures()
        program.click_row("Back", double=True)
        program.wait_title("Back")

    def to_storage():
        program.click_row("ann")
        program.wait_title("ann")
        program.wait_idle()

    def read_message(text):
        """All but its first sentence."""
        wait_for(lambda: program.places(text), f"a message “{text}”", 90)
        program.click("OK")

    again = "Try again in the list of transfers.\n\nIMG_001.jpg: "
    program = start()
    program.click(MANAGE)
    program.wait_title("Pictures")
    service.set(account={"space": 1000})
    paste("IMG_001.jpg", to_pictures, to_storage)
    read_message(again + "Refused by the online storage. It may be full.")
    assert not program.rows("IMG_001.jpg"), "what isn't there isn't shown"
    service.set(account={"space": 1 << 30})
    paste("IMG_001.jpg", to_pictures, to_storage)
    program.row("IMG_001.jpg")
    wait_for(lambda: kept(service) == ["IMG_001.jpg"], "the end of the upload", 60)

    # A download that never is whole leaves no file.
    service.set(shorten=["DownloadBlock"])
    paste("IMG_001.jpg", to_storage, to_back)
    read_message(again + "It broke off on its way several times.")
    assert contents(back) == {}
    service.set(shorten=[])

    # Nonsense in place of a listing: people go on seeing what they saw.
    to_storage()
    service.set(garble=["GetAssetsAndSubFolders"])
    program.keys("F5")
    program.wait_idle()
    program.row("IMG_001.jpg")
    service.set(garble=[], refuse=["DeleteMultiOnlineAssets"])
    program.click_row("IMG_001.jpg")
    program.keys("Delete")
    program.click("Delete for ever")
    program.find("“localhost” refused this.")
    program.click("Cancel")
    program.row("IMG_001.jpg")

    # One that says nothing, one whose certificate isn't trusted any more, and one that isn't there: people read it within seconds, and it
    # goes on by itself.
    def wait_notices(*sentences):
        for sentence in sentences:
            wait_for(lambda: any(sentence in window["notice"] for window in program.windows()), sentence, 60)
    for leave, told, come_back, then in (
            (service.pause, ["isn't answering", "can't be reached"], service.resume, "answers again"),
            (lambda: shutil.copy(make_certificate(desktop.folder)[0], service.trusted), ["can't prove who it is"],
             lambda: shutil.copy(service.certificate, service.trusted), "answers again"),
            (service.stop, ["can't be reached"], service.start, "You were signed out")):  # the new one knows nobody
        leave()
        program.keys("F5")
        wait_notices(*told)
        program.row("IMG_001.jpg")
        come_back()
        wait_notices(then)
    program.close()

    # A list of transfers that somebody has damaged is put aside, and said.
    queue, = desktop.home.rglob("UploadTransferQueue*.dat")
    queue.write_bytes(queue.read_bytes()[:-3])
    program = start()
    read_message(f"It was put aside as “{queue.name}.damaged”.")
    assert queue.with_name(queue.name + ".damaged").exists()
    program.close()
