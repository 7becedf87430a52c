"""Media mode: all catalogued pictures and films in one list. Sizes them, travels along the timeline, shows less, looks
closer and comes back, turns and opens pictures, and takes a selection along to Manage."""
import shutil
import subprocess
import sys
from pathlib import Path

from drive import Desktop, make_pictures, wait_for

FILM = Path("/usr/share/forensics-samples/original-files/movie2/movie-hello.mp4")


def take(folder, month, count):
    """Every third one is upright."""
    for number, photo in enumerate(make_pictures(folder, count, name=month.replace(":", "") + "{:02}.jpg")):
        if number % 3 == 0:
            subprocess.run(["mogrify", "-rotate", "90", photo], check=True)
    subprocess.run(["exiftool", "-q", "-overwrite_original", f"-DateTimeOriginal={month}:10 12:00:00", folder], check=True)


def main(build):
    with Desktop(build, locale="en_GB.UTF-8") as desktop:
        pictures = desktop.home / "Pictures"
        for name, month, count in (("Winter", "2025:12", 40), ("Spring", "2026:04", 30), ("Summer", "2026:07", 12)):
            take(pictures / name, month, count)
        shutil.copy(FILM, pictures / "Summer" / "hello.mp4")

        # Manage fills the catalog.
        program = desktop.start("MirellDesk", pictures / "Winter")
        program.wait_idle()
        for name in ("Spring", "Summer"):
            desktop.start_again("MirellDesk", pictures / name)
            program.wait_title(name)
            program.wait_idle()
        for picture, keys in (("20260701.jpg", "ctrl+3"), ("20260702.jpg", "ctrl+4"), ("20260703.jpg", "ctrl+5"), ("20260704.jpg", "ctrl+t"),
                              ("20260705.jpg", "alt+1")):
            program.click_row(picture)
            program.keys(keys)
        program.wait_idle()
        (pictures / "Summer" / "20260712.jpg").unlink()
        program.wait_idle()

        def items(count):
            wait_for(lambda: program.places(f"{count} items" if count != 1 else "1 item"), f"{count} items")
            program.wait_idle()

        def row(name):
            return program.row(name)

        # All of them, in rows as high as each other.
        program.click("29220")
        program.click("Show my pictures")
        items(82)
        upright, across = row("20251201.jpg"), row("20251202.jpg")
        assert upright["height"] == across["height"] and upright["width"] < across["width"], (upright, across)

        # Larger and smaller, by the wheel and the slider.
        program.xdo("mousemove", 800, 500, "keydown", "ctrl", "click", 4, "keyup", "ctrl")
        wait_for(lambda: row("20251201.jpg")["height"] == upright["height"] + 20, "larger pictures")
        program.click("Smaller thumbnails")
        wait_for(lambda: row("20251201.jpg")["height"] == upright["height"], "smaller ones")

        # A timeline of months, which follows the list and jumps.
        program.click("1686")
        program.click("Group by month")
        program.row("December, 2025")
        program.row("July, 2026")
        wait_for(lambda: program.rows("20251201.jpg"), "the first month")
        program.click_row("July, 2026")
        row("20260701.jpg")
        program.xdo("mousemove", 800, 500, "click", "--repeat", 15, "--delay", 20, 4)
        row("20251201.jpg")
        program.menu("View", "Group by", "Groups descending")
        row("20260701.jpg")
        program.menu("View", "Sort by", 2402)
        wait_for(lambda: row("20260711.jpg")["x"] < row("20260701.jpg")["x"] or row("20260711.jpg")["y"] < row("20260701.jpg")["y"],
                 "the last name first")
        program.menu("View", "Sort by", 2401)

        # Fewer: by stars, label, tag and folder.
        stars = program.find("RatingFilter")
        left = stars["x"] - stars["width"] // 2

        def star(number):
            program.click_at({"x": left + 20 * number - 12, "y": stars["y"]})

        star(4)
        items(2)
        program.menu("View", "Rating", "Exactly")
        items(1)
        row("20260702.jpg")
        program.menu("View", "Rating", "At most")
        items(81)
        program.menu("View", "Rating", "At least")
        items(2)
        star(4)
        items(82)
        program.click_at({"x": left + 118, "y": stars["y"]})
        items(1)
        row("20260705.jpg")
        program.click_at({"x": left + 118, "y": stars["y"]})
        program.click("TaggedFilter")
        items(1)
        row("20260704.jpg")
        program.click("TaggedFilter")
        program.click("1685")
        program.click_row("Spring")
        items(30)
        program.click("MediaFolder")
        items(82)
        program.menu("View", "Missing files")
        items(83)
        program.menu("View", "Missing files")
        items(82)

        # A closer look, from picture to picture, and back to the same place.
        before = row("20260702.jpg")
        program.click_row("20260702.jpg", double=True)
        page = wait_for(lambda: next((p for p in program.rows("20260702.jpg") if p["height"] > 500), None), "a page")
        program.keys("Right")
        wait_for(lambda: program.rows("20260703.jpg") and not program.rows("20260702.jpg"), "the next page")
        program.xdo("click", 4)
        row("20260702.jpg")
        program.click_at(page, double=True)
        wait_for(lambda: program.rows("20260702.jpg") == [before], "the place where it was")

        # A film plays, and goes with the page.
        program.click_row("No date")
        program.click_row("hello.mp4", double=True)
        wait_for(lambda: program.places("Video"), "the film")

        def frame():
            return desktop.run("import", "-window", "root", "-crop", "600x300+500+350", "-depth", "8", "-format", "%#", "info:")

        first = frame()
        wait_for(lambda: frame() != first, "another frame")
        program.keys("Escape")
        row("hello.mp4")
        assert not program.places("Video")
        program.click_row("July, 2026")

        # Turning makes it as wide as it was high; what else a picture is for.
        program.click_row("20260701.jpg")
        narrow = row("20260701.jpg")["width"]
        program.keys("ctrl+bracketright")
        wait_for(lambda: row("20260701.jpg")["width"] > narrow, "a turned picture")
        program.menu("Tools", 31096)  # a key of one's own turns it back
        program.click("Find a command")
        program.type("Turn left")
        program.click_row("Turn left")
        program.click("New keys")
        program.keys("F9")
        program.click("Assign")
        program.click("Apply")
        program.wait_title("Media")
        program.keys("F9")
        wait_for(lambda: row("20260701.jpg")["width"] == narrow, "the picture as it was")
        program.wait_idle()
        program.keys("ctrl+p")
        program.wait_title("Print")
        program.keys("Escape")
        program.wait_title("Media")
        for command, mode in (("29221", "View"), ("29222", "Develop"), ("29223", "Edit")):
            program.click_row("20260702.jpg")
            program.click(command)
            program.wait_title("20260702.jpg")
            program.wait_idle()
            program.keys("Escape")
            if mode == "View":
                program.wait_title("Media")
                continue
            program.click("29220")
            program.wait_title("Media")

        # The selection goes along to Manage, and Media is as it was.
        program.click_row("20260702.jpg")
        program.xdo("keydown", "ctrl")
        program.click_row("20260703.jpg")
        program.xdo("keyup", "ctrl")
        program.menu("File", "Show in Manage")
        program.wait_title("Summer")
        program.wait_idle()
        program.keys("ctrl+t")
        program.wait_idle()
        program.click("29220")
        program.wait_title("Media")
        program.click("TaggedFilter")
        items(3)
        program.close()

        # Also from the command line.
        program = desktop.start("MirellDesk", "--media")
        program.wait_title("Media")
        items(82)
        program.close()


if __name__ == "__main__":
    main(sys.argv[1])
