#include "Products/Mirell/Duplicates/Engine/DuplicateActions.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/TrashNotes.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr size_t FilesAtOnce = 25; // each deletion rests the scans; little time passes since the files were compared

// What people have said about a picture, its sidecar, its notes and its original. Cameras and we can make the rest
// again.
class CWork {
public:
    CWork(CDataManager& data, const QString& picture)
        : m_data(data)
        , m_picture(picture)
        , m_said(GetSaid(picture))
        , m_files(FindRelatedPaths(picture))
    {
        // What two pictures share counts for both: they may be ticked together.
        std::erase_if(m_files, [](const RelatedPath& file) {
            return file.relation == Relation::Developed || PathHasExtension(file.path, u"thm"_s);
        });
    }

    [[nodiscard]] bool IsAlsoWith(const QString& copy) const
    {
        if (!m_said || !std::ranges::all_of(m_files, [&](const RelatedPath& file) {
                return HaveSameContents(file.path, GetRelatedNewPath(file, m_picture, copy));
            }))
            return false;
        if (m_said->isEmpty())
            return true;
        const QJsonObject other = GetSaid(copy).value_or(QJsonObject());
        return std::ranges::all_of(m_said->keys(), [&](const QString& key) {
            const QJsonValue said = m_said->value(key);
            const bool saysNothing = said == 0 || said == false || said == u""_s || said == QJsonArray();
            return saysNothing || said == other[key];
        });
    }

private:
    [[nodiscard]] std::optional<QJsonObject> GetSaid(const QString& picture) const
    {
        const auto note = TrashNotes(m_data.GetEntryForPath(picture)).GetOnly();
        if (!note)
            return {};
        QJsonObject said = QJsonDocument::fromJson(*note).object();
        for (const QString& ownAffair : {u"waitsForEmbedding"_s, u"hasWhatTheFileSaid"_s, u"persons"_s})
            said.remove(ownAffair);
        QStringList names; // their frames differ a little from copy to copy
        for (const QJsonValue& face : said["faces"_L1].toArray())
            names << face["name"_L1].toString();
        names.sort();
        if (!names.isEmpty())
            said["faces"_L1] = QJsonArray::fromStringList(names);
        return said;
    }

    CDataManager& m_data;
    const QString m_picture;
    const std::optional<QJsonObject> m_said; // nothing: the catalog didn't answer
    std::vector<RelatedPath> m_files;
};

class CRun {
public:
    CRun(CDFinder& finder, CDataManager& data, const DuplicateHost& host)
        : m_finder(finder)
        , m_data(data)
        , m_host(host)
    {
        for (int i = 0; i < static_cast<int>(finder.GetEntries().size()); ++i)
            if (Entry(i).isMarked)
                m_deleted.push_back(i);
            else if (!Entry(i).newName.isEmpty())
                m_renamed.push_back(i);
    }

    DuplicateReport Run()
    {
        DeleteMarked();
        for (const int file : m_renamed) // afterwards: the name may have been that of a deleted one
            if (GoesOn())
                Rename(file);
        m_finder.Forget(m_gone);
        return std::move(m_report);
    }

private:
    [[nodiscard]] CDFinderEntry& Entry(int file) const { return m_finder.GetEntries()[static_cast<size_t>(file)]; }

    bool GoesOn()
    {
        const auto count = static_cast<int>(m_deleted.size() + m_renamed.size());
        m_report.wasCancelled = m_report.wasCancelled || !m_host.progress(m_done, count);
        return !m_report.wasCancelled;
    }

