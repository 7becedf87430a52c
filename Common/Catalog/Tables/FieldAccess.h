// Values of the program into the columns of a table and back.
//
// Texts are UTF-8 in the files, ids are whole numbers in 8-byte doubles, times are UTC with milliseconds.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"
#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Catalog/Records/FaceRecords.h"
#include "Common/XBase/Field4.h"

#include <QByteArray>
#include <QString>

#include <string>
#include <type_traits>

std::string_view TrimBlanks(std::string_view text); // at its end
QString ReadText(xbase::Field4& field);             // without the blanks at the end, unless it is a memo
void WriteText(xbase::Field4& field, const QString& text);
FileTime ReadTime(const xbase::Field4& field);
CatalogResult WriteTime(xbase::Field4& field, FileTime time); // BadDate, and nothing written, beyond the year 3000

// By the type of the value
template<class T>
void ReadField(xbase::Field4& field, T& value)
{
    if constexpr (std::is_same_v<T, QString>) {
        value = ReadText(field);
    } else if constexpr (std::is_same_v<T, std::string>) {
        value = TrimBlanks(field.memo());
    } else if constexpr (std::is_same_v<T, QByteArray>) {
        const std::string_view bytes = field.memo();
        value = QByteArray(bytes.data(), static_cast<qsizetype>(bytes.size()));
    } else if constexpr (std::is_same_v<T, FileTime>) {
        value = ReadTime(field);
    } else if constexpr (std::is_same_v<T, double>) {
        value = field.asDouble();
    } else if constexpr (std::is_same_v<T, bool>) {
        value = field.asInt() == 1;
    } else if constexpr (requires { value.value; }) {
        value.value = field.asLong(); // typed ids
    } else if constexpr (std::is_enum_v<T>) {
        value = static_cast<T>(field.asInt());
    } else {
        value = static_cast<T>(field.asLong());
    }
}

template<class T>
void WriteField(xbase::Field4& field, const T& value)
{
    if constexpr (std::is_same_v<T, QString>) {
        WriteText(field, value);
    } else if constexpr (std::is_same_v<T, std::string>) {
        field.memoAssign(value);
    } else if constexpr (std::is_same_v<T, QByteArray>) {
        field.memoAssign({value.constData(), static_cast<size_t>(value.size())});
    } else if constexpr (std::is_same_v<T, FileTime>) {
        (void)WriteTime(field, value); // an impossible date leaves the column as it is
    } else if constexpr (std::is_same_v<T, double>) {
        field.assignDouble(value);
    } else if constexpr (requires { value.value; }) {
        field.assignLong(value.value);
    } else {
        field.assignLong(static_cast<int64_t>(value));
    }
}

// For filters of the table engine
std::string QuoteForExpression(const QString& text); // a text in which quotes may stand
std::string DateTimeRangeFilter(std::string_view column, FileTime from, FileTime to); // empty when both are open
std::string UpperUtf8(const QString& text);                                           // as UPPER() makes it

// Keys as the tags have them
std::string NameKey(const QString& name); // of LEFT(UPPER(NAME), 240)
int64_t DateKey(FileTime date);           // of a date or time: milliseconds since the first Julian day

// The keys of one id and of a pair: each with so many digits.
std::string IDKey(int64_t id, int digits = 10);
std::string PairKey(int64_t first, int64_t second, int digits = 10);

// Into the buffer of `to`: the columns that it has, too, from the current row of `from`.
void CopyColumns(xbase::Data4& from, xbase::Data4& to);
