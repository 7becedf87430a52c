#include "Common/XBase/Data4.h"

#include "Common/Base/UpperCase.h"
#include "Common/XBase/Private/Table.h"

#include <algorithm>

namespace xbase {

Data4::Data4(std::unique_ptr<Private::Table> table)
    : m_table(std::move(table))
{
    BindNames();
}

Data4::~Data4() = default;

// Callers keep pointers to fields and tags: what has the same name as before stays the same object.
void Data4::BindNames()
{
    m_fieldsByName.clear();
    const auto take = [](auto& objects, const std::string& name) {
        const auto found
            = std::ranges::find_if(objects, [&](const auto& object) { return object && object->name() == name; });
        return found == objects.end() ? nullptr : std::move(*found);
    };
    std::vector<std::unique_ptr<Field4>> fields;
    for (const Private::Column& column : m_table->Columns()) {
        const auto index = static_cast<int>(fields.size());
        fields.push_back(take(m_fields, column.name));
        if (fields.back())
            fields.back()->Bind(index);
        else
            fields.back() = std::make_unique<Field4>(*this, index);
    }
    m_fields = std::move(fields);

    std::vector<std::unique_ptr<Tag4>> tags;
    for (const Private::Tag& tag : m_table->Tags()) {
        const auto index = static_cast<int>(tags.size());
        tags.push_back(take(m_tags, tag.name));
        if (tags.back())
            tags.back()->m_index = index;
        else
            tags.back() = std::make_unique<Tag4>(*this, index, tag.name);
    }
    m_tags = std::move(tags);
}

int Data4::close()
{
    return m_table->Close();
}
bool Data4::isOpen() const
{
    return m_table->IsOpen();
}
const std::string& Data4::alias() const
{
    return m_table->Alias();
}
const std::string& Data4::fileName() const
{
    return m_table->FileName();
}

int Data4::top()
{
    return m_table->Top();
}
int Data4::bottom()
{
    return m_table->Bottom();
}
int Data4::skip(long rows)
{
    return m_table->Skip(rows);
}
int Data4::go(uint32_t recNo)
{
    return m_table->Go(recNo);
}
bool Data4::eof() const
{
    return m_table->IsAtEnd();
}
bool Data4::bof() const
{
    return m_table->IsAtBegin();
}
uint32_t Data4::recNo() const
{
    return m_table->RecNo();
}
uint32_t Data4::recCount()
{
    return m_table->RowCount();
}

int Data4::seek(std::string_view key)
{
    return m_table->Seek(key);
}
int Data4::seekNext(std::string_view key)
{
    return m_table->SeekNext(key);
}
int Data4::seekDouble(double key)
{
    return m_table->SeekNumber(key);
}
int Data4::seekNextDouble(double key)
{
    return m_table->SeekNextNumber(key);
}

int Data4::appendStart(bool keepMemos)
{
    return m_table->AppendStart(keepMemos);
}
void Data4::blank()
{
    m_table->Blank();
}
int Data4::append()
{
    return m_table->Append();
}
int Data4::appendRows(size_t count, const std::function<void(size_t)>& fill)
{
    return m_table->AppendRows(count, fill);
}
int Data4::write(uint32_t recNo)
{
    return m_table->Write(recNo);
}
int Data4::deleteRec()
{
    return m_table->SetDeleted(true);
}
int Data4::recall()
{
    return m_table->SetDeleted(false);
}
int Data4::flush()
{
    return m_table->Flush();
}
bool Data4::deleted() const
{
    return m_table->IsDeleted();
}
bool Data4::changed() const
{
    return m_table->IsChanged();
}

int Data4::lock(uint32_t recNo)
{
    return m_table->LockRow(recNo);
}
int Data4::lockAll()
{
    return m_table->LockAll();
}
int Data4::lockAppend()
{
    return m_table->LockAppend();
}
int Data4::unlock()
{
    return m_table->Unlock();
}

Tag4* Data4::tag(std::string_view name)
{
    const auto find = [&](std::string_view wanted) {
        const auto found = std::ranges::find_if(m_tags, [&](const auto& tag) { return tag->name() == wanted; });
        return found == m_tags.end() ? nullptr : found->get();
    };
    Tag4* exact = find(name);
    return exact ? exact : find(orv::ToUpper(name));
}

Tag4* Data4::tagDefault()
{
    return m_tags.empty() ? nullptr : m_tags.front().get();
}

Tag4* Data4::tagNext(Tag4* tag)
{
    const size_t next = tag ? static_cast<size_t>(tag->m_index) + 1 : 0;
    return next < m_tags.size() ? m_tags[next].get() : nullptr;
}

void Data4::tagSelect(Tag4* tag)
{
    m_table->selectedTag = tag ? tag->m_index : -1;
}

Field4* Data4::field(std::string_view name)
{
    if (m_fieldsByName.empty()) {
        for (const auto& field : m_fields)
            m_fieldsByName.emplace(field->name(), field.get());
    }
    auto found = m_fieldsByName.find(name);
    if (found == m_fieldsByName.end())
        found = m_fieldsByName.find(orv::ToUpper(name));
    return found == m_fieldsByName.end() ? nullptr : found->second;
}

Field4* Data4::field(int index)
{
    return index >= 0 && index < fieldCount() ? m_fields[static_cast<size_t>(index)].get() : nullptr;
}

int Data4::fieldCount() const
{
    return static_cast<int>(m_fields.size());
}

int Data4::pack()
{
    return Rebound(m_table->Pack());
}
int Data4::zap(uint32_t from, uint32_t to)
{
    return m_table->Zap(from, to);
}
int Data4::memoCompress()
{
    return Rebound(m_table->CompressMemos());
}
int Data4::reindex()
{
    return m_table->Reindex();
}
int Data4::verify()
{
    return m_table->Answer([this] {
        m_table->Verify();
        return Done;
    });
}
int Data4::indexCreate(const Tag4info& tags)
{
    return Rebound(m_table->CreateIndex(tags));
}
int Data4::indexTagAdd(const Tag4info& tags)
{
    return Rebound(m_table->AddTags(tags));
}
int Data4::fieldsAdd(const Field4info& fields)
{
    return Rebound(m_table->AddColumns(fields));
}
int Data4::fieldsRemove(const std::vector<std::string>& names)
{
    return Rebound(m_table->RemoveColumns(names));
}
int Data4::copyTo(const std::string& utf8Base)
{
    return m_table->CopyTo(utf8Base);
}

int Data4::Rebound(int status)
{
    BindNames();
    return status;
}

// A table that is held alone always buffers its index; others never do. What was buffered is written at the end.
int Data4::optimize(int on)
{
    return on == 1 ? Done : m_table->Flush();
}
int Data4::optimizeWrite(int on)
{
    return on == 1 ? Done : m_table->Flush();
}

int32_t Data4::changeCount()
{
    return m_table->ChangeCount();
}
int Data4::candidates(std::string_view filter, IdSet& recNos)
{
    return m_table->Candidates(filter, recNos);
}

bool Data4::hasAutoIncrement() const
{
    return !m_table->keepsIds
        && std::ranges::find(m_table->Columns(), AutoIncrement, &Private::Column::code) != m_table->Columns().end();
}

void Data4::detachAutoIncrement()
{
    m_table->keepsIds = true;
}
void Data4::detachAutoTimestamp()
{
    m_table->keepsStamps = true;
}
void Data4::attachAutoValues()
{
    m_table->keepsIds = m_table->keepsStamps = false;
}
int Data4::autoIncrementNext(double next)
{
    return m_table->SetNextId(next);
}

} // namespace xbase
