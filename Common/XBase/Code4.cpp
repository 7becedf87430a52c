#include "Common/XBase/Code4.h"

#include "Common/Base/UpperCase.h"
#include "Common/XBase/Private/Engine.h"
#include "Common/XBase/Private/Table.h"

#include <algorithm>

namespace xbase {

using Private::Failure;
using Private::Table;

Code4::Code4()
    : m_engine(std::make_unique<Private::Engine>(*this))
{
}

Code4::~Code4()
{
    closeAll();
}

const char* Code4::errorText(int code)
{
    switch (code) {
    case Done:
        return "no error";
    case DuplicateKey:
        return "another row has the same key";
    case NotLocked:
        return "somebody else has locked it";
    case NotOpened:
        return "somebody else uses the table";
    case NoTag:
        return "the table has no tag";
    case LockRequired:
        return "the row has to be locked before it is changed";
    case FileFailed:
        return "reading or writing a file failed";
    case FileMissing:
        return "the file does not exist";
    case ReadOnlyTable:
        return "the table was opened for reading";
    case NotADataFile:
        return "the file is no table, or its header is damaged";
    case ForeignVariant:
        return "the table was compressed or encrypted by another program";
    case RecordTooLong:
        return "the row is too long";
    case IndexDamaged:
        return "the index is missing or damaged";
    case UnknownTag:
        return "the table has no tag of this name";
    case MemoDamaged:
        return "a memo is damaged";
    case BadExpression:
        return "the expression is wrong";
    case RelationNotReady:
        return "the relation has not been started";
    case NoRecord:
        return "there is no current row";
    case ArgumentMissing:
        return "an argument is missing or wrong";
    default:
        return "unknown error";
    }
}

template<typename Make>
std::unique_ptr<Data4> Code4::Opened(const std::string& name, Make&& make)
{
    try {
        m_engine->cache.SetSize(bufferBytes);
        return std::make_unique<Data4>(make());
    } catch (const Failure& failure) {
        m_engine->Report(failure, name, errOpen);
        return nullptr;
    }
}

std::unique_ptr<Data4> Code4::open(const std::string& utf8Path)
{
    return Opened(utf8Path, [&] { return Table::Open(*m_engine, utf8Path); });
}

std::unique_ptr<Data4> Code4::create(const char* utf8PathOrNull, const Field4info& fields, const Tag4info& tags)
{
    return Opened(
        utf8PathOrNull ? utf8PathOrNull : "", [&] { return Table::Create(*m_engine, utf8PathOrNull, fields, tags); });
}

int Code4::closeAll()
{
    int status = Done;
    while (!m_engine->tables.empty())
        if (const int closed = m_engine->tables.back()->Close(); closed != Done)
            status = closed;
    return status;
}

// Index pages are always kept in memory as far as `bufferBytes` reaches, and tables held alone buffer their writes.
int Code4::optAll()
{
    m_engine->cache.SetSize(bufferBytes);
    return Done;
}

int Code4::lockAdd(Data4& table)
{
    auto& requests = m_engine->lockRequests;
    if (std::ranges::find(requests, &table.table()) == requests.end())
        requests.push_back(&table.table());
    return Done;
}

// Waiting for one table while others are locked could block two programs for ever: all at once, or none.
int Code4::lock()
{
    const auto requests = std::exchange(m_engine->lockRequests, {});
    const auto tryAll = [&] {
        const auto failed = std::ranges::find_if_not(requests, &Table::TryLockAll);
        if (failed == requests.end())
            return true;
        std::for_each(requests.begin(), failed, [](Table* table) { table->Unlock(); });
        return false;
    };
    try {
        if (!m_engine->Patiently(tryAll))
            return NotLocked;
    } catch (const Failure& failure) {
        return m_engine->Report(failure, {});
    }
    for (Table* table : requests)
        table->LockAll(); // reloads its current row
    return Done;
}

void Code4::lockClear()
{
    m_engine->lockRequests.clear();
}

int Code4::unlock()
{
    int status = Done;
    for (Table* table : m_engine->tables)
        if (const int unlocked = table->Unlock(); unlocked != Done)
            status = unlocked;
    return status;
}

int Code4::calcCreate(Data4& table, std::string_view text, std::string_view name)
{
    const std::string stored = orv::ToUpper(name);
    const auto before = m_engine->calculations.find(stored);
    if (before != m_engine->calculations.end())
        m_engine->calculations.erase(before);
    if (const int status = table.table().CheckExpression(text); status != Done)
        return status;
    m_engine->calculations.emplace(stored, text);
    return Done;
}

int Code4::replaceTable(const std::string& fromBase, const std::string& toBase)
{
    try {
        return Private::ReplaceTable(fromBase, toBase);
    } catch (const Failure& failure) {
        return failure.status;
    }
}

Code4::Survey Code4::survey(const std::string& base)
{
    try {
        return Private::SurveyTable(base);
    } catch (const Failure&) {
        return {};
    }
}

int Code4::fillCutMemos(const std::string& base)
{
    try {
        return Private::FillCutMemos(base);
    } catch (const Failure& failure) {
        return failure.status;
    }
}

int Code4::repairHeader(const std::string& dbfPath)
{
    try {
        return Private::RepairHeader(dbfPath);
    } catch (const Failure& failure) {
        return failure.status;
    }
}

int Code4::claim(const std::string& dbfPath)
{
    try {
        const auto file = Private::File::Open(dbfPath, Private::File::Access::Write);
        return file && file->TryLock(Private::File::Lock::Exclusive, Private::LockByte::Claim) ? file->Detach() : -1;
    } catch (const Failure&) {
        return -1;
    }
}

bool Code4::claimed(const std::string& dbfPath)
{
    try {
        const auto file = Private::File::Open(dbfPath, Private::File::Access::Read);
        return file && file->IsLocked(Private::LockByte::Claim);
    } catch (const Failure&) {
        return false;
    }
}

} // namespace xbase
