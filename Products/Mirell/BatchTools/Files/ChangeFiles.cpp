#include "Products/Mirell/BatchTools/Files/ChangeFiles.h"

#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QSet>

using orv::Str;

CWritableForNow::CWritableForNow(DirEntryRefCountPtr file)
    : m_file(std::move(file))
    , m_wasReadOnly(!m_file->IsFolder() && m_file->IsReadOnly())
{
    if (m_wasReadOnly)
        m_file->SetReadOnly(false); // if it can't be, the change says so
}

CWritableForNow::~CWritableForNow()
{
    if (m_wasReadOnly)
        m_file->SetReadOnly(true);
}

BatchReport ChangeFiles(QWidget* owner, const FileChangeJob& job)
{
    const int count = job.files.GetCount();
    std::vector<std::optional<QStringList>> problems(static_cast<size_t>(count)); // nothing: not reached
    BatchReport report;
    report.changes.faces = FacesThere::AreKnown;
    const auto work = [&](MP_Callbacks& progress) {
        progress.SetPos(0, count); // no mere look at them: the next start names what is cut off now
        if (const auto begun = job.begin && !progress.IsCancelled() ? job.begin(progress) : orv::Result<>(); !begun) {
            report.stoppedBy = QString::fromStdString(begun.error().message);
            return true;
        }
        std::atomic<int> next = 0, done = 0;
        const auto change = [&] {
            for (int i = next++; i < count && !progress.IsCancelled(); i = next++) {
                const DirEntryRefCountPtr& file = job.files[i];
                progress.SetDetail(orv::ToDisplayName(file->GetName()));
                {
                    const CWritableForNow writable(file);
                    problems[static_cast<size_t>(i)] = job.change(file, i);
                }
                progress.SetPos(++done, count);
                progress.SetText(Str(4098, "File %1 of %2")
                                     .arg(orv::FormatNumberForLocale(done), orv::FormatNumberForLocale(count)));
            }
        };
        orv::OnSeveralThreads(std::min(MostFilesAtOnce, count), change);
        return true;
    };
    report.wasCancelled
        = CMirellMarqueeProgressDialog::Run(owner, {.title = job.title, .work = work, .hasSecondLine = true})
        == ORV_ProgressMarqueeResult::Cancelled;
    for (int i = 0; i < count; ++i) {
        const auto& found = problems[static_cast<size_t>(i)];
        const QString path = job.files[i]->GetPath();
        if (!found) {
            report.log.push_back({BatchLogLine::Result::Skipped, path, {}, Str(4117, "Cancelled")});
            continue;
        }
        report.changes.changed.Add(job.files[i]);
        report.log.push_back({found->isEmpty() ? BatchLogLine::Result::Done : BatchLogLine::Result::Failed, path, {},
            found->join(u'\n')});
    }
    return report;
}

CDirRefTable EachFileOnce(const CDirRefTable& chosen)
{
    CDirRefTable files;
    QSet<QString> paths;
    for (const DirEntryRefCountPtr& listed : chosen) {
        const DirEntryRefCountPtr file = listed->IsLink() ? listed->GetLinkTarget() : listed;
        if (file && !paths.contains(file->GetPath())) {
            paths.insert(file->GetPath());
            files.Add(file);
        }
    }
    return files;
}

bool MayChangeReadOnlyFiles(QWidget* owner, const CDirRefTable& files)
{
    bool areThere = false;
    const auto look = [&](MP_Callbacks& progress) {
        for (int i = 0; i < files.GetCount() && !areThere && !progress.IsCancelled(); ++i)
            areThere = !files[i]->IsFolder() && files[i]->IsReadOnly();
        return true;
    };
    if (CMirellMarqueeProgressDialog::Run(owner, {.title = Str(4136, "Read-only file"), .work = look})
        != ORV_ProgressMarqueeResult::Succeeded)
        return false;
    return !areThere
        || MirellMessageBox(owner, Str(4123, "Some of the files are read-only."), MessageButtons::OkCancel,
               MessageIcon::Question,
               {.action = Str(126003, "Change"),
                   .title = Str(4136, "Read-only file"),
                   .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}
