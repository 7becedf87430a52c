"""Browses the online storage beside the folders of this computer: new folders, uploads by button, key and mouse, a preview,
new names, one that the service refuses, copies, a public link, a pair of folders that is kept the same, downloads
with the same bytes, sharing, deleting, and signing out."""
import json
import os
import subprocess
import sys

from drive import Desktop, copy_photos, make_pictures, wait_for
from drives import have_own_mounts
from online import OnlineService, open_online, start_signed_in


def shot(name):
    if folder := os.environ.get("SHOTS"):
        program.wait_idle()
        desktop.shot(f"{folder}/{name}.png")


def stored(*names):
    """The names of what the service has in this folder: its subfolders and its files."""
    folder = json.loads((desktop.folder / "service/storage.json").read_text())["accounts"]["ann"]["root"]
    for name in names:
        folder = folder["folders"].get(name, {"folders": {}, "assets": {}})
    return sorted(folder["folders"]) + sorted(folder["assets"])


def online(text):
    """Where this stands in the online list, which is the upper one."""
    return wait_for(lambda: min((row for row in program.rows(text) if row["name"] == "FileList" and row["y"] < 480),
                                key=lambda row: row["y"], default=None), f"“{text}” online", 60)


def local(text):
    return wait_for(lambda: next((row for row in program.rows(text) if row["name"] == "FileList" and row["y"] > 520), None), text)


def wait_stored(*names, within=()):
    wait_for(lambda: stored(*within) == list(names), f"{names} in {within}", 60)


