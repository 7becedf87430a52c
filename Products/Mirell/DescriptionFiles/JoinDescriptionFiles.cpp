// Captions come from the description files of other file managers, and go into them.
#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/DescriptionFiles/Commands.h"
#include "Products/Mirell/DescriptionFiles/DescriptionFile.h"
#include "Products/Mirell/FileOperations/ExplainWriteError.h"
#include "Products/Mirell/Shell/IManageFeature.h"

#include <QCheckBox>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

const QString s_usualName = u"descript.ion"_s;

QString Filter()
{
    return Str(696, "Description files") + u" (*.ion)"_s;
}

struct Captions {
    CDirRefTable changed;
    int refused = 0;    // by the catalog
    int folders = 0;    // with such a file
    QStringList unread; // such files
};

// Each file that the folder's description file names, and those that its links lead to.
void TakeDescriptions(const QString& path, CDataManager& data, const std::function<bool()>& goOn, Captions& captions)
{
    const auto file = DescriptionFile::Read(path);
    CDirRefTable entries;
    if (!file && file.error().code != ENOENT)
        captions.unread << path;
    if (!file || !CBrowseAndScanManager::BrowsePath(data, orv::GetParentPath(path), entries, false))
        return;
    ++captions.folders;
    QSet<QString> names;
    for (const DirEntryRefCountPtr& entry : entries)
        names.insert(orv::GetFileNamePart(entry->GetPath()));
    for (const DirEntryRefCountPtr& entry : entries) {
        if (!goOn())
            return;
        const QString description = file->GetDescription(orv::GetFileNamePart(entry->GetPath()), names);
        const DirEntryRefCountPtr described = entry->IsLink() ? entry->GetLinkTarget() : entry;
        if (description.isEmpty() || !described
            || described->GetCaption(LoadMode::CatalogOrFile).simplified() == description.simplified())
            continue; // a caption of several lines stands in the file as one
        if (described->SetCaption(description))
            captions.changed.Add(described);
        else
            ++captions.refused;
    }
}

QStringList FindFoldersBelow(const QString& top, const std::function<bool()>& goOn)
{
    QStringList folders{top};
    for (qsizetype i = 0; i < folders.size() && goOn(); ++i) {
        orv::CFolderReader reader(folders[i]);
        while (reader.Next())
            if (!reader.IsLink() && reader.Kind() == orv::FileKind::Folder && !orv::IsHiddenName(reader.Name()))
                folders << orv::PathCombine(folders[i], reader.Name());
    }
    return folders;
}

class CDescriptionsFeature final : public IManageFeature {
public:
    explicit CDescriptionsFeature(IManageHost& host)
        : m_host(host)
        , m_frame(*host.GetFrameWnd())
    {
        On(Cmd::ImportDescriptions, [this] { Import(); });
        On(
            Cmd::ExportDescriptions, [this] { Export(); },
            [&host](CmdUI& ui) { // it lies beside the pictures, and never in the clear beside private ones
                const DirEntryRefCountPtr shown = host.GetSingleFolder();
                ui.enabled = shown && shown->GetFolderKind() == FolderKind::FileSystem;
            });
    }

private:
    [[nodiscard]] QString GetUsualPath() const
    {
        const DirEntryRefCountPtr shown = m_host.GetSingleFolder();
        return shown ? orv::PathCombine(shown->GetPath(), s_usualName) : s_usualName;
    }

    void Import()
    {
        const QString path = orv::BrowseForFile(
            &m_frame, {.title = Str(18209, "Import descriptions"), .kinds = Filter(), .path = GetUsualPath()});
        if (path.isEmpty())
            return;
        CMirellDialog question(&m_frame, Str(18209, "Import descriptions"), 460);
        auto* const subfolders = new QCheckBox(Str(1495, "Include subfolders"));
        question.Body()->addWidget(Note(Str(1494, "Import the descriptions? They replace the")));
        question.Body()->addWidget(subfolders);
        question.SetAction(Str(263201, "Import"));
        if (question.exec() == QDialog::Accepted)
            Import(path, subfolders->isChecked());
    }

