"""A person plays films: in View, in the preview and in a slide show. What goes wrong costs a line, never the program."""
import os
import shutil
import signal
import subprocess
import sys
from pathlib import Path

from drive import Desktop, wait_for

SAMPLES = Path("/usr/share/forensics-samples/original-files")

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Films"
    folder.mkdir()
    film = SAMPLES / "movie2/movie-hello.mp4"
    shutil.copy(film, folder / "hello.mp4")
    (folder / "damaged.mp4").write_bytes(film.read_bytes()[:30_000])
    shutil.copy(film, folder / "turned.mp4")
    subprocess.run(["exiftool", "-q", "-overwrite_original", "-Rotation=90", folder / "turned.mp4"], check=True)
    subprocess.run(["convert", "-size", "900x600", "xc:#FF0000", folder / "z.png"], check=True)
    program = desktop.start("MirellDesk", folder)
    program.wait_idle()

    def players():
        return [process for process in desktop.processes() if Path(f"/proc/{process}/comm").read_text() == "orv-player\n"]

    def screen():
        return desktop.run("import", "-window", "root", "-crop", "600x300+400+250", "-depth", "8", "-format", "%#", "info:")

    def wait_playing():
        before = screen()
        wait_for(lambda: screen() != before, "another frame")

    def bar(name):  # comes when the mouse moves
        def comes():
            program.xdo("mousemove", 760, 500)
            program.xdo("mousemove", 750, 490)
            return program.places(name)
        return wait_for(comes, f"“{name}” on the film")[0]

    # It plays, waits, goes elsewhere and ends.
    program.click_row("hello.mp4", double=True)
    program.wait_title("hello.mp4")
    bar("Pause")
    wait_playing()
    program.keys("space")
    bar("Play")
    at_rest = screen()
    program.keys("shift+Right")
    wait_for(lambda: screen() != at_rest, "the frame five seconds on")
    program.keys("space", "shift+Right")
    wait_for(lambda: program.places("0:08 / 0:08"), "the end")
    program.click_at(bar("Play"))
    wait_playing()

    # Its process is killed: a line says so, and a click begins again.
    os.kill(players()[0], signal.SIGKILL)
    wait_for(lambda: program.places("“hello.mp4” can't be played on: the player has stopped."), "the line")
    program.click_at({"x": 750, "y": 450})
    bar("Pause")
    wait_playing()
    os.kill(players()[0], signal.SIGSTOP)  # hangs
    wait_for(lambda: program.places("“hello.mp4” can't be played on: the player has stopped."), "the line")

    # A damaged one, and one that was turned with the phone.
    program.keys("Home")
    program.wait_title("damaged.mp4")
    wait_for(lambda: program.places("“damaged.mp4” can't be played: the file is damaged or can't be read."), "the reason")
    program.keys("Next", "Next")
    program.wait_title("turned.mp4")
    bar("Pause")
    wait_playing()
    program.keys("Next")
    program.wait_title("z.png")
    wait_for(lambda: not players(), "no film that nobody sees")

    # In the preview, when people want that.
    program.keys("Escape")
    program.wait_title("Films")
    program.keys("alt+o")
    program.click_row("Preview")
    program.click("Play them in the preview")
    program.click("Save")
    program.click_row("hello.mp4")
    wait_for(lambda: program.places("Pause"), "the film in the preview")

    # A slide show takes its place, and goes on when its player dies.
    program.keys("ctrl+s")
    wait_for(lambda: program.title() == "Slide show", "the slide show")
    program.keys("1")  # two seconds for each

    def comes_to_the_picture():
        for player in players():
            os.kill(player, signal.SIGKILL)
        return desktop.colour_at(800, 500) == "#FF0000"
    wait_for(comes_to_the_picture, "the picture behind the films")
    program.keys("Escape")
    program.wait_title("Films")
    program.click_row("z.png")
    wait_for(lambda: not players(), "no film that nobody sees")

    assert program.close() < 3
