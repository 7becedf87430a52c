#include "Products/Mirell/View/CViewSaving.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CKeptVersions.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Tone/AutoLevels.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/ClipboardImage.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/SubModes/SavedPictures.h"
#include "Products/Mirell/View/CAdvancing.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewMode.h"

#include <QScopedValueRollback>
#include <QStandardPaths>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

struct Depth {
    PixelFormat format;
    int bits;
    bool isGrey;
};
// In the order of their commands.
constexpr Depth s_depths[] = {{FormatGray1, 1, true}, {FormatGray4, 4, true}, {FormatGray8, 8, true},
    {FormatPalette4, 4, false}, {FormatPalette8, 8, false}, {FormatRGB555, 16, false}, {FormatBGR24, 24, false},
    {FormatGray16, 16, true}, {FormatRGBA64, 48, false}};

} // namespace

CViewSaving::CViewSaving(IViewerHost& host)
    : CViewerFeature(host)
    , m_view(host.Get<CViewMode>().View())
{
    const auto canSave = [this](CmdUI& ui) { ui.enabled = CanSave(); };
    TakeDepthCommands();
    On(
        Cmd::SavePictureAs, [this] { SaveImage(false); }, canSave);
    // Without a question only what has been saved here before: other pictures would lose by being encoded anew. A frame
    // that is drawn for a look would cut it for good.
    On(
        Cmd::SavePicture,
        [this] { SaveImage(m_lastSaved == Listing().GetCurrent() && m_view.GetSelection().isEmpty()); }, canSave);
}

bool CViewSaving::CanSave() const
{
    const DirEntryRefCountPtr entry = Listing().GetCurrentFile();
    return entry && m_view.GetPage().formatId != 0 && !entry->IsMedia() && !entry->IsDocumentFormat() && !m_isSaving;
}

bool CViewSaving::CanSaveChanged() const
{
    return CanSave() && m_view.GetPage().formatId != FormatId("ORVC");
}

bool CViewSaving::ShowsLevels() const
{
    return m_view.GetLens() == LensKind::AutoLevels;
}

void CViewSaving::SaveImage(bool silent)
{
    if (ShowsLevels())
        return Show(SaveLevels(m_view.GetSelection()));
    SaveAsParams params;
    params.mode = silent ? SaveAsMode::AskWhenNeeded : SaveAsMode::Ask;
    params.crop = m_view.GetSelection();
    Show(Save(params));
}

// Null when the person called it off or it failed.
DirEntryRefCountPtr CViewSaving::Save(SaveAsParams& params)
{
    const QScopedValueRollback saving(m_isSaving, true);
    m_host.Get<CAdvancing>().Stop();
    const DirEntryRefCountPtr source = Listing().GetCurrent();
    params.sourcePath = source->GetPath();
    if (const auto snapshot = m_host.Get<CViewMode>().GetShownForNow()) { // it is no new state of the picture
        params.sourceImage = snapshot;
        params.targetPath = params.sourcePath;
        params.protectSource = true;
        params.mode = SaveAsMode::Ask;
    }
    params.page = m_view.GetPage().page;
    CKeptVersions originals(m_host.GetDataManager()->GetOriginalsController());
    params.originals = &originals; // also without a change: a JPEG file loses whenever it is written anew
    const DirEntryRefCountPtr saved = SavePicture(m_host, params, source);
    if (saved) {
        m_lastSaved = saved;
        m_view.ClearSelection();
        AnnounceSavedPicture(m_host, source, saved, params.keepCatalogData);
    }
    return saved;
}

// It is what people want to see now.
void CViewSaving::Show(const DirEntryRefCountPtr& saved)
{
    if (!saved)
        return;
    Listing().Insert(saved);
    Listing().GoTo(Listing().GetEntries().Find(saved));
}

// ---- Colour depth

