// The commands of printing in Manage, View and Edit, and on the command line.
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Filters/Tone/AutoLevels.h"
#include "Common/RImage/Image.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/FinishEditing.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Print/Commands.h"
#include "Products/Mirell/Print/Documents/OfficeDocuments.h"
#include "Products/Mirell/Print/PrintJobInfo.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Switches.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QRegularExpression>
#include <QTimer>

using namespace orv;

namespace {

// Documents have a dialog of their own; the pictures follow.
void PrintEntries(const CDirRefTable& entries, const PrintJobInfo& job)
{
    CDirRefTable documents, pictures;
    for (const DirEntryRefCountPtr& entry : entries)
        (job.launch == PrintLaunch::Choose && entry->IsFile() && GetDocumentKind(entry->GetPath()) ? documents
                                                                                                   : pictures)
            .Add(entry);
    if (!documents.IsEmpty())
        PrintDocuments(job.owner, documents);
    if (!pictures.IsEmpty())
        job.PrintFiles(pictures);
}

class CPrintInManage final : public IManageFeature {
public:
    explicit CPrintInManage(IManageHost& host)
    {
        for (const auto& [command, launch] :
            {std::pair(Cmd::Print, PrintLaunch::Choose), std::pair(Cmd::PrintFullPages, PrintLaunch::FullPage),
                std::pair(Cmd::PrintContactSheet, PrintLaunch::ContactSheet),
                std::pair(Cmd::PrintLayout, PrintLaunch::Layout),
                std::pair(Cmd::CreateContactSheet, PrintLaunch::SheetFiles)})
            On(
                command,
                [&host, launch = launch] {
                    PrintEntries(
                        host.GetEntries(EntrySource::ItemSelection), {.owner = host.GetFrameWnd(), .launch = launch});
                },
                [&host, launch = launch](CmdUI& ui) {
                    const CSelectionProperties selection = host.GetSelectionProperties(EntrySource::ItemSelection);
                    ui.enabled = selection.hasPictures || (launch == PrintLaunch::Choose && selection.hasFiles);
                });
    }
};

class CPrintFromView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CPrintFromView(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(
            Cmd::PrintPicture, [this] { PrintCurrent(); },
            [this](CmdUI& ui) {
                const DirEntryRefCountPtr current = Listing().GetCurrentFile();
                ui.enabled = current && (IsStillPicture(*current) || GetDocumentKind(current->GetPath()));
            });
        On(
            Cmd::PrintAll,
            [this] {
                const auto staying = Listing().Stay();
                PrintEntries(Listing().GetEntries(), {.owner = &Frame()});
            },
            [this](CmdUI& ui) { ui.enabled = Listing().GetCount() > 0; });
    }

private:
    void PrintCurrent()
    {
        const DirEntryRefCountPtr current = Listing().GetCurrentFile();
        const auto* const view = dynamic_cast<const CImageViewWnd*>(m_host.SubMode().Canvas());
        const auto staying = Listing().Stay();
        if (!current)
            return;
        const bool isChanged = view && IsStillPicture(*current)
            && (view->GetLens() == LensKind::AutoLevels || m_host.SubMode().GetShownForNow());
        if (view && view->HasImage() && (isChanged || !view->GetSelection().isEmpty()))
            PrintWhatIsSeen(current, *view);
        else
            PrintEntries(CDirRefTable({current}), {.owner = &Frame()});
    }

    // Which no file has: a part, a snapshot, or a picture with automatic levels.
    void PrintWhatIsSeen(const DirEntryRefCountPtr& entry, const CImageViewWnd& view)
    {
        PictureToPrint picture{.pixels = {}, .entry = entry};
        const auto image = view.GetImage()->OpenAgain();
        const auto read = [&, page = view.GetPage().page, part = view.GetSelection(),
                              hasLevels = view.GetLens() == LensKind::AutoLevels](MP_Callbacks& progress) {
            if (image->SetCurrentPage(page) != PlugInOk || !image->DecodeForSaving(progress.GetProgressCallback()))
                return true;
            picture.pixels = image->GetDisplayDIB();
            picture.profile = image->GetColorProfile();
            if (hasLevels)
                picture.pixels = IP_AutoLevels(picture.pixels, {}, progress.GetProgressCallback());
            CCropParams crop;
            crop.m_cropRect = picture.pixels ? part & picture.pixels->GetRect() : QRect();
            if (!crop.m_cropRect.isEmpty())
                picture.pixels = CCrop().Apply(picture.pixels, crop);
            return true;
        };
        if (CMirellMarqueeProgressDialog::Run(
                &Frame(), {.title = Str(13354, "Print"), .text = Str(13391, "Preparing the pictures…"), .work = read})
            != ORV_ProgressMarqueeResult::Succeeded)
            return;
        if (picture.pixels)
            PrintJobInfo{.owner = &Frame()}.PrintImages({picture});
        else
            MirellMessageBox(&Frame(), image->GetErrorText());
    }
};

