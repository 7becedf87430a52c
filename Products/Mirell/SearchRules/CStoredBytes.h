// CStoredBytes: reads or writes the bytes in which searches and selections are kept. Numbers are little-endian.
#pragma once

#include "Common/Base/Values.h"

#include <QDataStream>

class CStoredBytes : public QDataStream {
public:
    explicit CStoredBytes(QByteArray* target);
    explicit CStoredBytes(const QByteArray& source);

    // Eight numbers of 16 bits: year, month, day of the week, day, hour, minute, second, millisecond. No time: zeros.
    void WriteDate(orv::FileTime time);
    [[nodiscard]] orv::FileTime ReadDate();
};
