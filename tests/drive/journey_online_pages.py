"""Asks for an address and loads nothing before, refuses a certificate that nobody vouches for, signs in on the service's own
page with a wrong and the right password, stays signed in over a restart by the desktop's keyring, and signs out for good."""
import shutil
import subprocess
import sys
from pathlib import Path

from drive import Desktop, make_pictures, wait_for
from online import UNTRUSTED, OnlineService, open_online, sign_in, start_keyring, wait_page
from service import make_certificate

SETTINGS = r"User\Software\Orv Systems\Mirell Hemlar\250"


def maps(program):
    return Path(f"/proc/{program.process.pid}/maps").read_text()


with Desktop(sys.argv[1]) as desktop:
    desktop.env["QTWEBENGINE_DISABLE_SANDBOX"] = "1"  # tests may run as root
    start_keyring(desktop)
    pictures = desktop.home / "Pictures"
    make_pictures(pictures, 2)

    with OnlineService(desktop.folder / "service") as service:
        program = desktop.start("MirellDesk", pictures)
        program.wait_idle()
        open_online(program)
        program.find("OnlineAddress")
        loaded = maps(program)
        assert not any(library in loaded for library in ("WebEngine", "OnlineClient.so", "keychain")), "nothing before an address"

        program.type("two words")
        program.keys("Return")
        program.find("OK")
        program.keys("Return")
        program.click("OnlineAddress")
        program.keys("ctrl+a")
        program.type(service.address)
        program.keys("Return")
        program.find("Try again")  # nobody vouches for its certificate
        assert service.get()["requests"] == [], "nothing was sent"
        program.close()

        trusted = desktop.folder / "trusted.pem"
        shutil.copy(service.certificate, trusted)
        subprocess.run([desktop.build / "bin/regedit", "set", SETTINGS, "OnlineTrustedCertificate", "text", trusted],
                       env=desktop.env, check=True)
        program = desktop.start("MirellDesk", pictures)
        program.wait_idle()
        assert "WebEngine" not in maps(program), "an address alone loads nothing"
        open_online(program)
        wait_page(service, "clientpage_signin")
        program.wait_idle()
        sign_in(program, "wrong")
        program.find("OK")
        program.keys("Return")
        sign_in(program, "correct horse", stays=True)
        wait_for(lambda: program.places("ann"), "the name of the account")
        program.wait_idle()
        program.close()
        program = desktop.start("MirellDesk", pictures)
        open_online(program)
        wait_for(lambda: program.places("ann"), "the person who stays")

        program.click(29348)
        wait_for(lambda: not program.places("ann"), "the name to go")
        program.wait_idle()
        program.close()
        program = desktop.start("MirellDesk", pictures)
        open_online(program)
        wait_page(service, "clientpage_signin", 2)  # nobody stays any more
        program.wait_idle()

        # A page that takes its time: people read so, and then it is there.
        service.set(late=14)
        program.keys("F5")
        program.find("Try again")
        program.find("“localhost” isn't answering. Waiting…")
        wait_for(lambda: not program.places("Try again"), "the late page", 60)
        service.set(late=0)

        # Once nobody vouches for its certificate any more, its pages stay away, too: when the trusted file has another one,
        # and without that file. A form is sent once, or not at all.
        def distrust(*keys):
            program.wait_idle()
            shutil.copy(make_certificate(desktop.folder)[0], trusted)
            program.keys(*keys)
            program.find(UNTRUSTED)
            shutil.copy(service.certificate, trusted)
            wait_next("clientpage_signin", lambda: program.click("Try again"))

        def wait_next(page, go):
            pages = sum(page in request for request in service.get()["requests"])
            go()
            wait_page(service, page, pages + 1)
            program.wait_idle()

        def forget_password():
            program.xdo("mousemove", 120, 173, "click", 1)  # the field for the name
            wait_next("resetpassword", lambda: program.keys("Tab", "Tab", "Tab", "Tab", "Return"))
            program.type("ann")

        distrust("F5")
        forget_password()
        program.keys("Return")
        wait_page(service, "resetpassword?sent")
        distrust("Tab", "Return")  # a link
        forget_password()
        distrust("Return")
        assert service.get()["requests"].count("POST user=ann") == 1
        program.keys("alt+o")
        program.click("Trust only those of the system")
        program.click("Save")
        program.find("Try again")
        program.close()
        assert service.get()["problems"] == []
        assert "correct horse" not in "".join(file.read_text(errors="replace") for file in desktop.home.rglob("*") if file.is_file())
