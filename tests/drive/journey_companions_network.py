"""In a network of its own, phones find the receiver by DNS-SD: its name, its address, a new name at once, and its end; also when the
system's service for that starts later. Somebody from outside the computer's networks isn't let in."""
import os
import shutil
import subprocess
import sys
import time

from drive import Desktop, wait_for

if "inside" not in sys.argv:  # as root, and where the machine allows namespaces; elsewhere there is nothing to try
    if os.getuid() or not shutil.which("ip") or subprocess.run(["unshare", "-nm", "true"], stderr=subprocess.DEVNULL).returncode:
        sys.exit()
    os.execvp("unshare", ["unshare", "-nm", sys.executable, *sys.argv, "inside"])

from zeroconf import ServiceBrowser, ServiceListener, Zeroconf  # noqa: E402


def run(*command):
    subprocess.run(command, check=True)


class Phones(ServiceListener):
    def __init__(self):
        self.found = {}

    def add_service(self, net, kind, name):
        if info := net.get_service_info(kind, name):
            self.found[name] = info

    update_service = add_service

    def remove_service(self, net, kind, name):
        self.found.pop(name, None)


def setting(key, name, kind, value):
    run(desktop.build / "bin/regedit", "set", rf"User\Software\Orv Systems\{key}", name, kind, value)


run("mount", "-t", "tmpfs", "tmpfs", "/run")
os.makedirs("/run/dbus")
os.makedirs("/run/lock")
run("ip", "link", "set", "lo", "up", "multicast", "on")
run("ip", "route", "add", "224.0.0.0/4", "dev", "lo")
bus = subprocess.Popen(["dbus-daemon", "--system", "--nofork", "--nopidfile"])
wait_for(lambda: os.path.exists("/run/dbus/system_bus_socket"), "the system's bus")
try:
    with Desktop(sys.argv[1]) as desktop:
        os.environ.update(desktop.env)
        setting(r"MirellTovrin Hemlar\250\MobileSync", "Receive", "number", "1")
        setting(r"Mirell Hemlar\250", "MirellSyncServerName", "text", "Ann's desk")
        tray = desktop.start("MirellTray")
        tray.ask({"state": True})
        time.sleep(1)  # it listens, and nobody announces it yet
        avahi = subprocess.Popen(["avahi-daemon", "--no-drop-root", "--no-chroot", "--no-rlimits"], stdout=subprocess.DEVNULL,
                                 stderr=subprocess.DEVNULL)
        net, phones = Zeroconf(interfaces=["127.0.0.1"]), Phones()
        ServiceBrowser(net, "_mirellms._tcp.local.", phones)

        def receiver():
            return next(iter(phones.found.values()), None)
        items = wait_for(receiver, "the receiver in the network").properties
        assert items[b"txtvers"] == b"1" and items[b"software"] == b"MirellHemlar" and items[b"server"] == b"Ann's desk", items
        port = receiver().port
        setting(r"Mirell Hemlar\250", "MirellSyncServerName", "text", "Bob's desk")
        wait_for(lambda: receiver().properties[b"server"] == b"Bob's desk", "the new name")

        # A network behind a cable, in which the other end has an address from somewhere else.
        other = subprocess.Popen(["unshare", "-n", "sleep", "100"])
        there = ["nsenter", "-t", str(other.pid), "-n"]
        wait_for(lambda: os.readlink(f"/proc/{other.pid}/ns/net") != os.readlink("/proc/self/ns/net"), "the other network")
        run("ip", "link", "add", "cable", "type", "veth", "peer", "name", "cable", "netns", str(other.pid))
        run("ip", "address", "add", "10.9.0.1/32", "dev", "cable")
        run("ip", "link", "set", "cable", "up")
        run(*there, "ip", "link", "set", "cable", "up")
        for address, answers in (("198.51.100.7", False), ("10.9.0.7", True)):
            run("ip", "route", "add", address, "dev", "cable")
            run(*there, "ip", "address", "add", f"{address}/32", "dev", "cable")
            run(*there, "ip", "route", "replace", "10.9.0.1", "dev", "cable", "src", address)
            asks = f"import socket; s = socket.create_connection(('10.9.0.1', {port}), 10); s.sendall(b'GET /\\r\\n'); print(s.recv(99))"
            said = subprocess.run([*there, sys.executable, "-c", asks], capture_output=True, text=True)
            assert ("400 Bad Request" in said.stdout) == answers, (address, said)
        other.kill()

        setting(r"MirellTovrin Hemlar\250\MobileSync", "Receive", "number", "0")
        wait_for(lambda: not phones.found, "the receiver to leave the network")
        net.close()
        avahi.kill()
finally:
    bus.kill()
