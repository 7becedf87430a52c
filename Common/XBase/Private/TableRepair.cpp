// What is done to the files of tables that nobody has open.
#include "Common/XBase/Private/MemoFile.h"
#include "Common/XBase/Private/Storage.h"
#include "Common/XBase/Private/TableFiles.h"
#include "Common/XBase/Status.h"

namespace xbase::Private {

namespace {

std::shared_ptr<File> OpenAlone(const std::string& path)
{
    auto file = File::Open(path, File::Access::Write);
    if (!file)
        throw Failure(FileMissing, "There is no table " + path, ENOENT);
    if (!file->TryLock(File::Lock::Exclusive, LockByte::Presence))
        throw Failure(NotOpened, "Somebody else uses the table " + path);
    return file;
}

DataHeader HeaderOf(const File& file)
{
    DataHeader header;
    if (file.Read(0, &header, sizeof header) != sizeof header)
        throw Failure(NotADataFile, "The file is too short for a table");
    return header;
}

bool HasEndOfColumns(const File& file, const DataHeader& header)
{
    if (header.headerLength <= sizeof header || header.rowLength < 2)
        return false;
    std::vector<char> bytes(header.headerLength);
    file.Read(0, bytes.data(), bytes.size());
    for (size_t at = sizeof header; at < bytes.size(); at += sizeof(ColumnHeader))
        if (bytes[at] == EndOfColumns)
            return at > sizeof header;
    return false;
}

// Where the memos should end; 0 when they do. The last block needn't be full.
uint64_t FindEndOfCutMemos(const File& file)
{
    MemoHeader header;
    if (file.Read(0, &header, sizeof header) != sizeof header || header.blockSize == 0)
        return 0;
    const uint64_t end = uint64_t{header.nextFree} * header.blockSize;
    return file.Size() + header.blockSize <= end ? end : 0;
}

} // namespace

Code4::Survey SurveyTable(const std::string& base)
{
    const auto file = File::Open(base + ".dbf", File::Access::Read);
    if (!file)
        return {};
    const DataHeader header = HeaderOf(*file);
    if (!HasEndOfColumns(*file, header))
        return {};
    const uint64_t size = file->Size();
    const uint64_t room = size > header.headerLength ? (size - header.headerLength) / header.rowLength : 0;
    const auto memos = File::Open(base + ".fpt", File::Access::Read);
    Code4::Survey survey{true, static_cast<uint32_t>(std::min<uint64_t>(room, header.rowCount))};
    survey.changes = header.counter;
    survey.lostRows = header.rowCount - survey.rows;
    survey.areMemosCut = memos && survey.rows > 0 && FindEndOfCutMemos(*memos) != 0;
    // Who has it open looks after it, and may be in the middle of a change.
    if ((survey.lostRows > 0 || survey.areMemosCut)
        && (file->IsLocked(LockByte::Presence) || HeaderOf(*file).counter != header.counter))
        return {.isTable = true, .rows = survey.rows, .changes = header.counter};
    return survey;
}

int FillCutMemos(const std::string& base)
{
    const auto table = OpenAlone(base + ".dbf");
    const auto memos = File::Open(base + ".fpt", File::Access::Write);
    if (const uint64_t end = memos ? FindEndOfCutMemos(*memos) : 0) {
        memos->Write(end - 1, "", 1);
        memos->Sync();
    }
    return Done;
}

int RepairHeader(const std::string& dataPath)
{
    const auto file = OpenAlone(dataPath);
    DataHeader header = HeaderOf(*file);
    if (!HasEndOfColumns(*file, header))
        return NotADataFile;

    const uint64_t size = file->Size();
    uint64_t rows = size > header.headerLength ? (size - header.headerLength) / header.rowLength : 0;
    for (; rows > 0; --rows) {
        char first = 0;
        file->Read(header.headerLength + (rows - 1) * header.rowLength, &first, 1);
        if (first == LiveRow || first == DeletedRow)
            break;
    }
    header.rowCount = static_cast<uint32_t>(std::min<uint64_t>(rows, UINT32_MAX - 1));
    header.counter = (header.counter | 1) + 2; // no index fits any more
    file->Write(0, &header, sizeof header);
    file->Sync();
    return Done;
}

// The memo file goes first, under a name from which it is only taken once the new data file is in its place.
int ReplaceTable(const std::string& fromBase, const std::string& toBase)
{
    const auto from = OpenAlone(fromBase + ".dbf");
    DataHeader header = HeaderOf(*from);
    std::shared_ptr<File> to;
    if (FileExists(toBase + ".dbf")) {
        to = OpenAlone(toBase + ".dbf");
        const DataHeader old = HeaderOf(*to);
        if (header.memoGeneration == old.memoGeneration)
            ++header.memoGeneration;
        header.counter = (std::max(header.counter, old.counter) | 1) + 2;
        if (const auto memos = File::Open(fromBase + ".fpt", File::Access::Write)) {
            const BigEndian<uint16_t> generation = header.memoGeneration;
            memos->Write(offsetof(MemoHeader, generation), &generation, sizeof generation);
            memos->Sync();
        }
        from->Write(0, &header, sizeof header);
        from->Sync();
    }
    const bool hasMemos = RenameFile(fromBase + ".fpt", toBase + ".fpt.new");
    RenameFile(fromBase + ".dbf", toBase + ".dbf");
    if (hasMemos)
        RenameFile(toBase + ".fpt.new", toBase + ".fpt");
    RenameFile(fromBase + ".cdx", toBase + ".cdx");
    return Done;
}

} // namespace xbase::Private