void CViewSaving::TakeDepthCommands()
{
    On(
        Cmd::DepthBlackAndWhite, Cmd::Depth48Bit,
        [this](int id) {
            const PixelFormat format = s_depths[id - Cmd::DepthBlackAndWhite].format;
            Show(
                SaveChanged({Str(601, "Change colour depth"), Str(129068, "The colour depth of “%1” can't be changed."),
                    [format](const CDIBPtr& pixels, const Progress& progress) {
                        return IP_ConvertOverWhite(pixels, format, progress);
                    }}));
        },
        [this](CmdUI& ui) {
            const ViewPage& page = m_view.GetPage();
            const Depth& depth = s_depths[ui.id - Cmd::DepthBlackAndWhite];
            const bool isGrey = m_view.HasImage() && page.isComplete && m_view.GetImage()->IsPageGreyscale(page.page);
            const int bits = page.bitsPerPixel == 32 ? 24 : page.bitsPerPixel == 64 ? 48 : page.bitsPerPixel;
            ui.enabled = CanSaveChanged();
            ui.checkable = true;
            ui.checked = ui.enabled && bits == depth.bits && (bits == 1 || isGrey == depth.isGrey);
        });
}

DirEntryRefCountPtr CViewSaving::SaveChanged(const Change& change, const QRect& part)
{
    m_host.Get<CAdvancing>().Stop();
    const DirEntryRefCountPtr source = Listing().GetCurrent();
    SaveAsParams params;
    params.crop = part;
    int error = PlugInNoMemory;
    const auto work = [&, page = m_view.GetPage().page, snapshot = m_host.Get<CViewMode>().GetShownForNow()](
                          MP_Callbacks& progress) {
        const auto image = snapshot ? snapshot->OpenAgain() : source->GetImage();
        if (!image || image->SetCurrentPage(page) != PlugInOk
            || !image->DecodeForSaving(progress.GetProgressCallback()))
            error = image ? image->GetLastError() : PlugInSourceFailed;
        else
            params.pixels = change.make(image->GetDisplayDIB(), progress.GetProgressCallback());
        return true;
    };
    {
        const auto staying = Listing().Stay();
        if (CMirellMarqueeProgressDialog::Run(
                &Frame(), {.title = change.title, .text = source->GetDisplayName(), .work = work})
            != ORV_ProgressMarqueeResult::Succeeded)
            return {};
    }
    if (params.pixels)
        return Save(params);
    MirellMessageBox(&Frame(), change.failure.arg(source->GetDisplayName()) + u' ' + Str(TextOfPlugInError(error)));
    return {};
}

// ---- Automatic levels

DirEntryRefCountPtr CViewSaving::SaveLevels(const QRect& part)
{
    const DirEntryRefCountPtr saved = SaveChanged(
        {Str(1524, "Auto levels"), Str(123416, "“%1” wasn't saved."),
            [](const CDIBPtr& pixels, const Progress& progress) { return IP_AutoLevels(pixels, {}, progress); }},
        part);
    if (saved) {
        m_view.SetLens(LensKind::None); // they are in the file now
        m_host.Get<CViewMode>().ChooseRawRendering();
    }
    return saved;
}

// Nothing is lost with them: one click brings them back.
bool CViewSaving::ConfirmLeave(LeaveReason reason)
{
    using enum LeaveReason;
    if (!ShowsLevels() || !CanSave() || reason == Removed || reason == Delete || reason == FileGone
        || reason == EndOfProgram)
        return true;
    const MessageAnswer chosen = MirellMessageBox(&Frame(),
        Str(129016, "Save the changes to “%1”?").arg(Listing().GetCurrent()->GetDisplayName()),
        MessageButtons::YesNoCancel, MessageIcon::Question,
        {.action = CommandName(Cmd::SavePictureAs), .refusal = Str(129020, "Don't save")});
    if (chosen != MessageAnswer::Yes)
        return chosen == MessageAnswer::No;
    const DirEntryRefCountPtr saved = SaveLevels();
    if (saved && reason == SubMode && saved != Listing().GetCurrent())
        Listing().Adopt(saved); // the person goes on with it
    return bool(saved);
}

// ---- The clipboard

void CViewSaving::SaveClipboardImage(const QImage& picture)
{
    static QString s_folder; // of the last one
    const QString folder = !s_folder.isEmpty() ? s_folder
        : Listing().GetCurrent()               ? GetParentPath(Listing().GetCurrent()->GetPath())
                                               : QStandardPaths::writableLocation(QStandardPaths::DesktopLocation);
    m_host.Get<CAdvancing>().Stop();
    const QString path = [&] {
        const auto staying = Listing().Stay();
        return SaveClipboardImageAs(&Frame(), *m_host.GetOptions(), *m_host.GetDataManager(), picture, folder);
    }();
    if (path.isEmpty())
        return;
    s_folder = GetParentPath(path);
    Listing().OpenFiles({path}, CViewerListing::Placement::BeforeCurrent);
}
