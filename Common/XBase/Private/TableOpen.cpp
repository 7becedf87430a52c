#include "Common/XBase/Code4.h"
#include "Common/XBase/Private/Table.h"

#include <strings.h>

#include <algorithm>
#include <filesystem>
#include <random>

namespace xbase::Private {

namespace {

constexpr std::string_view s_dataExtension = ".dbf";

std::string WithoutExtension(const std::string& path)
{
    const size_t base = path.size() - std::min(path.size(), s_dataExtension.size());
    return strcasecmp(path.c_str() + base, s_dataExtension.data()) == 0 ? path.substr(0, base) : path;
}

File::Access AccessOf(const Storage& storage)
{
    return storage.IsWritable() ? File::Access::Write : File::Access::Read;
}

void CheckVersion(const DataHeader& header, const std::string& path)
{
    constexpr uint8_t known[] = {0x03, 0x30, 0x31, 0x32, 0xF5};
    constexpr uint8_t foreign[] = {0x02, 0x43, 0x63, 0x83, 0x8B, 0x8E, 0xCB, 0xE5, 0xFB}; // with other memos or fields
    if (std::ranges::find(foreign, header.version) != std::end(foreign))
        throw Failure(ForeignVariant, path + " is a table of a kind that isn't supported");
    if (std::ranges::find(known, header.version) == std::end(known))
        throw Failure(NotADataFile, path + " is no table");
    constexpr int encrypted = 0x100;
    if (header.version == 0x03 && header.mark != DataHeader::OwnMark && header.unused == encrypted)
        throw Failure(ForeignVariant, path + " is encrypted");
}

uint16_t MemoGenerationOf(const std::string& path)
{
    MemoHeader header;
    if (const auto file = File::Open(path, File::Access::Read))
        file->Read(0, &header, sizeof header);
    return header.generation;
}

} // namespace

Table::Table(Engine& engine, const std::string& path)
    : m_engine(&engine)
    , m_path(path)
    , m_alias(std::filesystem::path(WithoutExtension(path)).filename())
{
}

Table::~Table()
{
    Close();
}

std::string Table::Beside(std::string_view extension) const
{
    return WithoutExtension(m_path) + '.' + std::string(extension);
}

// --- Opening

std::unique_ptr<Table> Table::Open(Engine& engine, const std::string& path)
{
    const Code4& settings = engine.settings;
    std::unique_ptr<Table> table(new Table(engine, NameOnDisk(WithoutExtension(path) + std::string(s_dataExtension))));
    // Without its index a table can only be changed by who has it to himself: the others' index would get old.
    table->m_hasIndex = settings.autoOpen;
    const bool reads = settings.readOnly || (settings.accessMode == 0 && !settings.autoOpen);
    table->OpenData(reads ? Sharing::ReadOnly : settings.accessMode != 0 ? Sharing::Alone : Sharing::Shared);
    table->OpenRest();
    engine.tables.push_back(table.get());
    return table;
}

void Table::OpenData(Sharing sharing)
{
    for (;;) {
        auto file = File::Open(m_path, sharing == Sharing::ReadOnly ? File::Access::Read : File::Access::Write);
        if (!file)
            throw Failure(FileMissing, "There is no table " + m_path, ENOENT);
        m_storage = std::make_unique<Storage>(sharing, file);
        if (!m_storage->TakePresence())
            throw Failure(NotOpened, "Somebody else uses the table " + m_path);
        if (file->IsAt(m_path)) // else it was replaced while we waited
            return;
    }
}

// What comes after the data file is open and the presence lock taken.
void Table::OpenRest()
{
    DataHeader header;
    if (m_storage->At(Storage::Data).Read(0, &header, sizeof header) != sizeof header)
        throw Failure(NotADataFile, m_path + " is too short for a table");
    CheckVersion(header, m_path);
    m_storage->header = header;
    ReadColumns(header);
    SettleNewFiles();
    OpenMemos();
    OpenIndex();
    PrepareBuffer();
    m_counterAtOpen = m_storage->header.counter;
}

void Table::ReadColumns(const DataHeader& header)
{
    const auto damaged = [&] { return Failure(NotADataFile, "The header of " + m_path + " is damaged"); };
    if (header.headerLength <= sizeof header || header.rowLength < 2)
        throw damaged();
    std::vector<char> bytes(header.headerLength - sizeof header);
    if (m_storage->At(Storage::Data).Read(sizeof header, bytes.data(), bytes.size()) != bytes.size())
        throw damaged();

    m_columns.clear();
    m_columns.reserve(bytes.size() / sizeof(ColumnHeader));
    int offset = 1;
    for (size_t at = 0; at + sizeof(ColumnHeader) <= bytes.size() && bytes[at] != EndOfColumns;
         at += sizeof(ColumnHeader)) {
        const auto stored = Private::Load<ColumnHeader>(bytes.data() + at);
        Column column;
        column.name.assign(stored.name, strnlen(stored.name, sizeof stored.name));
        column.type = stored.type;
        column.offset = offset;
        column.length = stored.length + (stored.type == 'C' ? stored.decimals << 8 : 0);
        column.decimals = stored.type == 'C' ? 0 : stored.decimals;
        if (header.mark == DataHeader::OwnMark)
            column.code = stored.flags & ColumnHeader::AutoIncrement ? AutoIncrement
                : stored.flags & ColumnHeader::AutoTimestamp         ? AutoTimestamp
                                                                     : PlainField;
        const int needed = std::string_view("B7TD").find(column.type) != std::string_view::npos ? 8
            : column.type == 'I' || column.IsMemo()                                             ? 4
                                                                                                : 1;
        if (column.length < needed)
            throw damaged();
        offset += column.length;
        constexpr char hidden = '0'; // other programs keep their null flags there
        if (column.type != hidden)
            m_columns.push_back(std::move(column));
    }
    if (m_columns.empty() || offset > header.rowLength)
        throw damaged();
}

// Whatever a rewriting was killed with. It had the table to itself, and we have the presence lock: it is over.
void Table::SettleNewFiles()
{
    if (!m_storage->IsWritable())
        return;
    const std::string memos = Beside("fpt.new");
    if (FileExists(memos)) {
        if (MemoGenerationOf(memos) == m_storage->header.memoGeneration)
            RenameFile(memos, Beside("fpt"));
        else
            RemoveFile(memos);
    }
    for (const char* extension : {"dbf.new", "cdx.new"})
        if (const std::string path = Beside(extension); FileExists(path))
            RemoveFile(path);
}

void Table::OpenMemos()
{
    const auto column = std::ranges::find_if(m_columns, &Column::IsMemo);
    if (column == m_columns.end())
        return;
    m_memoNumberLength = column->length;
    if (m_storage->Mode() != Sharing::Temporary) {
        std::string path = NameOnDisk(Beside("fpt"));
        if (const std::string fresh = Beside("fpt.new"); !m_storage->IsWritable() && FileExists(fresh)
            && MemoGenerationOf(fresh) == m_storage->header.memoGeneration)
            path = fresh;
        auto file = File::OpenCommon(path, AccessOf(*m_storage));
        if (!file)
            throw Failure(FileMissing, "There is no memo file " + path, ENOENT);
        m_storage->SetFile(Storage::Memo, std::move(file));
    }
    m_memos = std::make_unique<MemoFile>(*m_storage);
    m_memos->Open();
}

void Table::OpenIndex()
{
    m_index = std::make_unique<IndexFile>(*m_storage, m_engine->cache);
    m_storage->rebuild = [this] { Rebuild(); };
    if (m_storage->Mode() == Sharing::Temporary) {
        ReadTags();
        return;
    }
    if (!m_hasIndex) {
        // The index on disk must not seem to fit when we are killed in a change.
        m_storage->header.counter = NextCounter(m_storage->header.counter);
        UseTagsInMemory({});
        return;
    }

    bool isOwn = m_storage->header.mark == DataHeader::OwnMark;
    if (auto file = File::OpenCommon(NameOnDisk(Beside("cdx")), AccessOf(*m_storage))) {
        m_storage->SetFile(Storage::Index, std::move(file));
        isOwn = ReadTags() && isOwn;
    } else if (isOwn) {
        throw Failure(IndexDamaged, "There is no index " + Beside("cdx"), ENOENT);
    }
    if (isOwn)
        m_storage->Check();
    else
        AdoptForeign();
}

bool Table::ReadTags()
{
    m_tags.clear();
    return m_storage->WithoutLooking([&] {
        std::vector<std::pair<uint32_t, std::string>> found;
        const Tree directory(*m_index, 0, DirectoryFormat);
        constexpr size_t most = 1000;
        for (Position at = directory.First(); at; at = directory.Next(at)) {
            std::array<char, 10> name{};
            directory.KeyAt(at, reinterpret_cast<uint8_t*>(name.data()));
            const std::string_view text(name.data(), name.size());
            found.emplace_back(directory.Row(at), text.substr(0, text.find_last_not_of(' ') + 1));
            if (found.size() > most)
                throw Failure(IndexDamaged, "The list of tags is damaged");
        }
        m_tags.reserve(found.size());
        std::ranges::sort(found); // the order in which they were made
        uint32_t end = Private::Load<uint32_t>(m_index->Block(0)) + BlockSize;
        for (auto& [offset, name] : found) {
            ReadTag(std::move(name), offset);
            end = std::max<uint32_t>(end, offset + sizeof(TagHeader));
        }
        m_storage->indexHead = end;
        return Private::Load<uint32_t>(m_index->Block(0) + offsetof(TagHeader, redoLength)) == RedoSize;
    });
}

void Table::ReadTag(std::string name, uint32_t headerOffset)
{
    TagHeader header;
    std::memcpy(static_cast<void*>(&header), m_index->Block(headerOffset), BlockSize);
    std::memcpy(header.text, m_index->Block(headerOffset + BlockSize), BlockSize);
    const auto textAt = [&](size_t position, size_t length) {
        const size_t from = std::min(position, sizeof header.text);
        const std::string_view text(header.text + from, std::min(length, sizeof header.text - from));
        return std::string(text.substr(0, text.find('\0')));
    };

    Tag tag;
    tag.name = std::move(name);
    tag.key = textAt(header.keyPosition, header.keyTextLength);
    if (header.options & TagHeader::HasFilter)
        tag.filter = textAt(header.filterPosition, header.filterLength);
    tag.unique = header.options & TagHeader::Unique ? DuplicateKey : 0;
    tag.descending = header.descending != 0;
    const TableNames names(m_columns, m_alias);
    try {
        tag.keyExpression = Expression::Compile(tag.key, names, &tag.keyText);
        if (!tag.filter.empty())
            tag.filterExpression = Expression::Compile(tag.filter, names, &tag.filterText);
    } catch (const Failure&) {
        return; // it names a column that is gone, or speaks another program's language: nobody can use it
    }
    const KeyFormat format = tag.keyExpression->Format();
    if (format.length == 0 || (tag.filterExpression && tag.filterExpression->ResultKind() != Kind::Logical))
        return;
    tag.tree = std::make_unique<Tree>(*m_index, headerOffset, format);
    m_tags.push_back(std::move(tag));
}

Field4info Table::FieldList() const
{
    Field4info list;
    for (const Column& column : m_columns)
        list.items.push_back({column.name, column.type, column.length, column.decimals, column.code});
    return list;
}

Tag4info Table::TagList() const
{
    Tag4info list;
    for (const Tag& tag : m_tags)
        list.items.push_back({tag.name, tag.key, tag.filter, tag.unique, tag.descending});
    return list;
}

void Table::UseTagsInMemory(const Tag4info& tags)
{
    auto file = File::Temporary(m_engine->settings.tempFolder);
    WriteEmptyIndex(file, TableNames(m_columns, m_alias), tags, m_storage->header.counter);
    m_storage->SetFile(Storage::Index, std::move(file));
    m_storage->Forget();
    ReadTags();
}

// A table of another program has the right rows, but nobody knows whether its index belongs to them.
void Table::AdoptForeign()
{
    const Tag4info tags = TagList();
    if (!m_storage->IsWritable()) {
        UseTagsInMemory(tags);
        m_storage->WithoutLooking([&] { Rebuild(); });
        return;
    }

    File& data = m_storage->At(Storage::Data);
    if (!data.TryLock(File::Lock::Exclusive, LockByte::Presence))
        throw Failure(NotOpened, "Somebody else uses the table " + m_path);
    WriteNewIndex(tags);

    DataHeader& header = m_storage->header;
    header.memoGeneration = 0;
    if (m_memos) {
        const BigEndian<uint16_t> generation = header.memoGeneration;
        m_storage->At(Storage::Memo).Write(offsetof(MemoHeader, generation), &generation, sizeof generation);
    }
    header.nextId = 1; // the tag of the ids knows better
    header.counter = 2;
    header.mark = DataHeader::OwnMark;
    constexpr size_t from = offsetof(DataHeader, memoGeneration);
    data.Write(from, reinterpret_cast<const char*>(&header) + from, sizeof header - from);

    m_storage->Forget();
    ReadTags();
    m_storage->Check();
    if (m_storage->Mode() == Sharing::Shared)
        data.TryLock(File::Lock::Shared, LockByte::Presence);
}

// Replaces the index by an empty one that belongs to nothing, so that Check fills it. Only with the table to oneself.
void Table::WriteNewIndex(const Tag4info& tags)
{
    if (m_storage->Mode() == Sharing::Temporary) {
        UseTagsInMemory(tags);
        return;
    }
    const std::string path = Beside("cdx.new");
    WriteEmptyIndex(File::Create(path), TableNames(m_columns, m_alias), tags, 0);
    RenameFile(path, NameOnDisk(Beside("cdx")));
    m_storage->SetFile(Storage::Index, File::OpenCommon(NameOnDisk(Beside("cdx")), File::Access::Write));
}

void Table::PrepareBuffer()
{
    m_blank = BlankRow(m_columns, m_storage->header.rowLength);
    m_buffer = m_loaded = m_before = m_window = m_blank;
    m_isTouched = false;
    m_windowRows = 0;
}

// --- Creating

std::unique_ptr<Table> Table::Create(
    Engine& engine, const char* pathOrNull, const Field4info& fields, const Tag4info& tags)
{
    const Code4& settings = engine.settings;
    static std::minstd_rand s_generations(std::random_device{}());
    DataHeader header;
    header.codePage = static_cast<uint8_t>(settings.codePage);
    header.memoGeneration = static_cast<uint16_t>(s_generations());
    const auto columns = MakeColumns(fields);
    const bool hasMemos = std::ranges::any_of(columns, &Column::IsMemo);
    const auto memoBlockSize = static_cast<uint16_t>(settings.memSizeMemo);

    if (!pathOrNull || settings.createTemp) {
        std::unique_ptr<Table> table(new Table(engine, ""));
        table->m_alias = "TEMP" + std::to_string(++engine.temporaryTables);
        const auto makeFile = [&] { return File::Temporary(settings.tempFolder); };
        auto data = makeFile();
        WriteEmptyData(*data, columns, header);
        table->m_storage = std::make_unique<Storage>(Sharing::Temporary, data);
        if (hasMemos) {
            table->m_storage->SetFile(Storage::Memo, makeFile());
            MemoFile::WriteEmpty(table->m_storage->At(Storage::Memo), memoBlockSize, header.memoGeneration);
        }
        auto index = makeFile();
        WriteEmptyIndex(index, TableNames(columns, table->m_alias), tags, header.counter);
        table->m_storage->SetFile(Storage::Index, std::move(index));
        table->OpenRest();
        engine.tables.push_back(table.get());
        return table;
    }

    // The data file appears last and whole: until then there is no table.
    const Table names(engine, WithoutExtension(pathOrNull) + std::string(s_dataExtension));
    if (FileExists(names.m_path)) {
        if (settings.safety)
            throw Failure(NotOpened, "There is a table " + names.m_path + " already");
        const auto old = File::Open(names.m_path, File::Access::Write);
        if (old && !old->TryLock(File::Lock::Exclusive, LockByte::Presence))
            throw Failure(NotOpened, "Somebody else uses the table " + names.m_path);
        RemoveFile(names.m_path);
    }
    // Even without memo columns: some readers take a binary number for one and insist on the file.
    MemoFile::WriteEmpty(*File::Create(names.Beside("fpt")), memoBlockSize, header.memoGeneration);
    WriteEmptyIndex(File::Create(names.Beside("cdx")), TableNames(columns, names.m_alias), tags, header.counter);
    WriteEmptyData(*File::Create(names.Beside("dbf.new")), columns, header);
    RenameFile(names.Beside("dbf.new"), names.m_path);
    return Open(engine, names.m_path);
}

// --- Closing

int Table::Flush()
{
    const int status = StoreChanges();
    const int written = Answer([&] {
        if (m_indexIsTorn)
            Rebuild(); // when that fails, too, the table doesn't settle and the next one to open it does it
        if (m_storage->IsAlone())
            m_index->Write();
        m_storage->Settle();
        m_storage->Sync();
        return Done;
    });
    return status != Done ? status : written;
}

int Table::Close()
{
    if (!m_storage)
        return Done;
    int status = Done;
    if (m_engine && std::erase(m_engine->tables, this) > 0) { // else it was never quite open
        std::erase(m_engine->lockRequests, this);
        if (m_storage->IsWritable() && m_storage->Mode() != Sharing::Temporary)
            status = Flush();
        const int closed = Answer([&] {
            m_storage->Close();
            return Done;
        });
        status = status != Done ? status : closed;
    }
    m_tags.clear();
    m_index.reset();
    m_memos.reset();
    m_storage.reset();
    return status;
}

} // namespace xbase::Private
