"""Finds pictures by their dates: through each view of the calendar, by click, drag, Ctrl, Shift and keys, together with
a search and back again. Describes a day, gives it another picture, and goes by the dates of files, far from Greenwich."""
import os
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

DATES = {  # pictures by the day on which they were taken
    "1826:07:04": 1, "2024:02:29": 2, "2025:12:31": 1, "2026:06:09": 3, "2026:06:10": 1, "2026:06:18": 4,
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
    with Desktop(build, locale="en_GB.UTF-8", zone="Asia/Kolkata") as desktop:
        folder = desktop.home / "Pictures" / "Years"
        names = take(folder)
        written = 1781121600  # 10 June 2026, 20:00 UTC: there it is the 11th
        os.utime(folder / names["2025:12:31"][0], (written, written))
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

        # Another picture stands for the day, until people forget it. Its file stays where it is.
        program.menu("View", "Calendar", "Month with thumbnails")
        program.click("Show all")
        program.row("2024-02-29a.jpg")
        program.wait_idle()
        day = program.row("18 June 2026")
        at = day["x"]

        def open_menu():
            day["x"] += 12 if day["x"] == at else -12  # the same place twice would be a double click
            program.click_at(day, button=3)

        def has_cover():
            open_menu()
            can_forget = program.menu_items()[0]["enabled"]
            program.keys("Escape")
            program.wait_idle()
            return can_forget
        assert not has_cover()
        program.drag(program.row("2024-02-29a.jpg"), day, has_cover)
        assert (folder / "2024-02-29a.jpg").exists()
        open_menu()
        program.click("Forget the picture that was chosen for this day")
        wait_for(lambda: not has_cover(), "a day without a chosen picture")

        # The jump list knows all months with pictures, however far away.
        program.click("June 2026", button=3)
        program.click("July 1826")
        program.click_row("4 July 1826")
        wait_days("1826:07:04")

        # Files have dates of their own: those that the clock showed.
        show("By date modified")
        show("Years")
        program.click_row("June 2026")
        wait_days("2025:12:31")
        program.click_row("June 2026", double=True)
        program.click_row("11 June 2026")
        wait_days("2025:12:31")
        show("By date taken")
        program.close()

        program = desktop.start("MirellDesk", folder)
        program.row("2024-02-29a.jpg")
        program.menu("View", "Calendar", "Events")
        program.click_row("18 June 2026")
        program.keys("F2")
        program.wait_focus("CLabelEdit")
        program.keys("ctrl+a", "ctrl+c", "Escape")
        wait_for(lambda: desktop.run("xclip", "-o", "-selection", "clipboard") == "Regatta", "the event's name")
        program.close()


main(sys.argv[1])
