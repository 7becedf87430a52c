#include "Common/XBase/Private/TableFiles.h"

#include "Common/XBase/Private/Failure.h"
#include "Common/XBase/Private/IndexFile.h"
#include "Common/XBase/Private/Storage.h"
#include "Common/XBase/Private/Tree.h"
#include "Common/XBase/Status.h"

#include <strings.h>

#include <algorithm>
#include <map>

namespace xbase::Private {

namespace {

constexpr size_t s_longestName = 10;
constexpr int s_longestText = 65'500;

// What a field takes in the row, whatever length was asked for; 0: no such type.
int StoredLength(char type, int wanted)
{
    switch (type) {
    case 'B':
    case '7':
    case 'T':
    case 'D':
        return 8;
    case 'I':
    case 'M':
    case 'X':
        return 4;
    case 'L':
        return 1;
    case 'C':
        return std::clamp(wanted, 1, s_longestText);
    case 'W':
        return std::clamp(wanted + wanted % 2, 2, 254);
    case 'N':
    case 'F':
        return std::clamp(wanted, 1, 20);
    default:
        return 0;
    }
}

bool IsBinary(char type)
{
    return std::string_view("BI7TMXW").find(type) != std::string_view::npos;
}

} // namespace

std::optional<FieldPlace> TableNames::FindField(std::string_view alias, std::string_view name) const
{
    if (!alias.empty()
        && (alias.size() != m_alias.size() || strncasecmp(alias.data(), m_alias.data(), alias.size()) != 0))
        return {};
    const auto found = std::ranges::find(m_columns, name.substr(0, s_longestName), &Column::name);
    if (found == m_columns.end())
        return {};
    return FieldPlace{0, found->type, found->offset, found->length};
}

std::vector<Column> MakeColumns(const Field4info& fields)
{
    std::vector<Column> columns;
    int offset = 1;
    for (const Field4info::Item& item : fields.items) {
        const int length = StoredLength(item.type, item.len);
        if (length == 0)
            throw Failure(
                ArgumentMissing, std::string("There is no field type ") + item.type + ", wanted by " + item.name);
        const bool isDecimal = item.type == 'N' || item.type == 'F';
        columns.push_back({item.name, item.type, offset, length, isDecimal ? item.dec : 0, item.code});
        offset += length;
    }
    if (columns.empty())
        throw Failure(ArgumentMissing, "A table has at least one field");
    if (offset > UINT16_MAX)
        throw Failure(RecordTooLong, "The fields are too long for one row");
    return columns;
}

int RowLength(const std::vector<Column>& columns)
{
    return columns.back().offset + columns.back().length;
}

std::vector<char> BlankRow(const std::vector<Column>& columns, size_t length)
{
    std::vector<char> row(length);
    row[0] = LiveRow;
    for (const Column& column : columns) {
        char* field = row.data() + column.offset;
        const bool isText = std::string_view("CDLNF").find(column.type) != std::string_view::npos;
        if (isText || (column.IsMemo() && column.length > 4))
            std::fill_n(field, column.length, ' ');
        else if (column.type == 'W')
            for (int i = 0; i + 1 < column.length; i += 2)
                field[i] = ' ';
    }
    return row;
}

void WriteEmptyData(File& file, const std::vector<Column>& columns, DataHeader& header)
{
    const size_t length = sizeof(DataHeader) + columns.size() * sizeof(ColumnHeader) + BytesAfterColumns;
    if (length > UINT16_MAX)
        throw Failure(RecordTooLong, "A table can't have so many fields");
    header.headerLength = static_cast<uint16_t>(length);
    header.rowLength = static_cast<uint16_t>(RowLength(columns));
    header.flags = DataHeader::HasIndex;
    if (std::ranges::any_of(columns, &Column::IsMemo))
        header.flags |= DataHeader::HasMemo;

    std::vector<char> bytes(length + 1);
    Store(bytes.data(), header);
    char* at = bytes.data() + sizeof header;
    for (const Column& column : columns) {
        ColumnHeader stored;
        std::copy_n(column.name.data(), std::min(column.name.size(), s_longestName), stored.name);
        stored.type = column.type;
        stored.offset = static_cast<uint32_t>(column.offset);
        stored.length = static_cast<uint8_t>(column.length);
        stored.decimals = static_cast<uint8_t>(column.type == 'C' ? column.length >> 8 : column.decimals);
        stored.flags = static_cast<uint8_t>((IsBinary(column.type) ? ColumnHeader::Binary : 0)
            | (column.code == AutoIncrement ? ColumnHeader::AutoIncrement : 0)
            | (column.code == AutoTimestamp ? ColumnHeader::AutoTimestamp : 0));
        Store(at, stored);
        at += sizeof stored;
    }
    *at = EndOfColumns;
    bytes.back() = EndOfRows;
    file.Write(0, bytes.data(), bytes.size());
}

void WriteEmptyIndex(const std::shared_ptr<File>& file, const Names& names, const Tag4info& tags, uint32_t stamp)
{
    constexpr size_t firstRedoPage = 4096; // the rest of the area stays a hole until a change needs it
    TagHeader directory;
    directory.keyLength = static_cast<uint16_t>(DirectoryFormat.length);
    directory.options |= TagHeader::Directory;
    directory.redoLength = RedoSize;
    directory.stamp = stamp;
    std::vector<char> start(RedoOffset + firstRedoPage);
    Store(start.data(), directory);

    std::vector<TagHeader> headers;
    std::vector<KeyFormat> formats;
    std::map<std::string, uint32_t> offsets; // by name, as the directory wants them
    for (const Tag4info::Item& tag : tags.items) {
        const auto key = Expression::Compile(tag.key, names);
        if (!tag.filter.empty() && Expression::Compile(tag.filter, names)->ResultKind() != Kind::Logical)
            throw Failure(BadExpression, "The filter of the tag " + tag.name + " is no condition");
        const KeyFormat format = key->Format();
        if (format.length == 0)
            throw Failure(BadExpression, "The key of the tag " + tag.name + " has no width; use LEFT");

        TagHeader header;
        const std::string text = tag.key + '\0' + tag.filter + '\0';
        if (text.size() > sizeof header.text)
            throw Failure(BadExpression, "Key and filter of the tag " + tag.name + " are too long");
        header.keyLength = static_cast<uint16_t>(format.length);
        header.options = static_cast<uint8_t>(header.options | (tag.unique != 0 ? TagHeader::Unique : 0)
            | (tag.filter.empty() ? 0 : TagHeader::HasFilter));
        header.descending = tag.descending ? 1 : 0;
        header.keyTextLength = header.filterPosition = static_cast<uint16_t>(tag.key.size() + 1);
        header.filterLength = static_cast<uint16_t>(tag.filter.size() + 1);
        std::ranges::copy(text, header.text);
        offsets[tag.name] = FirstTagHeader + static_cast<uint32_t>(headers.size() * sizeof header);
        headers.push_back(header);
        formats.push_back(format);
    }
    if (offsets.size() != tags.items.size())
        throw Failure(BadExpression, "Two tags have the same name");

    file->Write(0, start.data(), start.size());
    // The directory's blocks follow the headers, its root last: a rebuild keeps everything up to there.
    file->Resize(FirstTagHeader + headers.size() * sizeof(TagHeader));
    if (!headers.empty())
        file->Write(FirstTagHeader, headers.data(), headers.size() * sizeof(TagHeader));

    Storage storage(Sharing::Temporary, nullptr);
    storage.SetFile(Storage::Index, file);
    PageCache cache(0);
    IndexFile index(storage, cache);
    Tree directoryTree(index, 0, DirectoryFormat);
    TreeBuilder list(directoryTree, FirstTagHeader + static_cast<uint32_t>(headers.size() * sizeof(TagHeader)));
    for (const auto& [name, offset] : offsets) {
        std::array<uint8_t, 10> key;
        key.fill(' ');
        std::copy_n(name.data(), std::min(name.size(), key.size()), key.data());
        list.Add(key, offset);
    }
    list.Finish();
    for (size_t i = 0; i < headers.size(); ++i)
        Tree(index, FirstTagHeader + static_cast<uint32_t>(i * sizeof(TagHeader)), formats[i]).Clear();
    index.Write();
}

} // namespace xbase::Private
