"""A folder is kept in step with a copy, by hand and by a timer; a lost disk, names and copies that differ harm nothing."""
import os
import shlex
import signal
import subprocess
import sys

from drive import Desktop, command_line, contents, make_pictures, wait_for
from drives import have_own_mounts

have_own_mounts()


def shot(name):
    if folder := os.environ.get("SHOTS"):
        desktop.shot(f"{folder}/{name}.png")


def fill(program, field, text):
    program.click(field)
    program.keys("ctrl+a")
    program.type(text)


def diff(one, other):
    return subprocess.run(["diff", "-r", one, other], capture_output=True, text=True).stdout


def run_as_systemd(unit):
    """What its service says, in the environment of a session."""
    lines = [line.partition("=") for line in unit.read_text().splitlines()]
    command = shlex.split(next(value for key, _, value in lines if key == "ExecStart").replace("%%", "%").replace("$$", "$"))
    return subprocess.run(command, env=desktop.env | {"DISPLAY": ""}).returncode


with Desktop(sys.argv[1], locale="en_GB.UTF-8") as desktop:
    # No session manager runs here: this one writes down what it is told.
    told = desktop.folder / "told"
    manager = desktop.folder / "bin/systemctl"
    manager.parent.mkdir()
    manager.write_text(f'#!/bin/sh\necho "$*" >> "{told}"\ntest ! -e "{told}.broken"\n')
    manager.chmod(0o755)
    desktop.env["PATH"] = f"{manager.parent}:{desktop.env['PATH']}"

    disk = desktop.folder / "media/Disk"
    disk.mkdir(parents=True)
    subprocess.run(["mount", "-t", "tmpfs", "none", disk], check=True)
    pictures = desktop.home / "Pictures/Trip #1 100%"
    make_pictures(pictures, 5)
    make_pictures(pictures / "Day 'two'", 2, "a \"b\" {}.jpg")
    (pictures / "Empty").mkdir()
    copy = disk / "Backup"

    # A new one, run at once.
    program = desktop.start("MirellDesk", pictures)
    program.row("IMG_001.jpg")
    program.wait_idle()
    program.menu("Tools", "Synchronise folders", "New synchronisation…")
    program.wait_title("Synchronise folders")
    fill(program, "Destination", copy)
    program.click("Replace it without asking if it is older")
    program.click("Tell me when all went well, too")
    shot("sync-settings")
    program.click("Next")
    fill(program, "Name", "Trip: to \"disk\" 100%")
    program.click("Runs")
    program.click_row("Every week")
    shot("sync-schedule")
    program.click("Finish")
    run = desktop.started_by(program, "orv-sync")
    run.wait_title("Trip to disk 100%")
    run.find("OK")
    shot("sync-done")
    run.keys("Return")
    assert not diff(pictures, copy), diff(pictures, copy)

    units = desktop.home / ".config/systemd/user"
    timer = next(units.glob("orv-sync-*.timer"))
    service = timer.with_suffix(".service")
    checked = subprocess.run(["systemd-analyze", "--user", "verify", timer], env=desktop.env, capture_output=True, text=True)
    assert checked.returncode == 0 and timer.name not in checked.stderr, checked.stderr
    assert f"restart {timer.name}" in told.read_text()

    # At night: an edited picture goes over, an edited copy stays, and what was deleted here stays there.
    edited, other = pictures / "IMG_001.jpg", copy / "IMG_002.jpg"
    edited.write_bytes(edited.read_bytes() + b"edited")
    other.write_bytes(other.read_bytes() + b"edited there")
    (pictures / "IMG_003.jpg").unlink()
    assert run_as_systemd(service) == 0
    assert (copy / "IMG_001.jpg").read_bytes() == edited.read_bytes()
    assert other.read_bytes().endswith(b"there") and (copy / "IMG_003.jpg").exists()
    assert any(b"edited" not in data for name, data in contents(disk).items() if "Trash" in name and name.endswith("001.jpg"))

    # By hand one is asked about that copy. Enter leaves it.
    program.menu("Tools", "Synchronise folders", "Trip to disk 100%")
    run = desktop.started_by(program, "orv-sync")
    run.find("Replace")
    run.keys("Return")
    run.find("OK")
    run.keys("Return")
    wait_for(lambda: not any("/orv-sync" in command_line(process) for process in desktop.processes()), "the end of the run")
    assert other.read_bytes().endswith(b"there")

    # The session ends before anybody answers: the next one says so.
    program.menu("Tools", "Synchronise folders", "Trip to disk 100%")
    run = desktop.started_by(program, "orv-sync")
    run.find("Replace")
    for process in desktop.processes():
        if "/orv-sync" in command_line(process):
            os.kill(process, signal.SIGTERM)
    program.close()
    program = desktop.start("MirellDesk", pictures)
    program.find("Trip to disk 100%: this wasn't finished when the last session ended. Do it again.")

    # One also sees what couldn't be copied.
    (copy / "IMG_004.jpg").unlink()
    (copy / "IMG_004.jpg").mkdir()
    program.menu("Tools", "Synchronise folders", "Trip to disk 100%")
    run = desktop.started_by(program, "orv-sync")
    run.click("Replace")
    run.find("OK")
    run.keys("Return")
    run.row(str(pictures / "IMG_004.jpg"))
    run.keys("Return")
    assert other.read_bytes() == (pictures / "IMG_002.jpg").read_bytes()

    # Without its disk nothing is written where that was.
    before = contents(copy)
    moved = desktop.folder / "elsewhere"
    moved.mkdir()
    subprocess.run(["mount", "--move", disk, moved], check=False)
    if disk.is_mount():
        subprocess.run(["mount", "--bind", disk, moved], check=True)
        subprocess.run(["umount", "--lazy", disk], check=True)
    (pictures / "new.jpg").write_bytes(b"new")
    assert run_as_systemd(service) == 1
    assert not list(disk.iterdir()) and contents(moved / "Backup") == before

    # It is renamed and deleted with its timer.
    program.menu("Tools", "Synchronise folders", "Folder synchronisations…")
    program.wait_title("Folder synchronisations")
    program.row("Trip to disk 100%")
    shot("sync-list")
    program.click("Rename…")
    program.wait_title("Rename")
    program.keys("ctrl+a")
    program.type("Second disk")
    program.keys("Return")
    program.row("Second disk")
    assert not timer.exists() and "Second disk" in next(units.glob("*.service")).read_text()
    program.click("Delete…")
    program.click("Delete")
    wait_for(lambda: not program.rows("Second disk"), "the synchronisation to go")
    assert not list(units.glob("*.timer")) and contents(moved / "Backup") == before
    program.keys("Escape")
    program.close()
    subprocess.run(["umount", "--lazy", moved], check=True)
