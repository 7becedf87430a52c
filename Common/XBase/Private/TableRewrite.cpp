// The whole table anew: without deleted rows, with compact memos, other columns or tags; and copies.
//
// New files are written beside the old ones. Renaming the .dbf is the moment from which the new table exists; a memo
// file that was not renamed any more is found by its generation (SettleNewFiles).
#include "Common/XBase/Code4.h"
#include "Common/XBase/Private/Progress.h"
#include "Common/XBase/Private/Table.h"

#include <algorithm>

namespace xbase::Private {

namespace {

constexpr size_t s_bytesAtATime = 1 << 20;

// A counter to which no stamp fits: the index is made anew by whoever opens the table.
uint32_t CounterWithoutIndex(uint32_t before)
{
    return (before | 1) + 2;
}

struct CopiedField {
    const Column* from;
    const Column* to;
};

} // namespace

// Runs `body` with the table to ourselves, and keeps what the program has set for it.
template<typename Body>
int Table::AloneWithTable(Body&& body)
{
    if (const int status = StoreChanges(); status != Done)
        return status;
    return Answer([&]() -> int {
        if (!m_storage->IsWritable())
            throw Failure(ReadOnlyTable, "Changing a table that was opened for reading");
        const bool isShared = m_storage->Mode() == Sharing::Shared;
        if (isShared && !m_storage->At(Storage::Data).TryLock(File::Lock::Exclusive, LockByte::Presence))
            return NotLocked;
        const std::string selected = selectedTag < 0 ? std::string() : m_tags[static_cast<size_t>(selectedTag)].name;
        const Tag4info before = TagList();

        const auto giveBack = [&](void*) {
            if (isShared)
                m_storage->At(Storage::Data).TryLock(File::Lock::Shared, LockByte::Presence);
        };
        const std::unique_ptr<void, decltype(giveBack)> scope(this, giveBack);
        const int status = body();

        LoadNothing(true);
        selectedTag = -1;
        for (Tag& tag : m_tags) {
            if (tag.name == selected)
                selectedTag = static_cast<int>(&tag - m_tags.data());
            const auto old = std::ranges::find(before.items, tag.name, &Tag4info::Item::name);
            if (old != before.items.end())
                tag.unique = old->unique;
        }
        return status;
    });
}

// Copies the rows into new files and takes those.
void Table::Rewrite(const std::vector<Column>& columns, bool keepsDeleted, bool movesMemos)
{
    const bool isNamed = m_storage->Mode() != Sharing::Temporary;
    const auto create = [&](const char* extension) {
        return isNamed ? File::Create(Beside(extension)) : File::Temporary(m_engine->settings.tempFolder);
    };
    m_storage->Begin(); // finishes what a killed program has left
    m_storage->End();
    DataHeader header = m_storage->header;
    header.counter = CounterWithoutIndex(header.counter);
    header.rowCount = 0;

    auto data = create("dbf.new");
    auto memos = m_memos ? m_storage->Common(Storage::Memo) : nullptr;
    if (std::ranges::none_of(columns, &Column::IsMemo)) {
        memos = nullptr;
    } else if (movesMemos || !memos) {
        ++header.memoGeneration;
        memos = create("fpt.new");
        MemoFile::WriteEmpty(*memos,
            static_cast<uint16_t>(m_memos ? m_memos->BlockSize() : m_engine->settings.memSizeMemo),
            header.memoGeneration);
        movesMemos = true;
    }
    CopyRows(columns, keepsDeleted, movesMemos, data, memos, header);

    if (isNamed) {
        data->Sync();
        if (movesMemos)
            memos->Sync();
        data->TryLock(File::Lock::Exclusive, LockByte::Presence); // nobody else knows the file yet
        RenameFile(Beside("dbf.new"), m_path);
        if (movesMemos)
            RenameFile(Beside("fpt.new"), NameOnDisk(Beside("fpt")));
    }
    Adopt(std::move(data), std::move(memos));
}

void Table::CopyRows(const std::vector<Column>& columns, bool keepsDeleted, bool movesMemos,
    const std::shared_ptr<File>& data, const std::shared_ptr<File>& memos, DataHeader& header)
{
    WriteEmptyData(*data, columns, header);
    Storage target(Sharing::Temporary, data);
    target.header = header;
    target.SetFile(Storage::Memo, memos);
    MemoFile newMemos(target);
    if (memos)
        newMemos.Open();

    std::vector<CopiedField> fields;
    for (const Column& to : columns) {
        const auto from = std::ranges::find(m_columns, to.name, &Column::name);
        if (from != m_columns.end() && from->type == to.type)
            fields.push_back({&*from, &to});
    }
    const std::vector<char> blank = BlankRow(columns, header.rowLength);
    std::vector<char> rows;
    uint64_t end = header.headerLength;
    const auto write = [&] {
        data->Write(end, rows.data(), rows.size());
        end += rows.size();
        rows.clear();
    };
    Progress progress(m_engine->settings.progress, m_alias, m_storage->header.rowCount);
    std::string text;
    ForEachRow([&](const char* from, uint32_t) {
        progress.Add(1);
        if (!keepsDeleted && *from == DeletedRow)
            return;
        rows.insert(rows.end(), blank.begin(), blank.end());
        char* to = &*(rows.end() - header.rowLength);
        *to = *from;
        for (const CopiedField& field : fields) {
            if (!field.to->IsMemo()) {
                std::copy_n(
                    from + field.from->offset, std::min(field.from->length, field.to->length), to + field.to->offset);
                continue;
            }
            uint32_t number = MemoNumber(*field.from, from);
            if (movesMemos) {
                m_memos->Read(number, text); // a damaged one becomes empty
                number = newMemos.Write(text, field.to->type == 'M');
            }
            SetMemoNumber(*field.to, number, to);
        }
        ++header.rowCount;
        if (rows.size() > s_bytesAtATime)
            write();
    });
    rows.push_back(EndOfRows);
    write();
    if (movesMemos)
        newMemos.WriteHeader();
    data->Write(0, &header, sizeof header);
}

// Goes on with these files; the index is made anew.
void Table::Adopt(std::shared_ptr<File> data, std::shared_ptr<File> memos)
{
    const bool hadAllLocked = m_allLocked;
    m_allLocked = m_appendLocked = false;
    m_lockedRow = 0;
    const Tag4info tags = TagList();
    const Sharing sharing = m_storage->Mode();
    m_tags.clear();
    m_index.reset();
    m_memos.reset();
    m_storage = std::make_unique<Storage>(sharing, std::move(data));
    if (sharing == Sharing::Temporary) {
        m_storage->SetFile(Storage::Memo, std::move(memos));
        auto index = File::Temporary(m_engine->settings.tempFolder);
        WriteEmptyIndex(index, TableNames(m_columns, m_alias), tags, 0);
        m_storage->SetFile(Storage::Index, std::move(index));
    }
    OpenRest();
    if (sharing == Sharing::Temporary)
        Rebuild();
    if (hadAllLocked)
        TryLockAll();
}

// --- Upkeep

int Table::Pack()
{
    if (const int status = StoreChanges(); status != Done)
        return status;
    uint32_t live = 0;
    uint32_t all = 0;
    const int counted = Answer([&] {
        return m_storage->Consistently([&] {
            live = 0;
            all = m_storage->header.rowCount;
            ForEachRow([&](const char* row, uint32_t) { live += *row != DeletedRow; });
            return Done;
        });
    });
    if (counted != Done || live == all)
        return counted;
    if (live == 0 && !m_storage->IsAlone()) // else the rows would still lie in the file
        return RemoveAllRows();
    return AloneWithTable([&] {
        Rewrite(m_columns, false, false);
        return m_rebuildStatus;
    });
}

int Table::Zap(uint32_t from, uint32_t to)
{
    if (const int status = StoreChanges(); status != Done)
        return status;
    const uint32_t count = RowCount();
    if (from <= 1 && to >= count)
        return RemoveAllRows();
    for (uint32_t recNo = std::max(from, 1U); recNo <= std::min(to, count); ++recNo) {
        if (const int status = Go(recNo); status != Done)
            return status;
        if (const int status = SetDeleted(true); status != Done)
            return status;
    }
    return Done;
}

int Table::CompressMemos()
{
    if (!m_memos)
        return Done;
    return AloneWithTable([&] {
        Rewrite(m_columns, true, true);
        return Done;
    });
}

int Table::CreateIndex(const Tag4info& tags)
{
    return AloneWithTable([&] {
        m_hasIndex = true;
        WriteNewIndex(tags);
        m_storage->Forget();
        ReadTags();
        return Rebuild();
    });
}

int Table::AddTags(const Tag4info& tags)
{
    Tag4info all = TagList();
    all.items.insert(all.items.end(), tags.items.begin(), tags.items.end());
    return CreateIndex(all);
}

int Table::ChangeColumns(const Field4info& fields)
{
    return AloneWithTable([&] {
        Rewrite(MakeColumns(fields), true, false);
        return Done;
    });
}

int Table::AddColumns(const Field4info& fields)
{
    Field4info all = FieldList();
    all.items.insert(all.items.end(), fields.items.begin(), fields.items.end());
    return ChangeColumns(all);
}

int Table::RemoveColumns(const std::vector<std::string>& names)
{
    Field4info all = FieldList();
    for (const std::string& name : names)
        all.del(name);
    return ChangeColumns(all);
}

int Table::CopyTo(const std::string& base)
{
    if (const int status = Flush(); status != Done)
        return status;
    return Answer([&]() -> int {
        // An old table there goes first: its rows must never meet our memos. It may even be this one.
        if (const auto old = File::Open(base + ".dbf", File::Access::Write)) {
            if (!old->TryLock(File::Lock::Exclusive, LockByte::Presence))
                return NotOpened;
            RemoveFile(base + ".dbf");
        }
        return m_storage->Consistently([&] {
            DataHeader header = m_storage->header;
            const auto copy = [&](Storage::Part part, const char* extension) {
                auto file = File::Create(base + extension);
                std::vector<char> bytes(s_bytesAtATime);
                const uint64_t size = m_storage->At(part).Size();
                for (uint64_t at = 0; at < size;) {
                    const size_t got
                        = m_storage->Read(part, at, bytes.data(), std::min<uint64_t>(bytes.size(), size - at));
                    file->Write(at, bytes.data(), got);
                    at += std::max<size_t>(got, 1);
                }
                return file;
            };
            if (m_storage->Has(Storage::Memo))
                copy(Storage::Memo, ".fpt")->Sync();
            else
                MemoFile::WriteEmpty(*File::Create(base + ".fpt"),
                    static_cast<uint16_t>(m_engine->settings.memSizeMemo), header.memoGeneration);
            const auto index = copy(Storage::Index, ".cdx");
            constexpr size_t from = offsetof(TagHeader, bootId);
            constexpr size_t length = offsetof(TagHeader, unused) - from;
            const TagHeader closed{.redoLength = RedoSize, .stamp = header.counter};
            index->Write(from, reinterpret_cast<const char*>(&closed) + from, length);
            const auto data = copy(Storage::Data, ".dbf.new");
            data->Write(0, &header, sizeof header);
            index->Sync();
            data->Sync();
            RenameFile(base + ".dbf.new", base + ".dbf");
            return Done;
        });
    });
}

} // namespace xbase::Private
