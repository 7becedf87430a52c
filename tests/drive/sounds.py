"""A sound server of a journey's own: it hums into the microphone, and shows whether something is heard."""
import subprocess

from drive import wait_for


def start_sounds(desktop):
    server = subprocess.Popen(["pulseaudio", "-n", "--daemonize=no", "--exit-idle-time=-1", "--use-pid-file=no",
                               "-L", "module-native-protocol-unix", "-L", "module-sine-source source_name=hum frequency=500",
                               "-L", "module-null-sink sink_name=speakers"],
                              env=desktop.env, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    desktop.started.append(server)
    wait_for(lambda: "hum" in desktop.run("pactl", "list", "short", "sources"), "the sound server")
    desktop.run("pactl", "set-default-source", "hum")
    return server


def is_heard(desktop):
    return bool(desktop.run("pactl", "list", "short", "sink-inputs"))
