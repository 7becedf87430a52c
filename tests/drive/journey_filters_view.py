"""A person looks at pictures in other colours and stretches the tones of one; only what is saved changes a file."""
import hashlib
import subprocess
import sys

from drive import Desktop, wait_for

KEY = r"User\Software\Orv Systems\Mirell Hemlar\250"

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures"
    folder.mkdir(exist_ok=True)
    for name, colours in {"1 red": "#A02020-#E06060", "2 green": "#20A020-#60E060", "3 pale": "#606063-#A0A0A3"}.items():
        subprocess.run(["convert", "-size", "1200x800", f"gradient:{colours}", "-quality", "95", folder / f"{name}.jpg"], check=True)

    def files():
        return {file.name: hashlib.sha1(file.read_bytes()).hexdigest() for file in folder.iterdir()}
    before = files()

    def colour(x=800, y=450):
        text = desktop.colour_at(x, y)
        return tuple(int(text[i:i + 2], 16) for i in (1, 3, 5))

    def see(is_right, what):
        wait_for(lambda: is_right(*colour()), what)

    def is_grey(red, green, blue):
        return max(red, green, blue) - min(red, green, blue) < 4

    def is_red(red, green, blue):
        return red > 120 and green < 110

    def is_brown(red, green, blue):
        return red > green + 10 > blue + 10

    program = desktop.start("MirellDesk", folder / "1 red.jpg")
    program.wait_title("1 red.jpg")
    see(is_red, "the picture")

    # From the small pictures, by mouse. It stays with the next picture, at every zoom and on the whole screen.
    program.keys("y")
    program.click_row("Black and white")
    see(is_grey, "the grey picture")
    program.find("Black and white")  # the button says so
    program.keys("Next")
    program.wait_title("2 green.jpg")
    see(is_grey, "the next picture to be grey")
    program.keys("asterisk", "plus")
    see(is_grey, "the enlarged picture to be grey")
    program.keys("f")
    program.wait_idle()
    see(is_grey, "the whole screen to be grey")
    program.keys("y")
    program.row("Sepia")
    program.keys("Right", "Return")  # by keyboard
    see(is_brown, "the brown picture")
    program.keys("f", "Prior")
    program.wait_title("1 red.jpg")
    program.menu("View", "Look", "Original")
    see(is_red, "the picture as it is")

    # Levels: whoever goes on is asked. Cancel stays, "Don't save" forgets them.
    program.keys("End")
    program.wait_title("3 pale.jpg")
    see(is_grey, "the pale picture")
    top = 760, 160
    pale = colour(*top)
    program.keys("a")
    wait_for(lambda: colour(*top)[0] < pale[0] - 40, "the tones to be stretched")
    program.keys("Home")
    program.find("Don't save")
    program.keys("Escape")
    program.wait_title("3 pale.jpg")
    program.keys("Home")
    program.click("Don't save")
    program.wait_title("1 red.jpg")
    program.keys("End")
    program.wait_title("3 pale.jpg")
    wait_for(lambda: colour(*top) == pale, "the pale picture again")
    assert files() == before

    program.keys("a", "ctrl+shift+s")
    program.wait_title("Save")
    program.type("strong")
    program.keys("Return")
    program.wait_title("strong.jpg")
    least, most = map(float, desktop.run("convert", folder / "strong.jpg", "-format", "%[fx:minima] %[fx:maxima]", "info:").split())
    assert least < 0.03 and most > 0.97, (least, most)
    assert {name: sum for name, sum in files().items() if name in before} == before

    # The next start shows pictures as they are, unless the person wants the last look again.
    program.keys("y")
    program.click_row("Black and white")
    program.close()
    for keeps, looks_right in ((0, is_red), (1, is_grey)):
        subprocess.run([desktop.build / "bin/regedit", "set", KEY, "ViewerLensSel", "number", str(keeps)], env=desktop.env, check=True)
        program = desktop.start("MirellDesk", folder / "1 red.jpg")
        program.wait_title("1 red.jpg")
        see(looks_right, "the picture of the next start")
        program.close()
