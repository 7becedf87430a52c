"""Captions typed faster than they can be written, and a program that is killed meanwhile: each is in its picture later. So
are keywords, of which each picture gets another one."""
import json
import shutil
import subprocess
import sys
from pathlib import Path

from drive import Desktop, make_pictures, wait_for
from tables import read_table

COUNT = 1500


def read(place):
    """Title and headline of a picture, or of each in a folder, by its name."""
    answer = subprocess.run(["exiftool", "-j", "-q", "-IPTC:ObjectName", "-IPTC:Headline", place], capture_output=True, text=True).stdout
    return {Path(file["SourceFile"]).name: (file.get("ObjectName"), file.get("Headline")) for file in json.loads(answer)}


def read_keywords(catalog):
    """The last one of each picture, by its name."""
    names = {row["ASSET_ID"]: row["NAME"] for row in read_table(catalog, "Asset")}
    keywords = {row["KW_ID"]: row["NAME"] for row in read_table(catalog, "Keyword")}
    return {names[row["ASSET_ID"]]: keywords[row["KW_ID"]] for row in read_table(catalog, "JoinKeywordAsset")}


with Desktop(sys.argv[1]) as desktop:
    trip = desktop.home / "Pictures/Trip"
    first, = make_pictures(trip, 1, "{:04}.jpg")
    for number in range(2, COUNT + 1):
        shutil.copy(first, trip / f"{number:04}.jpg")

    def notes():
        return list(desktop.home.rglob("Unwritten texts/*.json"))

    program = desktop.start("MirellDesk", trip)
    program.click_row("0001.jpg")
    program.wait_idle()
    program.keys("ctrl+a")
    program.click("Title")
    program.type("Summer")
    program.keys("Tab")
    program.type("Rome")
    program.keys("Return")
    program.click_row("0003.jpg")
    program.click("Headline")
    program.keys("ctrl+a")
    program.type("Florence")
    program.keys("Next", "ctrl+a")
    program.type("Siena")
    program.keys("Return")
    wait_for(lambda: len(notes()) == 3 or read(trip / "0004.jpg")["0004.jpg"] == ("Summer", "Siena"), "the notes")
    program.kill()

    program = desktop.start("MirellDesk", trip)
    program.row("0001.jpg")
    wait_for(lambda: not notes(), "all to be written", 120)
    wanted = {f"{number:04}.jpg": ("Summer", "Rome") for number in range(1, COUNT + 1)}
    wanted |= {"0003.jpg": ("Summer", "Florence"), "0004.jpg": ("Summer", "Siena")}
    wrong = {name: texts for name, texts in read(trip).items() if texts != wanted[name]}
    assert not wrong, wrong

    # The list of known keywords opens and closes as quickly: what is typed behind it isn't lost.
    program.click_row("0001.jpg")
    program.wait_idle()
    program.keys("ctrl+k")
    for number in range(1, 41):
        program.xdo("type", "--delay", 20, f"w{number:02}")
        program.xdo("key", "Next")
    catalog = next(desktop.home.rglob("Keyword.dbf")).parent
    wait_for(lambda: read_keywords(catalog) == {f"{number:04}.jpg": f"w{number:02}" for number in range(1, 41)},
             "a keyword for each picture")
    program.click("Metadata")

    # The display goes before anybody has pressed Enter.
    program.click_row("0001.jpg")
    program.wait_idle()
    program.click("Headline")
    program.keys("ctrl+a")
    program.type("Pisa")
    program.find("Discard")
    desktop.server.terminate()
    assert program.process.wait(60) == 1
    assert read(trip / "0001.jpg")["0001.jpg"] == ("Summer", "Pisa")