    void Import(const QString& path, bool withSubfolders)
    {
        Captions captions;
        const auto work = [&](MP_Callbacks& progress) {
            const auto goOn = [&] { return !progress.IsCancelled(); };
            const QString top = orv::GetParentPath(path);
            const QStringList folders = withSubfolders ? FindFoldersBelow(top, goOn) : QStringList(top);
            for (qsizetype i = 0; i < folders.size() && goOn(); ++i) {
                progress.SetPos(i, folders.size());
                TakeDescriptions(
                    orv::PathCombine(folders[i], orv::GetFileNamePart(path)), *m_host.GetDataManager(), goOn, captions);
            }
            return true;
        };
        auto ended = ORV_ProgressMarqueeResult::Failed;
        m_host.RunPaused([&] {
            ended = CMirellMarqueeProgressDialog::Run(
                &m_frame, {.title = Str(18209, "Import descriptions"), .work = work});
        });
        if (ended == ORV_ProgressMarqueeResult::Cancelled && captions.folders == 0)
            return;
        if (const auto& tellAllWindows = BrowseHost().OnDirEntriesChanged;
            tellAllWindows && !captions.changed.IsEmpty())
            tellAllWindows(captions.changed);
        QString result = captions.folders == 0
            ? Str(263202, "“%1” can't be read.").arg(orv::ToDisplayName(path))
            : Str(263203, "Files with a new caption: %1").arg(captions.changed.GetCount());
        if (captions.folders > 0 && withSubfolders)
            result += u'\n' + Str(18208, "Folders with imported descriptions: %1").arg(captions.folders);
        if (captions.folders > 0)
            for (const QString& unread : captions.unread.first(std::min<qsizetype>(captions.unread.size(), 5)))
                result += u'\n' + Str(263202, "“%1” can't be read.").arg(orv::ToDisplayName(unread));
        if (captions.refused > 0)
            result += u'\n' + Str(263204, "The catalog didn't take %1 captions.").arg(captions.refused);
        MirellMessageBox(&m_frame, result, MessageButtons::Ok,
            captions.folders > 0 && captions.refused == 0 && captions.unread.isEmpty() ? MessageIcon::Information
                                                                                       : MessageIcon::Warning);
    }

    void Export()
    {
        const QString path = orv::BrowseForNewFile(
            &m_frame, {.title = Str(263205, "Export descriptions"), .kinds = Filter(), .path = GetUsualPath()});
        if (path.isEmpty())
            return;
        DescriptionFile file;
        int leftOut = 0;
        QString problem;
        orv::Result<> written;
        const auto work = [&](MP_Callbacks&) {
            CDataManager& data = *m_host.GetDataManager();
            const QString folder = orv::GetParentPath(path);
            CDirRefTable entries;
            if (!data.GetEntryForPath(folder)->EnumerateChildren(entries)) {
                problem = Str(263202, "“%1” can't be read.").arg(orv::ToDisplayName(folder));
                return true;
            }
            const CCatalogAnswers answers;
            for (const DirEntryRefCountPtr& entry : entries) {
                const QString caption = entry->GetCaption(LoadMode::CatalogOrFile);
                if (!answers.AreComplete()) {
                    problem = Str(263208, "The catalog can't be read at the moment, so nothing");
                    return true;
                }
                if (caption.isEmpty())
                    continue;
                const QString name = orv::GetFileNamePart(entry->GetPath());
                if (DescriptionFile::CanName(name))
                    file.SetDescription(name, caption);
                else
                    ++leftOut;
            }
            if (!file.IsEmpty())
                written = Write(path, file.ToBytes());
            return true;
        };
        CMirellMarqueeProgressDialog::Run(
            &m_frame, {.title = Str(263205, "Export descriptions"), .work = work, .canCancel = false});
        if (!problem.isEmpty())
            MirellMessageBox(&m_frame, problem);
        else if (file.IsEmpty() && leftOut == 0)
            MirellMessageBox(&m_frame, Str(1492, "None of the files has a caption, so there is nothing to export."),
                MessageButtons::Ok, MessageIcon::Information);
        else if (!written)
            MirellMessageBox(&m_frame,
                Str(263206, "The captions couldn't be written to “%1”.").arg(orv::ToDisplayName(path)) + u' '
                    + ExplainWriteError(written.error()));
        else if (leftOut > 0)
            MirellMessageBox(&m_frame, Str(263207, "Files whose names can't stand in").arg(leftOut));
    }

    // It may have had more than the catalog knows: the old one goes to the trash.
    static orv::Result<> Write(const QString& path, const QByteArray& contents)
    {
        orv::CFileReplacement file(path);
        if (auto opened = file.Open(); !opened)
            return opened;
        if (auto done = file.Write(contents); !done)
            return done;
        file.BeforeRename([&path] { return orv::FileExists(path) ? orv::MoveToTrash(path) : orv::Result<>(); });
        return file.Commit();
    }

    IManageHost& m_host;
    CModeFrameWnd& m_frame;
};

} // namespace

void JoinDescriptionFiles()
{
    AddManageFeature<CDescriptionsFeature>();
}
