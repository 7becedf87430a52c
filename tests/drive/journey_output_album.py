"""A web album in each style. In a browser its links and pictures work at any width, with and without scripts.

With SHOTS=folder it leaves pictures of the wizard and of the pages.
"""
import os
import subprocess
import sys
from urllib.parse import unquote, urlparse

from browser import Browser
from drive import Desktop, make_pictures, wait_for

SHOTS = os.environ.get("SHOTS")
STYLES = "Light table", "Dark wall", "Story", "Film strip"


def shot(name, page=None):
    if SHOTS:
        page.shot(f"{SHOTS}/{name}.png") if page else desktop.shot(f"{SHOTS}/{name}.png")


def look(page, where):
    """What the page leads to. All its pictures are there, and nothing lies beside it."""
    page.load_pictures()
    assert page.run("[...document.images].every(image => image.naturalWidth && image.alt !== null)"), where
    assert page.run("document.documentElement.scrollWidth <= innerWidth"), f"{where} scrolls sideways"
    return page.run("[...document.links].map(link => link.href.split('#')[0])")


def use(page, album, touch, name):
    """By hand, and the slide show by itself."""
    page.go(album / "pages/image/imagepage2.html")
    shot(name, page)
    page.key("ArrowRight")
    page.wait_page("imagepage3.html")
    if touch:
        page.swipe(100, 250, 200)
    else:
        page.key("ArrowLeft")
    page.wait_page("imagepage2.html")
    page.run("document.querySelector('.play').click()")
    shown = "document.querySelector('.show img.shown')?.src"
    first = page.wait_for(shown)
    page.wait_for(f"{shown} != '{first}'")
    page.key("Escape")
    page.wait_for("!document.querySelector('.show') && document.readyState == 'complete' && !location.href.includes('imagepage2')")
    number = page.run("document.querySelector('[data-picture]').dataset.picture")  # where it ended: on a busy machine it may have gone on
    page.key("Escape")
    page.wait_page(f"#p{number}")


def check(browser, style, album):
    """From page to page, until all have been seen."""
    for width, height, touch in ((360, 740, True), (1280, 800, False), (2560, 1440, False)):
        page = browser.open(album / "index.html", width, height, touch=touch)
        shot(f"{style}-{width}", page)
        title = f"{style} 2026"
        assert page.run("document.title").endswith(title), page.run("document.title")
        assert page.run("document.querySelector('h1:not(.unseen)').innerText") == title, style
        seen, ahead = set(), {page.run("location.href")}
        while ahead:
            address = ahead.pop()
            seen.add(address)
            if address.endswith(".html"):
                page.go(address)
                ahead |= set(look(page, address)) - seen
            else:
                file = unquote(urlparse(address).path)
                assert os.path.getsize(file) > 1000, file
        pages = {str(path) for path in album.rglob("*.html")}
        assert {unquote(urlparse(address).path) for address in seen if address.endswith(".html")} == pages, seen
        assert len(pages) >= 4 and any("fullsize" in address for address in seen), seen

        if width < 2000:
            use(page, album, touch, f"{style}-{width}-picture")
        page.listen()
        assert not page.faults and not page.outside, (page.faults, page.outside)
        page.close()
    plain = browser.open(album / "index.html", 1280, 800, scripts=False)
    assert not plain.run("document.querySelector('.play').offsetWidth"), "without scripts there is no slide show"
    plain.close()


with Desktop(sys.argv[1]) as desktop, Browser() as browser:
    folder, output = desktop.home / "Pictures/Trip", desktop.home / "Web #1 & 100%"
    first, second, third = make_pictures(folder, 3)
    output.mkdir()
    second = second.rename(folder / "50% “Meer” #1 & <b>.jpg")
    subprocess.run(["mogrify", "-resize", "3000x300!", third], check=True)
    # Held upright: its pixels lie on their side.
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-n", "-Orientation=6", first], check=True)
    subprocess.run(["ffmpeg", "-v", "error", "-f", "lavfi", "-i", "testsrc=duration=1", folder / "film.mp4"], check=True)
    opened = desktop.folder / "opened"
    opener = desktop.folder / "bin/xdg-open"
    opener.parent.mkdir()
    opener.write_text(f'#!/bin/sh\necho "$1" > {opened}\n')
    opener.chmod(0o755)
    desktop.env["PATH"] = f"{opener.parent}:{desktop.env['PATH']}"

    program = desktop.start("MirellDesk", folder)
    program.wait_idle()
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+a")
    for number, style in enumerate(STYLES):
        album = output / style
        program.menu("File", "Create", "Web album…")
        program.wait_title("Create a web album")
        program.click_row(style)
        shot(f"wizard-{number}")
        if number == 0:  # before anything is written
            program.click("Preview")
            page = wait_for(lambda: opened.exists() and opened.read_text().strip(), "the preview", 60)
            assert os.path.exists(page) and not any(output.iterdir()), page
        program.click("Next")
        program.click("Title")
        program.keys("ctrl+a")
        program.type(f"{style} 2026")
        program.click("Back")  # asks nothing about the folder
        program.click_row(style)
        program.click("Next")
        program.click("Album's folder")
        program.keys("ctrl+a")
        program.type(str(album))
        shot(f"wizard-{number}-texts")
        program.click("Next")
        program.wait_title("MirellDesk")  # the folder isn't there
        program.click("Create")
        program.wait_title("Create a web album")
        shot(f"wizard-{number}-pictures")
        program.click("Create album")
        program.find("The album has been created.")
        program.find("Some of the files were left out, because their format isn't supported.")  # the film
        shot(f"wizard-{number}-result")
        if number == 0:
            # Once more, in its place: not unasked, and the former one can be had back.
            before = (album / "index.html").read_bytes()
            program.click("Back")
            program.click("Create album")
            program.wait_title("MirellDesk")
            program.click("Replace")
            trashed = desktop.home / ".local/share/Trash/files/Former album/index.html"
            wait_for(trashed.exists, "the former album in the trash", 60)
            program.find("The album has been created.")
            assert trashed.read_bytes() == before
        program.click("Finish")
        assert sorted(path.name for path in album.iterdir()) == ["images", "index.html", "pages", "style"]
        check(browser, style, album)
    wait_for(lambda: not os.path.exists(page), "the preview to go with the wizard")

    # A picture that can't be read is named, and nothing is left behind.
    (folder / "broken.jpg").write_text("no picture")
    program.row("broken.jpg")
    program.click_row("IMG_001.jpg")
    program.keys("ctrl+a")
    program.menu("File", "Create", "Web album…")
    program.click("Create album")
    program.wait_title("MirellDesk")
    program.click("Replace")
    program.find("No album was created")
    shot("wizard-broken")
    program.click("Finish")
    assert sorted(path.name for path in album.iterdir()) == ["images", "index.html", "pages", "style"]
    program.menu("File", "Create", "Web album…")
    program.click("Next")
    program.click("Album's folder")
    program.keys("ctrl+a")
    program.type(f"{output}/New/Album")
    program.click("Next")
    program.wait_title("MirellDesk")
    program.click("Create")
    program.click("Create album")
    program.find("No album was created")
    program.click("Finish")
    wait_for(lambda: not (output / "New").exists(), "the folders that were made for it to go")
    program.close()
