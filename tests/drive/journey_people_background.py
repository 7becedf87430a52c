"""Faces are looked for while one browses: the status bar tells, it goes on after a restart, and can be cancelled."""
import shutil
import sys

from drive import Desktop, wait_for

with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/People"
    folder.mkdir(parents=True)
    samples = sorted((desktop.build / "test-data/faces").glob("*.jpg"))
    assert len(samples) == 6
    for copy in range(15):
        for sample in samples:
            shutil.copy(sample, folder / f"{sample.stem} {copy}.jpg")

    program = desktop.start("MirellDesk")
    program.wait_title("Pictures")
    program.click_row("People", double=True)
    program.find("FaceSearch")
    program.close()

    program = desktop.start("MirellDesk")
    program.wait_title("People")
    program.find("FaceSearch")
    # The cross is at the right end.
    cancel = min(program.places("Cancel"), key=lambda place: abs(place["y"] - program.find("FaceSearch")["y"]))
    program.click_at(cancel)
    wait_for(lambda: not program.places("FaceSearch"), "the end of the search")
    program.close()
