#include "Products/Mirell/BatchTools/Metadata/CMetadataRun.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CPendingWrites.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/BatchTools/Files/ChangeFiles.h"

#include <thread>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

static const QString s_journalName = u"Unfinished change of metadata"_s;
static std::binary_semaphore s_turn(1);

CMetadataRun::CMetadataRun(CDataManager& dataManager)
    : m_dataManager(dataManager)
    , m_turn(s_turn)
{
}

void CMetadataRun::Begin(const CDirRefTable& files, const CBatchSetMetadata& settings, const IsCancelled& isCancelled,
    const std::function<void()>& onPlanned)
{
    if (!TakeTurn(isCancelled))
        return;
    m_settings = &settings;
    m_categories.emplace(m_dataManager);
    m_planned.resize(size_t(files.GetCount()));
    std::atomic<int> next = 0;
    const auto plan = [&] {
        for (int i = next++; i < files.GetCount() && !isCancelled(); i = next++) {
            while (CPendingWrites::Get().Has(files[i]) && !isCancelled()) // "*" is also what was typed just now
                std::this_thread::sleep_for(20ms);
            m_planned[size_t(i)] = Plan(files[i], i);
        }
    };
    orv::OnSeveralThreads(std::min(MostFilesAtOnce, files.GetCount()), plan);
    onPlanned();
    if (!isCancelled())
        Note(files);
}

CMetadataRun::Planned CMetadataRun::Plan(const DirEntryRefCountPtr& file, int index)
{
    Planned planned;
    if (const auto now = orv::GetFileInfo(file->GetPath()))
        planned.file = CBatchJournal::Describe(*now, false);
    planned.edits
        = CApplyContext(file, *m_settings, m_settings->startNumber + index).Plan(*m_categories, planned.problems);
    return planned;
}

void CMetadataRun::Note(const CDirRefTable& files)
{
    QSet<QString> folders;
    QJsonArray list;
    for (int i = 0; i < files.GetCount(); ++i) {
        const QString path = files[i]->GetPath();
        const Planned& planned = m_planned[size_t(i)];
        QJsonArray edits;
        for (const auto& [edit, before] : planned.edits)
            edits << QJsonArray{ToJson(edit), before};
        if (edits.isEmpty() || planned.file.isEmpty())
            continue;
        folders.insert(orv::GetParentPath(path));
        list << QJsonArray{path, planned.file, files[i]->IsReadOnly(), edits};
    }
    m_journal.emplace(m_dataManager, s_journalName).Begin(folders);
    if (const auto noted = m_journal->Write({{u"files"_s, list}});
        !noted) // the home may be full or read-only, which is no reason to refuse the files
        qWarning("metadata without a journal: %s", noted.error().message.c_str());
}

QStringList CMetadataRun::Change(const DirEntryRefCountPtr& file, int index)
{
    Planned planned = m_planned[size_t(index)];
    if (!CBatchJournal::IsUntouched(file->GetPath(), planned.file)) // "*" is what others have written meanwhile
        planned = Plan(file, index);
    QStringList all = planned.problems + ApplyPlanned(file, planned.edits);
    all.removeDuplicates();
    return all;
}

void CMetadataRun::End()
{
    if (m_journal)
        m_journal->End();
}

std::optional<QStringList> CMetadataRun::Resume(const IsCancelled& isCancelled)
{
    if (!TakeTurn(isCancelled))
        return {};
    return m_journal.emplace(m_dataManager, s_journalName)
        .ResumeAll([&](const QJsonObject& journal, bool givesUp, QStringList& leftOut) {
            return ResumeJournal(journal, givesUp, isCancelled, leftOut);
        });
}

bool CMetadataRun::ResumeJournal(
    const QJsonObject& journal, bool givesUp, const IsCancelled& isCancelled, QStringList& leftOut)
{
    const auto isInFile = [](const PlannedEdit& planned) { return IsInFile(planned.edit.tag); };
    return m_journal->ForEachFile(
        journal, isCancelled, leftOut, [&](const DirEntryRefCountPtr& file, const QJsonArray& noted) {
            if (noted[2].toBool())
                file->SetReadOnly(true); // again, when it was one of the last
            std::vector<PlannedEdit> all, missing;
            for (const QJsonValue planned : noted[3].toArray())
                all.push_back({ToFieldEdit(planned[0].toObject()), planned[1].toString()});
            // A field that says something else has its new value, or a person has given it a better one since.
            CFileValues values(file);
            std::ranges::copy_if(
                all, std::back_inserter(missing), [&](const PlannedEdit& planned) { return values.HasStill(planned); });
            if (missing.empty())
                return true;
            // We write all that goes into a file at once. If it doesn't say that, somebody else was there, perhaps with
            // the next card's picture.
            std::vector<PlannedEdit> ofFile;
            std::ranges::copy_if(all, std::back_inserter(ofFile), isInFile);
            const bool isOurs = file->IsFolder() || CBatchJournal::IsUntouched(file->GetPath(), noted[1].toArray())
                || (!ofFile.empty()
                    && std::ranges::all_of(ofFile, [&](const PlannedEdit& planned) { return values.HasNew(planned); }));
            const CWritableForNow writable(file);
            return !givesUp && isOurs && ApplyPlanned(file, missing).isEmpty();
        });
}
