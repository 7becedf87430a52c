"""A session manager, as desktops have one: it asks all programs to save, and may call the logout off.

    logout = Logout(desktop)   # for programs that start from now on
    logout.tell("save")
    logout.tell("cancel")      # or "end"
"""
import itertools
import os
import subprocess
from ctypes import CDLL, CFUNCTYPE, POINTER, byref, c_char_p, c_int, c_ulong, c_void_p, create_string_buffer
from select import select


class Logout:
    def __init__(self, desktop):
        self.process = subprocess.Popen(["/usr/bin/python3", __file__], env=desktop.env, text=True,
                                        stdin=subprocess.PIPE, stdout=subprocess.PIPE)
        desktop.started.append(self.process)
        desktop.env["SESSION_MANAGER"] = self.process.stdout.readline().strip()

    def tell(self, word):
        print(word, file=self.process.stdin, flush=True)


def serve():
    ice, sm = CDLL("libICE.so.6"), CDLL("libSM.so.6")
    for function in ice.IceAcceptConnection, sm.SmsGenerateClientID, sm.SmsGetIceConnection:
        function.restype = c_void_p
    ice.IceComposeNetworkIdList.restype = c_char_p
    programs, connections, error = [], [], create_string_buffer(256)
    callback = CFUNCTYPE(c_int, c_void_p, c_void_p, c_void_p)

    @callback
    def register(program, _data, _previous):
        programs.append(c_void_p(program))
        sm.SmsRegisterClientReply(programs[-1], c_void_p(sm.SmsGenerateClientID(programs[-1])))
        return 1

    @callback
    def close(program, _data, _reasons):
        programs[:] = [other for other in programs if other.value != program]
        return 1

    others = callback(lambda *_: 1)  # what the programs tell and ask besides

    @CFUNCTYPE(c_int, c_void_p, c_void_p, POINTER(c_ulong), POINTER(c_void_p * 20), c_void_p)
    def welcome(_program, _data, mask, table, _reason):
        mask[0] = (1 << 10) - 1
        for i in range(10):  # each has data of its own behind it
            table[0][2 * i] = c_void_p.from_buffer({0: register, 6: close}.get(i, others)).value
        return 1

    any_host, lost = CFUNCTYPE(c_int, c_char_p)(lambda _: 1), CFUNCTYPE(None, c_void_p)(lambda _: None)
    ice.IceSetIOErrorHandler(lost)
    assert sm.SmsInitialize(b"logout", b"1", welcome, None, any_host, 256, error), error.value
    count, doors = c_int(), POINTER(c_void_p)()
    assert ice.IceListenForConnections(byref(count), byref(doors), 256, error), error.value
    doors_by_number = {ice.IceGetListenConnectionNumber(door): door for door in map(c_void_p, doors[:count.value])}
    for door in doors_by_number.values():
        ice.IceSetHostBasedAuthProc(door, any_host)
    print(ice.IceComposeNetworkIdList(count, doors).decode(), flush=True)

    while True:
        numbers = {ice.IceConnectionNumber(each): each for each in connections}
        for ready in select([0, *doors_by_number, *numbers], [], [])[0]:
            if ready in doors_by_number:
                connections.append(c_void_p(ice.IceAcceptConnection(doors_by_number[ready], byref(c_int()))))
            elif ready in numbers:
                if ice.IceProcessMessages(numbers[ready], None, None) != 0:
                    connections.remove(numbers[ready])
            else:
                words = os.read(0, 100).decode().split()
                if not words:
                    return
                for word, program in itertools.product(words, programs):
                    if word == "save":  # all, for a logout in which nobody may ask anything
                        sm.SmsSaveYourself(program, 2, 1, 0, 0)
                    elif word == "cancel":
                        sm.SmsShutdownCancelled(program)
                    elif word == "end":
                        sm.SmsDie(program)


if __name__ == "__main__":
    serve()
