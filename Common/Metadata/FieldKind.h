// What a metadata field can hold, and the values that are no plain numbers or texts.
#pragma once

#include "Common/Base/Values.h"

#include <QString>

#include <cstdint>

// Stored in catalogs.
enum class FieldKind : int {
    Integer = 0,
    ID = 1,
    Double = 2,
    Boolean = 3,
    DateTime = 4,
    String = 5,
    Memo = 6,
    BinaryMemo = 7,
    SingleLookupList = 8, // one item of the field's list of values
    MultiLookupList = 9,  // several
    Rational = 10,
    MultiStringList = 11, // like MultiLookupList, and its texts can be searched by word
};

constexpr bool IsTextKind(FieldKind kind)
{
    return kind == FieldKind::String || kind == FieldKind::Memo;
}
constexpr bool IsMultiValue(FieldKind kind)
{
    return kind == FieldKind::MultiLookupList || kind == FieldKind::MultiStringList;
}
constexpr bool IsLookupKind(FieldKind kind)
{
    return kind == FieldKind::SingleLookupList || IsMultiValue(kind);
}

struct Rational {
    int32_t numerator = 0;
    int32_t denominator = 0;

    [[nodiscard]] double AsDouble() const { return denominator ? static_cast<double>(numerator) / denominator : 0.0; }
    bool operator==(const Rational&) const = default;
};

// One allowed value of a field.
struct CDBLookupListItemRec {
    int64_t LLITEM_ID = 0;
    int64_t LUL_ID = 0;
    QString KEY;   // as files hold it: "6"
    QString VALUE; // for people: "Rotated right"
    orv::FileTime TS{};

    bool operator==(const CDBLookupListItemRec&) const = default;
};
