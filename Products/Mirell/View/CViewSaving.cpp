#include "Products/Mirell/View/CViewSaving.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/PImage/Convert.h"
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
    // Without a question only what has been saved here before: other pictures would lose by being encoded anew.
    On(
        Cmd::SavePicture, [this] { SaveImage(m_lastSaved == Listing().GetCurrent()); }, canSave);
}

bool CViewSaving::CanSave() const
{
    const DirEntryRefCountPtr entry = Listing().GetCurrentFile();
    return entry && m_view.GetPage().formatId != 0 && !entry->IsMedia() && !entry->IsDocumentFormat() && !m_isSaving;
}

void CViewSaving::SaveImage(bool silent)
{
    SaveAsParams params;
    params.mode = silent ? SaveAsMode::AskWhenNeeded : SaveAsMode::Ask;
    params.crop = m_view.GetSelection();
    Save(params);
}

void CViewSaving::Save(SaveAsParams& params)
{
    const QScopedValueRollback saving(m_isSaving, true);
    m_host.Get<CAdvancing>().Stop();
    const DirEntryRefCountPtr source = Listing().GetCurrent();
    params.sourcePath = source->GetPath();
    params.page = m_view.GetPage().page;
    params.originals = &m_host.GetDataManager()->GetOriginalsController();
    params.keepOriginal = !params.crop.isEmpty() || params.pixels; // what is cut away or reduced can be brought back
    if (!SavePicture(m_host, params))
        return;
    const DirEntryRefCountPtr saved = m_lastSaved = m_host.GetDataManager()->GetEntryForPath(params.targetPath);
    if (!saved)
        return;
    m_view.ClearSelection();
    AnnounceSavedPicture(m_host, source, saved, params.keepCatalogData);
    Listing().Insert(saved);
    Listing().GoTo(Listing().GetEntries().Find(saved)); // it is what people want to see now
}

// ---- Colour depth

void CViewSaving::TakeDepthCommands()
{
    On(
        Cmd::DepthBlackAndWhite, Cmd::Depth48Bit,
        [this](int id) { ChangeDepth(s_depths[id - Cmd::DepthBlackAndWhite].format); },
        [this](CmdUI& ui) {
            const ViewPage& page = m_view.GetPage();
            const Depth& depth = s_depths[ui.id - Cmd::DepthBlackAndWhite];
            const bool isGrey = m_view.HasImage() && page.isComplete && m_view.GetImage()->IsPageGreyscale(page.page);
            const int bits = page.bitsPerPixel == 32 ? 24 : page.bitsPerPixel == 64 ? 48 : page.bitsPerPixel;
            ui.enabled = CanSave() && page.formatId != FormatId("ORVC");
            ui.checkable = true;
            ui.checked = ui.enabled && bits == depth.bits && (bits == 1 || isGrey == depth.isGrey);
        });
}

void CViewSaving::ChangeDepth(PixelFormat format)
{
    m_host.Get<CAdvancing>().Stop();
    const DirEntryRefCountPtr source = Listing().GetCurrent();
    SaveAsParams params;
    int error = PlugInNoMemory;
    const auto convert = [&, page = m_view.GetPage().page](MP_Callbacks& progress) {
        const auto image = source->GetImage();
        if (!image || image->SetCurrentPage(page) != PlugInOk
            || !image->DecodeForSaving(progress.GetProgressCallback()))
            error = image ? image->GetLastError() : PlugInSourceFailed;
        else
            params.pixels = IP_ConvertPixelFormat(image->GetDisplayDIB(), format, progress.GetProgressCallback());
        return true;
    };
    {
        const auto staying = Listing().Stay();
        if (CMirellMarqueeProgressDialog::Run(
                &Frame(), {.title = Str(601, "Change colour depth"), .text = source->GetDisplayName(), .work = convert})
            != ORV_ProgressMarqueeResult::Succeeded)
            return;
    }
    if (params.pixels)
        return Save(params);
    MirellMessageBox(&Frame(),
        Str(129068, "The colour depth of “%1” can't be changed.").arg(source->GetDisplayName()) + u' '
            + Str(TextOfPlugInError(error)));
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
        return SaveClipboardImageAs(&Frame(), *m_host.GetOptions(), picture, folder);
    }();
    if (path.isEmpty())
        return;
    s_folder = GetParentPath(path);
    Listing().OpenFiles({path}, CViewerListing::Placement::BeforeCurrent);
}
