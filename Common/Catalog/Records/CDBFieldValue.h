// Values of the metadata fields that a catalog has beside the fixed columns of an asset.
//
// Each kind of field has its class. A CDBFieldValueRecMap holds the values of one asset by field id. Whoever sets a
// value marks it as modified; the next write of the asset stores those and clears the mark.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"
#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Metadata/FieldKind.h"

#include <QByteArray>
#include <QString>

#include <memory>

enum class FieldValueState : int16_t { New = 0, Stored = 1, NoRow = 2 };

class CDBFieldValueBase {
public:
    virtual ~CDBFieldValueBase() = default;
    [[nodiscard]] virtual std::unique_ptr<CDBFieldValueBase> Clone() const = 0;

    const FieldKind kind;
    const int64_t fieldID;
    bool modified = false;
    FieldValueState state = FieldValueState::New;

protected:
    CDBFieldValueBase(FieldKind valueKind, int64_t id)
        : kind(valueKind)
        , fieldID(id)
    {
    }
    CDBFieldValueBase(const CDBFieldValueBase&) = default;
};

template<FieldKind Kind, class T>
class CDBFieldValueOf : public CDBFieldValueBase {
public:
    explicit CDBFieldValueOf(int64_t id)
        : CDBFieldValueBase(Kind, id)
    {
    }
    [[nodiscard]] std::unique_ptr<CDBFieldValueBase> Clone() const override
    {
        return std::make_unique<CDBFieldValueOf>(*this);
    }

    [[nodiscard]] const T& GetValue() const { return m_value; }
    void SetValue(T value)
    {
        if constexpr (Kind == FieldKind::String) {
            while (value.endsWith(u' '))
                value.chop(1);
        }
        m_value = std::move(value);
        modified = true;
    }

private:
    T m_value{};
};

using CDBFieldValueInteger = CDBFieldValueOf<FieldKind::Integer, int32_t>;
using CDBFieldValueID = CDBFieldValueOf<FieldKind::ID, int64_t>;
using CDBFieldValueDouble = CDBFieldValueOf<FieldKind::Double, double>;
using CDBFieldValueBoolean = CDBFieldValueOf<FieldKind::Boolean, int8_t>; // 1 yes, -1 no, 0 never set
using CDBFieldValueDateTime = CDBFieldValueOf<FieldKind::DateTime, FileTime>;
using CDBFieldValueString = CDBFieldValueOf<FieldKind::String, QString>;
using CDBFieldValueMemo = CDBFieldValueOf<FieldKind::Memo, QString>;
using CDBFieldValueBinaryMemo = CDBFieldValueOf<FieldKind::BinaryMemo, QByteArray>;
using CDBFieldValueSingleLookupList = CDBFieldValueOf<FieldKind::SingleLookupList, int64_t>;
using CDBFieldValueMultiLookupList = CDBFieldValueOf<FieldKind::MultiLookupList, CDBIDVector>;
using CDBFieldValueRational = CDBFieldValueOf<FieldKind::Rational, Rational>;
using CDBFieldValueMultiStringList = CDBFieldValueOf<FieldKind::MultiStringList, CDBIDVector>;

class CDBFieldValueRecMap {
public:
    CDBFieldValueRecMap() = default;
    CDBFieldValueRecMap(CDBFieldValueRecMap&&) noexcept = default;
    CDBFieldValueRecMap& operator=(CDBFieldValueRecMap&&) noexcept = default;
    CDBFieldValueRecMap(const CDBFieldValueRecMap& other);
    CDBFieldValueRecMap& operator=(const CDBFieldValueRecMap& other) { return *this = CDBFieldValueRecMap(other); }

    // The value of the field, made empty when the map has none.
    CDBFieldValueBase& Obtain(FieldKind kind, int64_t fieldID);
    [[nodiscard]] CDBFieldValueBase* Find(int64_t fieldID) const;

    // Null when there is no value or it is of another kind.
    template<class Value>
    [[nodiscard]] Value* FindAs(int64_t fieldID) const
    {
        return dynamic_cast<Value*>(Find(fieldID));
    }
    template<class Value>
    Value& Set(int64_t fieldID, decltype(std::declval<Value>().GetValue()) value)
    {
        auto& typed = dynamic_cast<Value&>(Obtain(Value(0).kind, fieldID));
        typed.SetValue(value);
        return typed;
    }

    // Takes over the other map's values, except where one here was modified.
    void Merge(const CDBFieldValueRecMap& other);

    [[nodiscard]] size_t GetCount() const { return m_values.size(); }
    [[nodiscard]] bool IsEmpty() const { return m_values.empty(); }
    [[nodiscard]] auto begin() const { return m_values.begin(); } // pointers, in the order of their making
    [[nodiscard]] auto end() const { return m_values.end(); }

private:
    std::vector<std::unique_ptr<CDBFieldValueBase>> m_values; // a few dozen at most: looked through one by one
};
