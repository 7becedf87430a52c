"""The rows of a catalog, as an independent reader sees them."""
import struct

from dbfread import DBF, FieldParser


class Parser(FieldParser):
    def parse7(self, field, data):  # a time: the day, and the milliseconds in it
        return struct.unpack("<ii", data)

    parseT = parse7

    def parseX(self, field, data):
        return self.get_memo(struct.unpack("<I", data)[0])


def read_table(catalog, name):
    """Dictionaries by the columns; a deleted row isn't among them."""
    return [{column: value.rstrip("\0 ") if isinstance(value, str) else value for column, value in row.items()}
            for row in DBF(catalog / f"{name}.dbf", encoding="utf-8", parserclass=Parser)]
