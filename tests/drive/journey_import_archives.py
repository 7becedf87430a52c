"""Archives are folders: browsed, viewed, searched, copied from and extracted; ZIP files are changed, too, and made."""
import os
import shutil
import subprocess
import sys
import zipfile

import archives
from drive import Desktop, copy_photos, make_pictures, wait_for


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/archives-{name}.png")


def write_zip(path, files):
    """By the names that they get."""
    with zipfile.ZipFile(path, "w") as archive:
        for name, file in files.items():
            archive.write(file, name)
    return path


def names(path):
    with zipfile.ZipFile(path) as archive:
        assert archive.testzip() is None
        return {name for name in archive.namelist() if not name.endswith("/")}


def names_of_secret(path):
    with zipfile.ZipFile(path) as archive:
        return archive.namelist()


def enter(program, row, title=None):
    program.click_row(row, double=True)
    program.wait_title(title or row)
    program.wait_idle()


def up(program, title):
    program.keys("alt+Up")
    program.wait_title(title)
    program.wait_idle()


with Desktop(sys.argv[1]) as desktop:
    pictures, plain = desktop.home / "Pictures", desktop.folder / "plain"
    pictures.mkdir()
    shots = make_pictures(plain, 6)
    photo = copy_photos(plain, "photo.jpg")[0]
    inner = write_zip(plain / "inner.zip", {"old/deep.jpg": shots[0]})
    trip = write_zip(pictures / "trip.zip", {"a.jpg": shots[1], "a.xmp": inner, "rome/b.jpg": shots[2], "rome/photo.jpg": photo,
                                             "more/inner.zip": inner, "../../escape.jpg": shots[3]})
    archives.write_rar(pictures / "kind.rar", shots[:2])
    archives.write_lha(pictures / "kind.lzh", shots[:2])
    archives.write_cab(pictures / "kind.cab", shots[:2])
    subprocess.run(["tar", "-C", plain, "-czf", pictures / "kind.tar.gz", shots[0].name, shots[1].name], check=True)
    subprocess.run(["bsdtar", "-C", plain, "--format=7zip", "-cf", pictures / "kind.7z", shots[0].name, shots[1].name], check=True)
    write_zip(pictures / "secret.zip", {})
    make_pictures(pictures / "2024.05.12 Siena", 1)
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()

    # All kinds, and one in the other.
    for kind in ("kind.rar", "kind.lzh", "kind.cab", "kind.tar.gz", "kind.7z"):
        enter(program, kind)
        program.row("IMG_002.jpg")
        up(program, "Pictures")
    enter(program, "trip.zip")
    program.row("escape.jpg")
    shot("zip")
    enter(program, "rome")
    shot("photo")
    program.click_row("photo.jpg", double=True)
    program.wait_title("photo.jpg")
    program.wait_idle()
    shot("view")
    program.keys("Escape")
    program.wait_title("rome")
    up(program, "trip.zip")
    enter(program, "more")
    enter(program, "inner.zip")
    enter(program, "old")
    program.click_row("deep.jpg", double=True)
    program.wait_title("deep.jpg")
    program.keys("Escape")
    for folder in ("inner.zip", "more", "trip.zip"):
        up(program, folder)

    # A folder, another name, more pictures, fewer: the archive is whole at each moment.
    program.keys("ctrl+shift+n")
    program.wait_focus("CLabelEdit")
    program.type("best")
    program.keys("Return")
    wait_for(lambda: "best/" in zipfile.ZipFile(trip).namelist(), "the new folder")
    program.wait_idle()
    program.click_row("escape.jpg")
    program.keys("F2")
    program.wait_focus("CLabelEdit")
    program.keys("ctrl+a")
    program.type("home.jpg")
    program.keys("Return")
    wait_for(lambda: "home.jpg" in names(trip), "the new name")
    program.wait_idle()
    program.click_row("home.jpg")
    program.keys("Delete")
    program.click("Delete")
    program.click("Delete for ever")
    wait_for(lambda: "home.jpg" not in names(trip), "the archive without the picture")
    up(program, "Pictures")
    shutil.copy(shots[4], pictures / "new.jpg")
    program.click_row("new.jpg")
    program.keys("ctrl+c")
    enter(program, "trip.zip")
    program.keys("ctrl+v")
    wait_for(lambda: "new.jpg" in names(trip), "the picture in the archive")
    program.row("new.jpg")
    program.wait_idle()
    shutil.copy(shots[3], pictures / "new.jpg")
    program.keys("ctrl+v")
    program.click("Replace")  # which says that there is no trash: it is the only question
    wait_for(lambda: zipfile.ZipFile(trip).read("new.jpg") == shots[3].read_bytes(), "the other picture in the archive")
    program.wait_idle()
    shot("changed")

    # Dropped on an archive, pictures are copied into it.
    up(program, "Pictures")
    program.drag(program.row("new.jpg"), program.row("secret.zip"), lambda: names(pictures / "secret.zip") == {"new.jpg"})
    program.wait_idle()
    shutil.copy(shots[5], pictures / "typed.jpg")
    program.click_row("typed.jpg")
    program.keys("alt+m")
    program.wait_title("Move to folder")
    program.type(pictures / "secret.zip")
    program.keys("Return")
    wait_for(lambda: names(pictures / "secret.zip") == {"new.jpg", "typed.jpg"}, "the archive that was typed")
    wait_for(lambda: not program.rows("typed.jpg"), "the list without the picture")
    program.wait_idle()
    (pictures / "secret.zip").unlink()
    wait_for(lambda: not program.rows("secret.zip"), "the list without the archive") # else the rows move under a double click
    program.wait_idle()
    enter(program, "trip.zip")

    # Out of it, alone and all.
    program.click_row("new.jpg")
    program.keys("alt+c")
    program.wait_title("Copy to folder")
    program.type("~/Out")
    program.keys("Return")
    program.click("Create")
    copied = desktop.home / "Out/new.jpg"
    wait_for(copied.exists, "the copy")
    assert copied.read_bytes() == shots[3].read_bytes()
    wait_for(lambda: len(program.windows()) == 1, "the windows of the copy to close")
    up(program, "Pictures")
    program.click_row("trip.zip")
    program.menu("File", "Extract to folder…")
    program.wait_title("Extract files")
    program.type("~/All")
    program.keys("Return")
    program.click("Create")
    everything = desktop.home / "All"
    wait_for(lambda: {p.relative_to(everything).as_posix() for p in everything.rglob("*") if p.is_file()} == names(trip),
             "all that was extracted")
    program.wait_idle()
    assert (everything / "rome/photo.jpg").read_bytes() == photo.read_bytes()

    # A new one has the whole name of its folder.
    wait_for(lambda: len(program.windows()) == 1, "the dialogs to go")
    program.click_row("2024.05.12 Siena")
    program.menu("File", "Create ZIP archive…")
    program.wait_title("Create a ZIP archive")
    program.keys("Return")
    wait_for((pictures / "2024.05.12 Siena.zip").exists, "the archive of the folder")
    program.row("2024.05.12 Siena.zip")  # the others move when it comes

    # One with a password, which other programs read, and which asks for it.
    wait_for(lambda: len(program.windows()) == 1, "the dialogs to go")
    program.click_row("new.jpg")
    program.menu("File", "Create ZIP archive…")
    program.wait_title("Create a ZIP archive")
    program.keys("ctrl+a")
    program.type("secret")
    shot("create")
    program.click("Password")
    program.type("sesame")
    program.keys("Tab")
    program.type("sesame")
    program.keys("Return")
    secret = pictures / "secret.zip"
    wait_for(lambda: secret.exists() and names_of_secret(secret) == ["new.jpg"], "the new archive")
    program.close()
    subprocess.run(["7zz", "t", "-psesame", secret], check=True, stdout=subprocess.DEVNULL)
    subprocess.run(["7zz", "a", "-psesame", "-mem=AES256", pictures / "theirs.zip", shots[5]], check=True, stdout=subprocess.DEVNULL)
    program = desktop.start("MirellDesk", pictures)
    program.wait_idle()
    program.click_row("secret.zip", double=True)
    program.wait_title("Password of an archive")
    shot("password")
    program.type("sesame")
    program.keys("Return")
    program.wait_title("secret.zip")
    program.wait_idle()
    program.click_row("new.jpg", double=True)
    program.wait_title("new.jpg")
    program.wait_idle()
    shot("secret")
    program.keys("Escape")
    program.wait_title("secret.zip")
    up(program, "Pictures")

    # One that another program has made: whoever didn't know its password is asked again, and its pictures are there as
    # soon as the password is.
    program.click_row("theirs.zip", double=True)
    program.wait_title("Password of an archive")
    program.keys("Escape")
    program.wait_title("theirs.zip")
    program.wait_idle()
    program.keys("F5")
    program.wait_title("Password of an archive")
    program.type("sesame")
    program.keys("Return")
    program.wait_title("theirs.zip")

    def has_colours():
        place = program.row(shots[5].name)
        colour = bytes.fromhex(desktop.colour_at(place["x"], place["y"] - 10)[1:])
        return max(colour) - min(colour) > 30
    wait_for(has_colours, "the thumbnail")
    program.close()
