"""Asks for an address and loads nothing before, refuses a certificate that nobody vouches for, signs in on the service's own
page with a wrong and the right password, stays signed in over a restart by the desktop's keyring, and signs out for good."""
import shutil
import subprocess
import sys
import time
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

        def count(part):
            return sum(part in request for request in service.get()["requests"])

        def press(x, y, *keys, until):
            """On a page, which may not stand yet."""
            def works():
                program.xdo("mousemove", x, y, "click", 1, *(["key", *keys] if keys else []))
                time.sleep(2)
                return until()
            wait_for(works, "what was pressed", 60)

        # A page that takes its time: people read so, and then it is there.
        service.set(late=14)
        pages = count("clientpage_signin")
        press(700, 500, "F5", until=lambda: count("clientpage_signin") > pages)
        program.find("Try again")
        program.find("“localhost” isn't answering. Waiting…")
        wait_for(lambda: not program.places("Try again"), "the late page", 60)
        service.set(late=0)

        def forget_password():
            pages = count("resetpassword")
            press(100, 324, until=lambda: count("resetpassword") > pages)

        # Once nobody vouches for its certificate any more, its pages stay away, too: when the trusted file has another one,
        # and without that file. A form is sent once, or not at all.
        def distrust(*what):
            program.wait_idle()
            shutil.copy(make_certificate(desktop.folder)[0], trusted)
            press(*what, until=lambda: program.places(UNTRUSTED))
            shutil.copy(service.certificate, trusted)
            pages = count("clientpage_signin")
            program.click("Try again")
            wait_page(service, "clientpage_signin", pages + 1)

        distrust(700, 500, "F5")
        forget_password()
        press(120, 173, "ctrl+a", "a", "n", "n", "Return", until=lambda: count("POST"))
        wait_page(service, "resetpassword?sent")
        distrust(50, 242)  # a link
        forget_password()
        distrust(120, 173, "b", "o", "b", "Return")
        assert [request for request in service.get()["requests"] if "POST user" in request] == ["POST user=ann"]

        # Nor do the page's scripts send anything then.
        program.wait_idle()
        passwords = count("POST /websignin")
        shutil.copy(make_certificate(desktop.folder)[0], trusted)
        sign_in(program)
        wait_for(lambda: program.places("OK") or program.places(UNTRUSTED), "the reason")
        if program.places("OK"):  # else another request had found out before
            program.click("OK")
        program.find(UNTRUSTED)
        shutil.copy(service.certificate, trusted)
        program.click("Try again")
        program.wait_idle()
        assert count("POST /websignin") == passwords
        program.keys("alt+o")
        program.click("Trust only those of the system")
        program.click("Save")
        program.find("Try again")
        program.close()
        assert service.get()["problems"] == []
        assert "correct horse" not in "".join(file.read_text(errors="replace") for file in desktop.home.rglob("*") if file.is_file())