    void DeleteMarked()
    {
        std::vector<int> safe, insisted;
        const auto add = [this](std::vector<int>& files, int file, bool mayBeForEver) {
            files.push_back(file);
            if (files.size() == FilesAtOnce)
                Delete(std::exchange(files, {}), mayBeForEver);
        };
        for (const int file : m_deleted) {
            if (!GoesOn())
                return;
            const QString& path = Entry(file).path;
            const CWork work(m_data, path);
            if (const auto info = GetFileInfo(path); !FileExists(path)) { // somebody else was quicker
                OnGone(file);
            } else if (!info || info->isLink || info->kind != FileKind::File) { // a folder may hold anything
                Leave(path, Str(282070, "something else has this name now"));
            } else if (m_finder.HasCopyThatStays(file, [&](const QString& copy) { return work.IsAlsoWith(copy); })) {
                add(safe, file, true);
            } else {
                const auto loss = m_finder.HasCopyThatStays(file) ? DuplicateLoss::Work : DuplicateLoss::Picture;
                const FileOpAnswer answer = m_host.askAboutLoss(path, loss);
                if (answer == FileOpAnswer::Continue)
                    add(insisted, file, false);
                else if (answer == FileOpAnswer::Skip)
                    Leave(path,
                        Str(loss == DuplicateLoss::Work ? TextId(282071, "no other copy has its rating")
                                                        : TextId(282020, "no other copy is left")));
                else
                    m_report.wasCancelled = true;
            }
            ++m_done;
        }
        if (!m_report.wasCancelled && !safe.empty())
            Delete(safe, true);
        if (!m_report.wasCancelled && !insisted.empty())
            Delete(insisted, false);
    }

    void Delete(const std::vector<int>& files, bool mayBeForEver)
    {
        CFileOpRequest request(FileOpKind::Delete);
        QString whyNoTrash;
        request.confirmReadOnly = true;
        request.decide = [&](FileOpContext& context) {
            if (context.state == FileOpContext::State::Progress)
                return m_host.progress(m_done, static_cast<int>(m_deleted.size() + m_renamed.size()))
                    ? FileOpAnswer::Continue
                    : FileOpAnswer::Cancel;
            if (context.state == FileOpContext::State::NoTrash && !mayBeForEver) {
                whyNoTrash
                    = context.isDiskFull ? Str(222453, "the disk is full") : Str(282072, "this drive has no trash");
                return FileOpAnswer::Skip;
            }
            return m_host.decide(context, FileOpKind::Delete);
        };
        std::vector<DirEntryRefCountPtr> entries;
        for (const int file : files) {
            entries.push_back(m_data.GetEntryForPath(Entry(file).path));
            request.AddEntry(entries.back());
        }
        const FileOpResult result = request.Run();
        m_report.wasCancelled = m_report.wasCancelled || result == FileOpResult::Cancelled;
        for (size_t i = 0; i < files.size(); ++i)
            if (request.GetProcessed().Find(entries[i]) >= 0) {
                ++m_report.deleted;
                OnGone(files[i]);
            } else if (!m_report.wasCancelled) {
                Leave(Entry(files[i]).path, whyNoTrash.isEmpty() ? request.GetError() : whyNoTrash);
            }
    }

    void Rename(int file)
    {
        CDFinderEntry& renamed = Entry(file);
        CFileOpRequest request(FileOpKind::Rename);
        request.AddEntry(m_data.GetEntryForPath(renamed.path));
        request.newName = renamed.newName;
        request.confirmReadOnly = true;
        request.decide = [&](FileOpContext& context) {
            return context.state == FileOpContext::State::Progress ? FileOpAnswer::Continue
                                                                   : m_host.decide(context, FileOpKind::Rename);
        };
        const FileOpResult result = request.Run();
        ++m_done;
        if (result == FileOpResult::Cancelled) {
            m_report.wasCancelled = true;
        } else if (request.GetProcessed().IsEmpty()) {
            Leave(renamed.path, request.GetError());
        } else {
            ++m_report.renamed;
            if (request.newName != renamed.newName)
                m_report.otherNames << ToDisplayName(renamed.path) + u": "_s
                        + Str(120113, "The name was taken, so the file is now").arg(ToDisplayName(request.newName));
            renamed.path = PathCombine(GetParentPath(renamed.path), request.newName);
            renamed.newName.clear();
        }
    }

    void OnGone(int file)
    {
        Entry(file).isMarked = false;
        m_gone.push_back(file);
    }

    void Leave(const QString& path, const QString& why)
    {
        m_report.left << ToDisplayName(path) + (why.isEmpty() ? QString() : u": "_s + why);
    }

    CDFinder& m_finder;
    CDataManager& m_data;
    const DuplicateHost& m_host;
    std::vector<int> m_deleted, m_renamed, m_gone;
    int m_done = 0;
    DuplicateReport m_report;
};

} // namespace

DuplicateReport RunDuplicateActions(CDFinder& finder, CDataManager& data, const DuplicateHost& host)
{
    return CRun(finder, data, host).Run();
}