have_own_mounts()
with Desktop(sys.argv[1], locale="en_GB.UTF-8") as desktop, OnlineService(desktop.folder / "service") as service:
    pictures, back = desktop.home / "Pictures", desktop.home / "Pictures/Back"
    make_pictures(pictures, 3)
    photo = copy_photos(pictures, "Zoë & Jürgen 東京.jpg")[0]
    back.mkdir()
    program = start_signed_in(desktop, service, pictures)
    shot("online-empty")

    # A folder, and pictures into it: by the button between the halves, by the clipboard, by the mouse.
    program.keys("ctrl+shift+n")
    program.wait_focus("CLabelEdit")
    program.type("Trip")
    program.keys("Return")
    wait_stored("Trip")
    online("Trip")
    program.keys("Return")
    wait_for(lambda: not any(row["name"] == "FileList" for row in program.rows("Trip")), "the inside of the folder")
    program.click("OnlineUploadType")
    program.keys("Home", "Return")  # the originals themselves
    program.click_at(local("IMG_001.jpg"))
    program.click(22078)
    wait_stored("IMG_001.jpg", within=["Trip"])
    program.click_at(local(photo.name))
    program.keys("ctrl+c")
    program.click_at(online("IMG_001.jpg"))
    program.keys("ctrl+v")
    wait_stored("IMG_001.jpg", photo.name, within=["Trip"])
    program.drag(local("IMG_002.jpg"), online("IMG_001.jpg"), lambda: "IMG_002.jpg" in stored("Trip"))
    online("IMG_002.jpg")
    shot("online-folder")

    # While the online list has the keyboard, too, the buttons above the local one are about that.
    program.click_at(online("IMG_001.jpg"))
    for view, is_column in (("Details", True), ("Thumbnails", False)):
        program.click_at(next(button for button in program.places(view) if button["y"] > 500))
        wait_for(lambda: (local("IMG_001.jpg")["x"] == local("IMG_002.jpg")["x"]) == is_column, view)

    # A large preview, and names: the service may refuse one.
    program.click_at(online(photo.name))
    program.keys("Return")
    program.wait_title("Jürgen")
    shot("online-preview")
    program.keys("Escape")
    program.wait_title("Online")
    program.click_at(online("IMG_001.jpg"))
    service.set(refuse=["RenameOnlineAsset"])
    program.keys("F2")
    program.wait_focus("CLabelEdit")
    program.type("sunrise")
    program.keys("Return")
    program.click("Cancel")  # instead of another try
    assert "IMG_001.jpg" in stored("Trip")
    service.set(refuse=[])
    program.click_at(online("IMG_001.jpg"))
    program.keys("F2")
    program.wait_focus("CLabelEdit")
    program.type("sunrise")
    program.keys("Return")
    wait_stored("IMG_002.jpg", photo.name, "sunrise.jpg", within=["Trip"])

    # Into another folder that is made on the way. People know the storage by the account's name.
    program.click_at(online("IMG_002.jpg"))
    program.keys("alt+m")
    program.wait_title("Move to folder")
    program.keys("ctrl+a")
    program.type("ann/Trip/Later")
    program.keys("Return")
    program.click("Create")
    wait_stored("IMG_002.jpg", within=["Trip", "Later"])
    program.wait_title("Online")

    # From there to this computer, with every byte.
    program.click_at(local("Back"), double=True)
    wait_for(lambda: not program.rows("IMG_003.jpg"), "the empty folder")
    program.click_at(online(photo.name))
    program.click(22072)
    wait_for((back / photo.name).exists, "the download", 60)
    assert (back / photo.name).read_bytes() == photo.read_bytes()
    local(photo.name)

    # A copy in another folder, made by keys alone; then the folder is made public.
    program.click_at(online("sunrise.jpg"))
    program.keys("ctrl+c", "BackSpace")
    online("Trip")
    program.keys("ctrl+shift+n")
    program.wait_focus("CLabelEdit")
    program.type("Best")
    program.keys("Return")
    wait_stored("Best", "Trip")
    online("Best")
    program.keys("Return")
    wait_for(lambda: not any(row["name"] == "FileList" for row in program.rows("Best")), "the inside of the folder")
    program.keys("ctrl+v")
    wait_stored("sunrise.jpg", within=["Best"])

    # What was cut is moved once: a second time, there is nothing to paste.
    program.click_at(online("sunrise.jpg"))
    program.keys("ctrl+x", "BackSpace")
    online("Best")
    program.keys("ctrl+v")
    wait_stored("Best", "Trip", "sunrise.jpg")
    wait_for(lambda: not desktop.run("xclip", "-o", "-selection", "clipboard", "-t", "text/uri-list"), "an empty clipboard")
    program.click_at(online("Best"), button=3)
    program.click("Make public")
    wait_for(lambda: json.loads((desktop.folder / "service/storage.json").read_text())["accounts"]["ann"]["root"]["folders"]["Best"]["access"] == 1,
             "the public folder")
    program.wait_idle()
    program.click_at(online("Best"), button=3)
    program.find("Make private")
    shot("online-menu")
    program.click("Copy public link")
    wait_for(lambda: "folders_public" in desktop.run("xclip", "-o", "-selection", "clipboard"), "the link")

    # A folder here and one there that are kept the same: the second run sends nothing.
    program.click("Synchronised folders…")
    program.click("Add…")
    program.click("SyncLocalFolder")
    program.type(str(back))
    program.keys("Tab", "Tab", "ctrl+a")
    program.type("Kept")
    program.click("Add")
    program.find("Synchronise now")  # it is selected
    shot("online-pairs")
    for run in range(2):
        requests = service.get()["requests"]
        uploads = requests.count("UploadBlock")
        program.click("Synchronise now")
        wait_for(lambda: len(service.get()["requests"]) > len(requests), "the beginning")
        wait_stored(photo.name, within=["Kept"])
        wait_for(lambda: program.find("Synchronise now"), "the end of it", 60)
    assert service.get()["requests"].count("UploadBlock") == uploads, "nothing has changed"

    # The folder of a usual disk that is away isn't one that was emptied.
    (back / photo.name).unlink()
    table = desktop.folder / "fstab"
    table.write_text(f"LABEL=Archive {back} ext4 defaults 0 2\n")
    subprocess.run(["mount", "--bind", table, "/etc/fstab"], check=True)
    program.click("Synchronise now")
    program.find(f"“{back}” lies on a drive that isn't connected.")
    program.keys("Return")
    program.find("Synchronise now")
    assert not list(back.iterdir())
    program.keys("Escape")

    # Sharing, deleting, and the end.
    program.click_at(online("Best"), button=3)
    program.click("Share…")
    program.wait_title("Share")
    wait_for(lambda: any("share_folder" in request for request in service.get()["requests"]), "the page")
    program.keys("Escape")
    program.wait_title("Online")
    program.drag(online("Best"), online("Trip"), lambda: "Best" in stored("Trip"))
    wait_stored("Kept", "Trip", "sunrise.jpg")  # it was moved
    wait_for(lambda: not program.rows("Best"), "it gone from list and tree")
    program.click_at(online("Trip"))
    program.keys("Delete")
    program.find("Delete for ever")
    program.keys("Return")  # keeps it
    program.wait_title("Online")
    assert "Trip" in stored()
    program.keys("Delete")
    program.click("Delete for ever")
    wait_stored("Kept", "sunrise.jpg")

    # Manage has a pane for it, where people sign out, too.
    program.click("Manage")
    program.menu("View", "Panes", "Online folders")
    program.find("Sign out")
    shot("online-pane")
    program.click("Sign out")
    program.find("Sign in")
    open_online(program)
    wait_for(lambda: not program.places("ann"), "the name to go")
    program.close()
    assert service.get()["problems"] == []
