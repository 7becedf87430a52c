"""What the journeys of the online storage share.

    with Desktop(sys.argv[1]) as desktop, OnlineService(desktop.folder / "service") as service:
        program = start_signed_in(desktop, service, pictures)
"""
import json
import subprocess
import sys
from pathlib import Path

from drive import wait_for

sys.path.insert(0, str(Path(__file__).parent.parent / "online_service"))
from client import OnlineService  # noqa: E402, F401

UNTRUSTED = "“localhost” can't prove who it is, so nothing was sent. Check the address. If the service is your own, name its " \
            "certificate in the options."


def start_keyring(desktop):
    subprocess.run(["gnome-keyring-daemon", "--unlock", "--components=secrets", "--daemonize"], input=b"lock", env=desktop.env,
                   check=True, stdout=subprocess.DEVNULL)


def open_online(program):
    program.click(29224)
    program.wait_title("Online")


def wait_page(service, request, times=1):
    """The page has been sent; a moment later it stands and has the keyboard."""
    wait_for(lambda: sum(request in each for each in service.get()["requests"]) >= times, request, 60)


def sign_in(program, password="correct horse", stays=False):
    """On the service's page, which is shown."""
    program.xdo("mousemove", 120, 173, "click", 1)  # the field for the name
    program.keys("ctrl+a")
    program.type("ann")
    program.keys("Tab", "ctrl+a")
    program.type(password)
    if stays:
        program.keys("Tab", "space", "shift+Tab")
    program.keys("Return")


def start_signed_in(desktop, service, *arguments):
    """With the online folders above those of this computer."""
    desktop.env["QTWEBENGINE_DISABLE_SANDBOX"] = "1"  # tests may run as root
    service.tell(desktop)
    program = desktop.start("MirellDesk", *arguments)
    program.wait_idle()
    open_online(program)
    wait_page(service, "clientpage_signin")
    program.wait_idle()
    sign_in(program)
    wait_for(lambda: program.places("ann"), "the name of the account")
    program.wait_idle()
    program.keys("F8")
    program.row("ann")
    return program


def kept(service):
    """Paths of the files that the service keeps for ann."""
    def walk(folder, above=""):
        yield from (above + name for name in folder["assets"])
        for name, inner in folder["folders"].items():
            if not name.startswith(".MirellDesk-arriving-"):
                yield from walk(inner, above + name + "/")
    storage = Path(service.certificate).with_name("storage.json")
    return sorted(walk(json.loads(storage.read_text())["accounts"]["ann"]["root"]))
