"""Documents are shown page by page beside the pictures; a kind that is switched off opens in its own program, and what
can't be read harms nothing."""
import sys

from drive import Desktop, make_pictures, wait_for

TWO_PAGES = rb"{\rtf1\ansi\fs72 First\page Second}"


def make_pdf(path, pages):
    """As plain as can be; readers find the places of its parts by themselves."""
    kids = " ".join(f"{3 + i} 0 R" for i in range(pages))
    parts = ["<</Type/Catalog/Pages 2 0 R>>", f"<</Type/Pages/Count {pages}/Kids[{kids}]>>"]
    parts += ["<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 200]/Rotate 90>>"] * pages
    path.write_text("%PDF-1.4\n" + "".join(f"{i} 0 obj{part}endobj\n" for i, part in enumerate(parts, 1)) + "trailer<</Root 1 0 R>>\n")


with Desktop(sys.argv[1]) as desktop:
    folder = desktop.home / "Pictures/Contracts"
    make_pictures(folder, 2)
    (folder / "a <b> 'ö'.rtf").write_bytes(TWO_PAGES)
    make_pdf(folder / "upright.pdf", 3)
    (folder / "torn.pdf").write_bytes(b"%PDF-1.4\n1 0 obj<</Type")
    said = desktop.home / "said"
    # The desktop's, which know and start the program for a file.
    commands = desktop.home / "bin"
    commands.mkdir()
    for name, answer in {"xdg-mime": "echo writer.desktop", "xdg-open": f"echo \"$1\" > '{said}'"}.items():
        (commands / name).write_text(f"#!/bin/sh\n{answer}\n")
        (commands / name).chmod(0o755)
    desktop.env["PATH"] = f"{commands}:{desktop.env['PATH']}"

    program = desktop.start("MirellDesk", folder)
    program.click_row("upright.pdf", double=True)
    program.wait_title("upright.pdf")
    program.find("417 × 833, 24 bit, PDF, Page 1 of 3")
    program.keys("shift+Next")
    program.find("417 × 833, 24 bit, PDF, Page 2 of 3")
    program.keys("Escape")
    program.wait_title("Contracts")

    program.click_row("a <b> 'ö'.rtf", double=True)
    program.wait_title("a <b> 'ö'.rtf")
    wait_for(lambda: program.rows("Page 2"), "its second page", 120)  # LibreOffice starts for the first time
    program.keys("Escape")
    program.wait_title("Contracts")

    program.keys("alt+o")
    program.wait_title("Options")
    program.keys("End")  # the last of the pages
    program.click_row("Office documents")
    program.click("RTF documents (rtf)")
    program.click("Save")
    program.wait_idle()
    program.click_row("a <b> 'ö'.rtf", double=True)
    wait_for(said.exists, "the other program")
    assert "rtf" in said.read_text()
    assert "Contracts" in program.title()
