#include "Products/Mirell/BatchTools/Dates/CDateRun.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/BatchTools/Files/ChangeFiles.h"
#include "Products/Mirell/FileOperations/ExplainWriteError.h"

#include <QJsonArray>

using namespace Qt::StringLiterals;
using orv::FileTime;
using orv::Result;

static const QString s_journalName = u"Unfinished change of dates"_s;
static std::binary_semaphore s_turn(1);

CDateRun::CDateRun(CDataManager& dataManager, CBatchTimeStamp& dates)
    : m_dataManager(dataManager)
    , m_dates(dates)
    , m_turn(s_turn)
{
}

Result<> CDateRun::Begin(
    const CDirRefTable& files, const IsCancelled& isCancelled, const std::function<void()>& onPlanned)
{
    if (!TakeTurn(isCancelled))
        return {};
    for (const DirEntryRefCountPtr& file : files)
        if (!isCancelled())
            m_dates.Look(*file);
    QSet<QString> folders;
    QJsonArray list;
    for (const DirEntryRefCountPtr& file : files) {
        if (isCancelled())
            return {};
        const QString path = file->GetPath();
        const Result<FileTime> time = m_dates.ComputeNewTime(*file);
        m_newTimes.insert(file->GetUniqueID(), time);
        if (!time)
            continue; // its line in the log will say why
        folders.insert(orv::GetParentPath(path));
        list << QJsonArray{path, qint64(m_dates.GetOwnDate(*file).value_or(FileTime::None)), qint64(*time),
            !file->IsFolder() && file->IsReadOnly()};
    }
    onPlanned();
    if (isCancelled())
        return {};
    m_journal.emplace(m_dataManager, s_journalName).Begin(folders);
    const auto noted = m_journal->Write({{u"source"_s, m_dates.source}, {u"taken"_s, m_dates.writesTaken},
        {u"digitized"_s, m_dates.writesDigitized}, {u"dateTime"_s, m_dates.writesDateTime}, {u"files"_s, list}});
    if (!noted)
        return orv::Failure(orv::Str(260007, "No date was changed, because the new ones couldn't be noted")
                                .arg(ExplainWriteError(noted.error()))
                                .toStdString());
    return {};
}

Result<> CDateRun::Change(const DirEntryRefCountPtr& file) const
{
    const Result<FileTime> time = m_newTimes.value(file->GetUniqueID());
    return time ? m_dates.Change(file, *time) : orv::Failure(time.error().message);
}

void CDateRun::End()
{
    if (m_journal)
        m_journal->End();
}

std::optional<QStringList> CDateRun::Resume(const IsCancelled& isCancelled)
{
    if (!TakeTurn(isCancelled))
        return {};
    m_journal.emplace(m_dataManager, s_journalName);
    return m_journal->ResumeAll([&](const QJsonObject& journal, bool givesUp, QStringList& leftOut) {
        return ResumeJournal(journal, givesUp, isCancelled, leftOut);
    });
}

bool CDateRun::ResumeJournal(
    const QJsonObject& journal, bool givesUp, const IsCancelled& isCancelled, QStringList& leftOut)
{
    m_dates.source = CBatchTimeStamp::Source(journal[u"source"].toInt());
    m_dates.writesTaken = journal[u"taken"].toBool();
    m_dates.writesDigitized = journal[u"digitized"].toBool();
    m_dates.writesDateTime = journal[u"dateTime"].toBool();
    CDirRefTable changed;
    const auto resume = [&](const DirEntryRefCountPtr& file, const QJsonArray& noted) {
        if (noted[3].toBool())
            file->SetReadOnly(true); // again, when it was one of the last
        // Another date is the new one already, or a person has given the file a better one since.
        if (m_dates.GetOwnDate(*file).value_or(FileTime::None) == FileTime(noted[1].toInteger())) {
            const CWritableForNow writable(file);
            return !givesUp && m_dates.Change(file, FileTime(noted[2].toInteger()));
        }
        if (m_dates.source == CBatchTimeStamp::ExifDates)
            changed.Add(file);
        return true;
    };
    if (!m_journal->ForEachFile(journal, isCancelled, leftOut, resume))
        return false;
    SetApartBeforeScan(changed); // others may have put the next card's pictures there
    for (const DirEntryRefCountPtr& file : changed)
        file->CommitRecord(true); // which may not have followed any more
    return true;
}