// As it is now, saved or not.
class CPrintFromEdit final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};

    explicit CPrintFromEdit(IViewerHost& host)
        : CViewerFeature(host)
        , m_edit(host.Get<CEditHost>())
    {
        On(
            Cmd::PrintPicture,
            [this] {
                SettleEditing(m_edit.Session(), [this](bool isSettled) {
                    if (isSettled)
                        PrintDocument();
                });
            },
            [this](CmdUI& ui) { ui.enabled = m_edit.IsIdle(); });
    }

private:
    void PrintDocument()
    {
        const auto staying = Listing().Stay();
        const auto document = m_edit.Session().Document()->GetState();
        PictureToPrint picture{.pixels = {},
            .profile = m_edit.Source().profile,
            .entry = m_edit.GetFile(),
            .name = Str(13332, "Pictures")};
        const auto flatten = [&](MP_Callbacks& progress) {
            picture.pixels = FlattenDocument(document, {.depth = PixelDepth::Full}, [&](int done, int total) {
                progress.SetPos(done, total);
                return !progress.IsCancelled();
            });
            return true;
        };
        const QString title = Str(13354, "Print");
        if (CMirellMarqueeProgressDialog::Run(&Frame(), {.title = title, .work = flatten})
            != ORV_ProgressMarqueeResult::Succeeded)
            return;
        if (picture.pixels)
            PrintJobInfo{.owner = &Frame()}.PrintImages({picture});
        else
            m_edit.ShowError(Str(138000, "“%1” can't be done, and the picture is as it").arg(title));
    }

    CEditHost& m_edit;
};

// A name with * or ? means what it fits, unless there is such a file.
CDirRefTable FindFiles(const CDirRefTable& named)
{
    CDirRefTable files;
    for (const DirEntryRefCountPtr& entry : named) {
        if (!entry)
            continue;
        const QString pattern = entry->GetName();
        const DirEntryRefCountPtr folder = entry->GetParent();
        if (entry->Exists(true) || !(pattern.contains(u'*') || pattern.contains(u'?')) || !folder) {
            files.Add(entry);
            continue;
        }
        CDirRefTable listed;
        if (!folder->EnumerateChildren(listed))
            MirellMessageBox(nullptr, Str(18161, "The folder “%1” can't be opened.").arg(folder->GetDisplayPath()));
        const QRegularExpression fits(QRegularExpression::wildcardToRegularExpression(pattern));
        std::vector<DirEntryRefCountPtr> found;
        for (const DirEntryRefCountPtr& file : listed)
            if (file->IsFile() && fits.match(file->GetName()).hasMatch())
                found.push_back(file);
        std::ranges::sort(found, {}, [](const DirEntryRefCountPtr& file) { return file->GetName().toLower(); });
        for (const DirEntryRefCountPtr& file : found)
            files.Add(file);
    }
    return files;
}

// A program that was started for this alone ends when it is done; one that ran already, perhaps in the tray, goes on.
SwitchHandler PrintFromCommandLine(bool showsDialog)
{
    return [showsDialog](const CDirRefTable& entries, const QString& /*value*/) -> CModeFrameWnd* {
        const bool isStarting = qApp->thread()->loopLevel() == 0;
        QTimer::singleShot(0, qApp, [showsDialog, entries, isStarting] { // when the program has started
            const CDirRefTable files = FindFiles(entries);
            if (files.IsEmpty())
                MirellMessageBox(nullptr, Str(1079, "No picture to print was given. Add the path of the file"));
            else if (showsDialog)
                PrintEntries(files, {});
            else
                PrintJobInfo{.showsDialog = false}.PrintFiles(files);
            if (isStarting && Application()->GetModeRegistry().GetGroups().empty())
                Application()->CloseAll();
        });
        return nullptr;
    };
}

} // namespace

void JoinPrint()
{
    AddManageFeature<CPrintInManage>();
    AddViewerFeature<CPrintFromView>();
    AddViewerFeature<CPrintFromEdit>();
    for (const char* name : {"print", "p"})
        AddSwitch(name, PrintFromCommandLine(true));
    for (const char* name : {"print-silent", "p!"})
        AddSwitch(name, PrintFromCommandLine(false));
}
