"""What travels between the program and the service: the cipher, the payload of transfers, the documents."""
import base64
import re
import zlib

from Cryptodome.Cipher import Blowfish

VECTOR = b"90817263"
BLOCK = 65536

OPERATIONS = ["SignIn", "SignOut", "GetProfile", "GetAssetsAndSubFolders", "GetAssetsOnly", "GetSubFoldersOnly",
              "GetMultiAssetsMiniOriginals", "GetAssetLargePreview", "CopyMultiOnlineAssets", "MoveMultiOnlineAssets",
              "DeleteMultiOnlineAssets", "RenameOnlineAsset", "CopyOnlineFolder", "MoveOnlineFolder", "DeleteOnlineFolder",
              "RenameOnlineFolder", "CreateOnlineFolder", "SetFolderPublic", "Ping", "MoveMultiOnlineFolders",
              "DeleteMultiOnlineFolders", "CreateUpload", "UploadBlock", "CreateDownload", "DownloadBlock", "RemoveDownload"]


class Refusal(Exception):
    """The request isn't what the protocol describes."""


def check(condition, reason):
    if not condition:
        raise Refusal(reason)


def encipher(data, secret):
    data += b"\0" * (-len(data) % 8)
    return Blowfish.new(secret[:16].encode(), Blowfish.MODE_CBC, VECTOR).encrypt(data)


def decipher(data, secret):
    check(data and len(data) % 8 == 0, "no whole blocks of the cipher")
    return Blowfish.new(secret[:16].encode(), Blowfish.MODE_CBC, VECTOR).decrypt(data)


def encode_text(text, secret):
    packer = zlib.compressobj(1, zlib.DEFLATED, -15)
    packed = packer.compress(text.encode()) + packer.flush()
    return base64.b64encode(encipher(base64.b64encode(packed), secret))


def decode_text(body, secret):
    try:
        packed = base64.b64decode(decipher(base64.b64decode(body, validate=True), secret).rstrip(b"\0"), validate=True)
        return zlib.decompress(packed, -15).decode()
    except (ValueError, zlib.error) as error:
        raise Refusal(f"wrongly enciphered: {error}") from None


def decode_payload(body, secret):
    """Text and bytes of a transfer's request. Without bytes, the text goes to the end."""
    line, found, rest = decipher(body, secret).partition(b"\r\n")
    check(found, "no first line")
    if not line:
        return rest.rstrip(b"\0").decode(), b""
    match = re.fullmatch(rb"doff=(\d+)&dl=(\d+)", line)
    check(match, "a wrong first line")
    size, more = int(match[1]), int(match[2])
    check(0 < more <= BLOCK and 0 <= len(rest) - size - more < 8, "lengths that don't fit")
    return rest[:size].decode(), rest[size:size + more]


def encode_payload(text, data, secret):
    document = text.encode()
    return encipher(b"doff=%d&dl=%d\r\n" % (len(document), len(data)) + document + data, secret)


def escape(text):
    return re.sub("[\"&'<>]", lambda c: f"&#{ord(c[0]):03};", text)


def unescape(text):
    check(not re.search("[\"'<>]", text) and not re.search("&(?!#0(34|38|39|60|62);)", text), f"a text that isn't escaped: {text!r}")
    return re.sub(r"&#0(\d\d);", lambda c: chr(int(c[1])), text)


def read_request(document):
    """The operation, and its parameters as a list of names and values."""
    match = re.fullmatch(r"<\?xml version='1\.0'\?>\r\n<osap version='1\.1'>\r\n<protocol-id>(\w+)</protocol-id>\r\n"
                         r"<protocol-params>\r\n(.*)</protocol-params>\r\n</osap>\r\n", document, re.S)
    check(match, "a document of another form")
    check(match[1] in OPERATIONS, f"no operation {match[1]}")
    lines = match[2].split("\r\n")
    check(lines.pop() == "", "the last parameter has no line of its own")
    parameters = []
    for line in lines:
        parameter = re.fullmatch(r"<([\w-]+)>(.*)</\1>", line)
        check(parameter, f"no parameter: {line!r}")
        parameters.append((parameter[1], parameter[2]))
    return match[1], parameters


def make_answer(operation, results):
    return f"<?xml version='1.0'?>\r\n<osap version='1.1'>\r\n<protocol-id>{operation}</protocol-id>\r\n" \
           f"<protocol-results>\r\n{results}</protocol-results>\r\n</osap>\r\n"


def element(name, value):
    return f"<{name}>{value}</{name}>\r\n"
