"""Installed below a prefix, the programs start by their links, answer --help, and F1 finds the manual there."""
import subprocess
import sys

from drive import Desktop, make_pictures, wait_for

with Desktop(sys.argv[1]) as desktop:
    prefix = desktop.folder / "prefix"
    subprocess.run(["cmake", "--install", desktop.build, "--prefix", prefix], check=True, stdout=subprocess.DEVNULL)
    subprocess.run(["desktop-file-validate", *prefix.glob("share/applications/**/*.desktop")], check=True)
    for name in ("MirellDesk", "MirellGlance", "MirellReel"):
        assert desktop.run(prefix / "bin" / name, "--version").startswith(name + " 25.")
        assert name in desktop.run(prefix / "bin" / name, "--help")

    opened = desktop.folder / "opened"
    browser = prefix / "bin/xdg-open"
    browser.write_text(f'#!/bin/sh\nrealpath "$1" > {opened}\n')
    browser.chmod(0o755)
    desktop.env["PATH"] = f"{prefix / 'bin'}:{desktop.env['PATH']}"

    summer = desktop.home / "Pictures/Summer"
    make_pictures(summer, 2)
    program = desktop.start(prefix / "bin/MirellDesk", summer)
    program.click_row("IMG_001.jpg")
    for key, page in (("F1", "index.html"), ("shift+F1", "browsing.html")):
        program.keys(key)
        wait_for(lambda: opened.exists() and opened.read_text().strip() == str(prefix / "lib/mirelldesk/manual" / page), page)
    program.close()
