"""Archives of kinds that no free program writes: with their members as they are, which is all that a reader needs."""
import struct
import zlib


def crc16(data):
    value = 0
    for byte in data:
        value ^= byte
        for _ in range(8):
            value = value >> 1 ^ (0xA001 if value & 1 else 0)
    return value


DATE, TIME = 0x5A21, 0x6000  # 1 January 2025, noon


def write_rar(path, files):
    parts = [b"Rar!\x1a\x07\x00"]

    def block(kind, flags, rest, data=b""):
        head = struct.pack("<BHH", kind, flags, 7 + len(rest)) + rest
        parts.append(struct.pack("<H", zlib.crc32(head) & 0xFFFF) + head + data)
    block(0x73, 0, bytes(6))
    for file in files:
        data, name = file.read_bytes(), file.name.encode()
        block(0x74, 0x8000, struct.pack("<IIBIHHBBHI", len(data), len(data), 3, zlib.crc32(data), TIME, DATE, 20, 0x30, len(name),
                                        0o100644) + name, data)
    block(0x7B, 0x4000, b"")
    path.write_bytes(b"".join(parts))


def write_lha(path, files):
    archive = b""
    for file in files:
        data, name = file.read_bytes(), file.name.encode()
        head = b"-lh0-" + struct.pack("<IIHHBBB", len(data), len(data), TIME, DATE, 0x20, 0, len(name)) + name \
            + struct.pack("<H", crc16(data))
        archive += bytes([len(head), sum(head) & 0xFF]) + head + data
    path.write_bytes(archive + b"\0")


def write_cab(path, files):
    all_data = b"".join(file.read_bytes() for file in files)
    blocks = [all_data[at:at + 32768] for at in range(0, len(all_data), 32768)]
    names, offset = b"", 0
    for file in files:
        size = file.stat().st_size
        names += struct.pack("<IIHHHH", size, offset, 0, DATE, TIME, 0x20) + file.name.encode() + b"\0"
        offset += size
    first = 36 + 8 + len(names)
    data = b"".join(struct.pack("<IHH", 0, len(block), len(block)) + block for block in blocks)
    head = b"MSCF" + struct.pack("<IIIIIBBHHHHH", 0, first + len(data), 0, 44, 0, 3, 1, 1, len(files), 0, 0, 0)
    path.write_bytes(head + struct.pack("<IHH", first, len(blocks), 0) + names + data)
