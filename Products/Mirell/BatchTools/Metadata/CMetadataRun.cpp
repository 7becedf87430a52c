#include "Products/Mirell/BatchTools/Metadata/CMetadataRun.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CPendingWrites.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/BatchTools/Files/ChangeFiles.h"
#include "Products/Mirell/BatchTools/Metadata/CApplyContext.h"

#include <QJsonArray>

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

void CMetadataRun::Begin(const CDirRefTable& files, const CBatchSetMetadata& settings, const IsCancelled& isCancelled)
{
    if (!TakeTurn(isCancelled))
        return;
    CCategoryFinder categories(m_dataManager);
    m_planned.resize(size_t(files.GetCount()));
    std::atomic<int> next = 0;
    const auto plan = [&] {
        for (int i = next++; i < files.GetCount() && !isCancelled(); i = next++) {
            while (CPendingWrites::Get().Has(files[i]) && !isCancelled()) // "*" is also what was typed just now
                std::this_thread::sleep_for(20ms);
            auto& [edits, problems] = m_planned[size_t(i)];
            edits = CApplyContext(files[i], settings, settings.startNumber + i).Plan(categories, problems);
        }
    };
    orv::OnSeveralThreads(std::min(MostFilesAtOnce, files.GetCount()), plan);
    m_hasNewCategories = categories.HasAdded();
    if (!isCancelled())
        Note(files);
}

void CMetadataRun::Note(const CDirRefTable& files)
{
    QSet<QString> folders;
    QJsonArray list;
    for (int i = 0; i < files.GetCount(); ++i) {
        const QString path = files[i]->GetPath();
        const auto file = orv::GetFileInfo(path);
        QJsonArray edits;
        for (const auto& [edit, before] : m_planned[size_t(i)].edits)
            edits << QJsonArray{ToJson(edit), before};
        if (edits.isEmpty() || !file)
            continue;
        folders.insert(orv::GetParentPath(path));
        list << QJsonArray{path, CBatchJournal::Describe(*file, false), files[i]->IsReadOnly(), edits};
    }
    m_journal.emplace(m_dataManager, s_journalName).Begin(folders);
    if (const auto noted = m_journal->Write({{u"files"_s, list}});
        !noted) // the home may be full or read-only, which is no reason to refuse the files
        qWarning("metadata without a journal: %s", noted.error().message.c_str());
}

QStringList CMetadataRun::Change(const DirEntryRefCountPtr& file, int index) const
{
    const auto& [edits, problems] = m_planned[size_t(index)];
    QStringList all = problems + ApplyPlanned(file, edits);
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
    for (const QJsonValue each : journal[u"files"].toArray()) {
        if (isCancelled())
            return false;
        const QString path = each[0].toString();
        const DirEntryRefCountPtr file = m_dataManager.GetEntryForPath(path);
        if (!file || !file->Exists(true)) {
            leftOut << path;
            continue;
        }
        if (each[2].toBool())
            file->SetReadOnly(true); // again, when it was one of the last
        std::vector<PlannedEdit> all, missing;
        for (const QJsonValue planned : each[3].toArray())
            all.push_back({ToFieldEdit(planned[0].toObject()), planned[1].toString()});
        // A field that says something else has its new value, or a person has given it a better one since.
        CFileValues values(file);
        std::ranges::copy_if(
            all, std::back_inserter(missing), [&](const PlannedEdit& planned) { return values.HasStill(planned); });
        if (missing.empty())
            continue;
        // We write all that goes into a file at once. If that isn't there, it was somebody else, perhaps with the next
        // card's picture.
        const bool isOurs = file->IsFolder() || CBatchJournal::IsUntouched(path, each[1].toArray())
            || (std::ranges::any_of(all, isInFile) && std::ranges::none_of(missing, isInFile));
        const CWritableForNow writable(file);
        if (givesUp || !isOurs || !ApplyPlanned(file, missing).isEmpty())
            leftOut << path;
    }
    return true;
}
