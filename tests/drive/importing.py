"""What the journeys through the import's window share."""
from drive import wait_for


def type_folder(program, folder):
    program.wait_title("Choose the folder for the imported files")
    program.type(f"{folder}/")
    program.keys("alt+c")
    program.wait_title("Import")


def wait_for_end(program):
    wait_for(lambda: program.places("Show the new pictures") or program.places("Show them"),  # the latter when none is new
             "the end of the import", 60)
