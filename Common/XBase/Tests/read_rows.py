# Prints every row of a table as an independent reader sees it: mark, then the fields.
import datetime, hashlib, struct, sys
from dbfread import DBF, FieldParser


class Parser(FieldParser):
    def parse7(self, field, data):
        day, milliseconds = struct.unpack('<ii', data)
        if day == 0:
            return None
        return datetime.datetime(2000, 1, 1) + datetime.timedelta(days=day - 2451545, milliseconds=milliseconds)

    parseT = parse7

    def parseX(self, field, data):
        return self.get_memo(struct.unpack('<I', data)[0])

    def parseW(self, field, data):
        return data.decode('utf-16-le').rstrip(' ')


def text(value):
    if isinstance(value, bytes):
        return hashlib.md5(value).hexdigest() + ' ' + str(len(value))
    if isinstance(value, datetime.datetime):
        return value.strftime('%Y%m%d%H%M%S') + '%03d' % (value.microsecond // 1000)
    if isinstance(value, datetime.date):
        return value.strftime('%Y%m%d')
    if isinstance(value, float):
        return '%.6f' % value
    return '' if value is None else str(value)


table = DBF(sys.argv[1], encoding='utf-8', parserclass=Parser, load=False)
for mark, rows in ((' ', table), ('*', table.deleted)):
    for row in rows:
        print(mark + '|'.join(text(value) for value in row.values()))
