"""What others and the person have said about a picture survives editing, saving and the way back to the original."""
import json
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

HARBOUR = {"IPTC:Keywords": "harbour", "XMP:Subject": "boats"}  # two programs, each in its own place


def tags(path, *names):
    answer = subprocess.run(["exiftool", "-j", "-G", *(f"-{name}" for name in names), path], capture_output=True, text=True).stdout
    return {name: value for name, value in json.loads(answer)[0].items() if name != "SourceFile"}


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Trip"
    photo = make_pictures(folder, 1)[0]
    subprocess.run(["exiftool", "-q", "-overwrite_original", *(f"-{name}={text}" for name, text in HARBOUR.items()), photo],
                   check=True)
    program = desktop.start("MirellDesk", "--edit", photo)
    program.find("900 × 600, 24 bit")
    program.menu("Layer", "Duplicate")
    program.find("Not saved")
    program.keys("ctrl+shift+e")

    # A title for the picture that is open here: nobody else has changed it.
    program.menu("Window", "Properties")
    program.menu("Window", "Layers")  # makes room
    program.click("Title")
    program.type("Evening")
    program.keys("Return")
    wait_for(lambda: tags(photo, "IPTC:ObjectName"), "the title")
    program.wait_idle()
    program.keys("ctrl+s")
    program.wait_notice("is saved")
    program.wait_idle()
    said = HARBOUR | {"IPTC:ObjectName": "Evening", "XMP:Title": "Evening"}
    assert tags(photo, *said) == said

    program.keys("ctrl+w")
    program.find("100%")
    program.menu("File", "Restore the original…")
    program.click("Restore")
    wait_for(lambda: not (folder / "[Originals]").exists(), "the original")
    assert tags(photo, *said) == said
    program.close()
