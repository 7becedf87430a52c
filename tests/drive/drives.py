"""Drives that are images, mounted for one journey alone."""
import contextlib
import os
import subprocess
import sys
from pathlib import Path

from drive import wait_for


def have_own_mounts():
    """The journey begins anew where nobody else sees its drives."""
    if "ORV_OWN_MOUNTS" not in os.environ:
        os.execvpe("unshare", ["unshare", "--mount", sys.executable, *sys.argv], os.environ | {"ORV_OWN_MOUNTS": "1"})


def have_own_drives():
    """The device manager's notes are the journey's own, too."""
    have_own_mounts()
    subprocess.run(["mount", "-t", "tmpfs", "none", "/run"], check=True)
    Path("/run/udev/data").mkdir(parents=True)


def mount(image, place, number="47-11"):
    """With the number of its file system, which the device manager notes before anybody can mount it. A copy has the
    same one. Mounted a second time while a program still looks at it, the first mount's last changes would be missing."""
    wait_for(lambda: not subprocess.check_output(["losetup", "--associated", image]), f"{image} to be let go")
    device = subprocess.check_output(["losetup", "--find", "--show", image], text=True).strip()
    of = os.stat(device).st_rdev
    Path(f"/run/udev/data/b{os.major(of)}:{os.minor(of)}").write_text(f"E:ID_FS_UUID_ENC={number}\n")
    subprocess.run(["mount", device, place], check=True)
    subprocess.run(["losetup", "--detach", device], check=True)  # once it isn't mounted any more


def let_go(place):
    """As a person does it, who is told that the drive is busy as long as a program still looks at it."""
    wait_for(lambda: subprocess.run(["umount", place]).returncode == 0, f"{place} to be let go")


@contextlib.contextmanager
def silent_share(place):
    """One whose server is gone: whoever asks it waits."""
    server = os.open("/dev/fuse", os.O_RDWR)
    options = f"fd={server},rootmode=40000,user_id=0,group_id=0"
    subprocess.run(["mount", "-i", "-t", "fuse", "-o", options, "silent", place], pass_fds=[server], check=True)
    try:
        yield
    finally:
        subprocess.run(["umount", "--lazy", place], check=True)
        os.close(server)
