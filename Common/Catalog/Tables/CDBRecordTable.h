// CDBRecordTable: a table whose rows are records of one type.
//
// The table class names its columns once; reading, adding, listing and editing follow from that.
#pragma once

#include "Common/Catalog/Records/CollectionClass.h"
#include "Common/Catalog/Tables/CDBTableBase.h"

#include <functional>
#include <span>

template<class Rec>
struct RecordColumn {
    const char* name;
    void (*read)(xbase::Field4&, Rec&);
    void (*write)(xbase::Field4&, const Rec&);
    bool editable;
};

// A column that EditRecord leaves alone is OnlyAdded.
enum class ColumnUse { Edited, OnlyAdded };

template<class Rec, auto Member>
constexpr RecordColumn<Rec> Column(const char* name, ColumnUse use = ColumnUse::Edited)
{
    return {name, [](xbase::Field4& field, Rec& record) { ReadField(field, record.*Member); },
        [](xbase::Field4& field, const Rec& record) { WriteField(field, record.*Member); }, use == ColumnUse::Edited};
}

template<class Rec, auto ID>
class CDBRecordTable : public CDBTableBase {
public:
    using IDType = std::remove_cvref_t<decltype(std::declval<Rec>().*ID)>;
    using Records = CollectionClassBase<IDType, Rec>;

    // Gives the record its id and stamp.
    CatalogResult AddRecord(Rec& record)
    {
        const Unlocker unlocker(*this);
        return AppendRecord(record);
    }

    // Writes the columns that may be edited. NotFound, or RecordChanged when somebody wrote the row since it was read.
    CatalogResult EditRecord(Rec& record)
    {
        CATALOG_TRY(SeekID(ToNumber(record.*ID)));
        const Unlocker unlocker(*this);
        CATALOG_TRY(LockRow());
        if (!SameTimeInMilliseconds(record.TS, Stamp()))
            return CatalogResult::RecordChanged;
        for (size_t i = 0; i < m_columns.size(); ++i) {
            if (m_columns[i].editable)
                m_columns[i].write(*m_fields[i], record);
        }
        CATALOG_TRY(WriteRow());
        record.TS = Stamp();
        return CatalogResult::Success;
    }

    CatalogResult GetRecord(IDType id, Rec& record)
    {
        CATALOG_TRY(SeekID(ToNumber(id)));
        ReadRecord(record);
        return CatalogResult::Success;
    }

    CatalogResult GetRecordList(Records& records) // in the order of their ids
    {
        return VisitAll("ID_ND_TAG", [&] { AddCurrentTo(records); });
    }

    // Each is the caller's to keep.
    CatalogResult VisitRecords(const std::function<void(Rec&)>& visit) // in the order of their ids
    {
        return VisitAll("ID_ND_TAG", [&] {
            Rec record{};
            ReadRecord(record);
            visit(record);
        });
    }

    // From the current row
    void ReadRecord(Rec& record)
    {
        for (size_t i = 0; i < m_columns.size(); ++i)
            m_columns[i].read(*m_fields[i], record);
        SetRecordID(record);
        record.TS = Stamp();
    }

protected:
    CDBRecordTable(CDBConnectionCore& core, TableSchema schema, std::vector<RecordColumn<Rec>> columns)
        : CDBTableBase(core, std::move(schema))
        , m_columns(std::move(columns))
    {
    }

    CatalogResult AppendRecord(Rec& record) // the row stays locked
    {
        CATALOG_TRY(AppendRow([&] {
            for (size_t i = 0; i < m_columns.size(); ++i)
                m_columns[i].write(*m_fields[i], record);
            if (!Data().hasAutoIncrement())
                Set(m_schema.idField, record.*ID);
        }));
        SetRecordID(record);
        record.TS = Stamp();
        return CatalogResult::Success;
    }

    CatalogResult AppendRecords(std::span<const Rec> records) // together; they don't learn their ids
    {
        return AppendRows(records.size(), [&](size_t row) {
            for (size_t i = 0; i < m_columns.size(); ++i)
                m_columns[i].write(*m_fields[i], records[row]);
            if (!Data().hasAutoIncrement())
                Set(m_schema.idField, records[row].*ID);
        });
    }

    void AddCurrentTo(Records& records)
    {
        auto record = std::make_unique<Rec>();
        ReadRecord(*record);
        const IDType id = (*record).*ID;
        records.Add(id, std::move(record));
    }

    void BindFields() override
    {
        m_fields.clear();
        for (const auto& column : m_columns)
            m_fields.push_back(&this->Field(column.name));
    }

    void SetRecordID(Rec& record) const
    {
        if constexpr (requires { (record.*ID).value; })
            (record.*ID).value = CurrentID();
        else
            record.*ID = CurrentID();
    }

    static int64_t ToNumber(IDType id)
    {
        if constexpr (requires { id.value; })
            return id.value;
        else
            return id;
    }

private:
    const std::vector<RecordColumn<Rec>> m_columns;
    std::vector<xbase::Field4*> m_fields; // of m_columns
};
