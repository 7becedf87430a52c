#include "Products/Mirell/Duplicates/Engine/DuplicateActions.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr size_t FilesAtOnce = 25; // each deletion rests the scans; little time passes since the files were compared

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
        std::vector<int> safe;
        for (const int file : m_deleted) {
            if (!GoesOn())
                return;
            if (!FileExists(Entry(file).path)) { // somebody else was quicker
                OnGone(file);
            } else if (m_finder.HasCopyThatStays(file)) {
                safe.push_back(file);
                if (safe.size() == FilesAtOnce)
                    Delete(std::exchange(safe, {}), true);
            } else {
                const FileOpAnswer answer = m_host.askAboutLastCopy(Entry(file).path);
                if (answer == FileOpAnswer::Continue)
                    Delete({file}, false);
                else if (answer == FileOpAnswer::Skip)
                    Leave(Entry(file).path, Str(282020, "no other copy is left"));
                else
                    m_report.wasCancelled = true;
            }
            ++m_done;
        }
        if (!m_report.wasCancelled && !safe.empty())
            Delete(safe, true);
    }

    void Delete(const std::vector<int>& files, bool mayBeForEver)
    {
        CFileOpRequest request(FileOpKind::Delete);
        request.confirmReadOnly = true;
        request.decide = [&](FileOpContext& context) {
            if (context.state == FileOpContext::State::Progress)
                return m_host.progress(m_done, static_cast<int>(m_deleted.size() + m_renamed.size()))
                    ? FileOpAnswer::Continue
                    : FileOpAnswer::Cancel;
            return context.state == FileOpContext::State::NoTrash && !mayBeForEver
                ? FileOpAnswer::Skip
                : m_host.decide(context, FileOpKind::Delete);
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
                Leave(Entry(files[i]).path, request.GetError());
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
                Leave(renamed.path,
                    Str(120113, "The name was taken, so the file is now").arg(ToDisplayName(request.newName)));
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
