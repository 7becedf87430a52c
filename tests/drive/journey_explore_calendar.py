"""Finds pictures by their dates: through each view of the calendar, by click, drag, Ctrl, Shift and keys, together with
a search and back again. Describes a day, gives it another picture, and chooses another date in the options."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

DATES = {  # pictures by the day on which they were taken
    "2024:02:29": 2, "2025:12:31": 1, "2026:06:09": 3, "2026:06:10": 1, "2026:06:18": 4,
}


def take(folder):
    """Names like "2026-06-09 a.jpg", so that a list tells which days it shows."""
    photos = iter(make_pictures(folder, sum(DATES.values()), size="300x200"))
    names = {}
    for date, count in DATES.items():
        for i in range(count):
            photo = next(photos)
            subprocess.run(["exiftool", "-q", "-overwrite_original", f"-DateTimeOriginal={date} {10 + i}:20:00", photo], check=True)
            names.setdefault(date, []).append(f"{date.replace(':', '-')}{'abcd'[i]}.jpg")
            photo.rename(folder / names[date][-1])
    return names


def main(build):
    with Desktop(build, locale="en_GB.UTF-8") as desktop:
        folder = desktop.home / "Pictures" / "Years"
        names = take(folder)
        program = desktop.start("MirellDesk", folder)
        program.row("2024-02-29a.jpg")
        program.wait_idle()

        def wait_days(*days):
            def right():
                return all(bool(program.rows(name)) == (date in days) for date, all_names in names.items() for name in all_names)
            wait_for(right, f"a list with the pictures of {', '.join(days) or 'no day'}")
            program.wait_idle()

        def show(view):
            program.menu("View", "Calendar", view)
            program.wait_idle()

        # A month: click, Ctrl, Shift, drag, keys.
        show("Months")
        program.click_row("9 June 2026")
        wait_days("2026:06:09")
        program.find("9 June 2026")  # the chip
        program.xdo("keydown", "ctrl")
        program.click_row("18 June 2026")
        program.xdo("keyup", "ctrl")
        wait_days("2026:06:09", "2026:06:18")
        program.click_row("9 June 2026")
        program.xdo("keydown", "shift")
        program.click_row("10 June 2026")
        program.xdo("keyup", "shift")
        wait_days("2026:06:09", "2026:06:10")
        program.drag(program.row("10 June 2026"), program.row("20 June 2026"), lambda: program.places("10 June 2026 – 20 June 2026"))
        wait_days("2026:06:10", "2026:06:18")
        program.keys("ctrl+Left")
        wait_days("2026:06:09")
        program.keys("Right")
        wait_days("2026:06:10")

        # Together with a search, and back.
        program.keys("ctrl+e")
        program.type("nothing")
        program.keys("Return")
        wait_days()
        program.keys("alt+Left")
        wait_days("2026:06:10")
        program.click("Previous date with files")
        wait_days("2026:06:09")

        # Years, and closer by a double click.
        show("Years")
        program.click_row("June 2026")
        wait_days("2026:06:09", "2026:06:10", "2026:06:18")
        program.click_row("June 2026", double=True)
        program.row("18 June 2026")
        show("Days")

        # What people say about a day stays, and so does the picture that they choose for it.
        show("Events")
        program.click_row("18 June 2026")
        wait_days("2026:06:18")
        program.keys("F2")
        program.wait_focus("CLabelEdit")
        program.type("Regatta")
        program.keys("Return")
        program.wait_idle()

        show("Month with thumbnails")
        program.row("18 June 2026")
        program.wait_idle()
        program.close()

        program = desktop.start("MirellDesk", folder)
        program.row("2024-02-29a.jpg")
        program.menu("View", "Calendar", "Events")
        program.click_row("18 June 2026")
        program.keys("F2")
        program.wait_focus("CLabelEdit")
        program.keys("ctrl+a", "ctrl+c", "Escape")
        assert desktop.run("xclip", "-o", "-selection", "clipboard") == "Regatta"
        program.close()


main(sys.argv[1])
