#include "Products/Mirell/FileOperations/Unfinished/CUnfinishedChanges.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

static const QString s_journalName = u"Unfinished changes"_s;

CUnfinishedChanges::CUnfinishedChanges(IApplication& application)
    : CUnfinishedWork(application, [](CDataManager& dataManager, const orv::CThreadStore::CQuitThread& quit) {
        return Find(dataManager, [&] { return quit.IsQuitRequested(); });
    })
{
}

CBatchJournal CUnfinishedChanges::Note(
    CDataManager& dataManager, const QString& title, const std::vector<Picture>& pictures)
{
    CBatchJournal journal(dataManager, s_journalName);
    QSet<QString> folders;
    QJsonArray files;
    for (const auto& [entry, keepsTime] : pictures) {
        const QString path = entry->GetPath();
        if (const auto file = orv::GetFileInfo(path)) {
            folders.insert(orv::GetParentPath(path));
            files << QJsonArray{path, CBatchJournal::Describe(*file, keepsTime)};
        }
    }
    journal.Begin(folders);
    if (const auto noted
        = journal.Write({{u"program"_s, CBatchJournal::GetThisProgram()}, {u"title"_s, title}, {u"files"_s, files}});
        !noted) // the home may be full or read-only, which is no reason to refuse the pictures
        qWarning("changes without a journal: %s", noted.error().message.c_str());
    return journal;
}

auto CUnfinishedChanges::Find(CDataManager& dataManager, const std::function<bool()>& isCancelled)
    -> std::optional<Outcome>
{
    CBatchJournal journal(dataManager, s_journalName);
    for (const QString& path : journal.FindAll()) {
        const auto content = journal.Open(path);
        if (!content)
            continue;
        Outcome outcome;
        for (const QJsonValue each : (*content)[u"files"].toArray()) {
            if (isCancelled())
                return {};
            const DirEntryRefCountPtr picture = dataManager.GetEntryForPath(each[0].toString());
            if (!picture || !picture->Exists(true))
                continue;
            if (CBatchJournal::IsUntouched(picture->GetPath(), each[1].toArray())) {
                outcome.leftOut << picture->GetPath();
                outcome.toSelect.Add(picture);
            } else {
                picture->ClearScanTime(); // the catalog may not have heard of it
                outcome.changed.Add(picture);
            }
        }
        journal.End();
        if (outcome.leftOut.isEmpty() || journal.IsThere()) // on a read-only disk, each start would tell of it
            continue;
        const qsizetype changed = outcome.changed.GetCount();
        outcome.text = orv::Str(133123, "“%1” was interrupted. %2 of %3")
                           .arg((*content)[u"title"].toString(), orv::FormatNumberForLocale(changed),
                               orv::FormatNumberForLocale(changed + outcome.leftOut.size()));
        return outcome; // a later start tells of others
    }
    return {};
}
