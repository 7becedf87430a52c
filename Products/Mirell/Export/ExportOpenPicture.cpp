// Exports the picture that is open in Edit or Develop as it is now, saved or not.
#include "Products/Mirell/Export/ExportOpenPicture.h"

#include "Common/Catalog/Model/CDevelopedMarks.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/Metadata/CRegions.h"
#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/PImage/Filters/Tone/AutoLevels.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Develop/CDevelopSession.h"
#include "Common/ZozuDez/Session/FinishEditing.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/DevelopMode/CDevelopMode.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/Export/CExport.h"
#include "Products/Mirell/Export/CExportDlg.h"
#include "Products/Mirell/Export/Commands.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"

using namespace orv;

namespace {

struct OpenPicture {
    QByteArray profile = {};
    std::shared_ptr<const CMetadataList> metadata = {}; // for the case that its file has gone
    MoveMetadata moveMarks = {};                        // of the file, which may have another crop
    CDIBPtr pixels = {};
    int error = PlugInNoMemory; // when there are no pixels
};
using Make = std::function<void(OpenPicture& picture, const Progress& progress)>;

void Export(IViewerHost& host, const DirEntryRefCountPtr& file, OpenPicture picture, const Make& make)
{
    CModeFrameWnd* const frame = host.GetFrameWnd();
    const auto staying = host.Listing().Stay();
    CExportDlg dialog(frame, {.offersDeveloping = false, .example = &*file});
    if (dialog.exec() != QDialog::Accepted)
        return;
    const auto work = [&](MP_Callbacks& progress) {
        make(picture, [&](int done, int total) {
            progress.SetPos(done, total);
            return !progress.IsCancelled();
        });
        return true;
    };
    const auto made = CMirellMarqueeProgressDialog::Run(frame, {.title = Str(22502, "Export pictures"), .work = work});
    if (made != ORV_ProgressMarqueeResult::Succeeded)
        return;
    if (!picture.pixels)
        return void(
            MirellMessageBox(frame, Str(TextOfPlugInError(picture.error)), MessageButtons::Ok, MessageIcon::Error));
    CExport job(CDirRefTable({file}), dialog.GetExportSettings());
    job.SetPixels(picture.pixels, host.Listing().GetPage(), picture.profile, picture.metadata, picture.moveMarks);
    BroadcastFileChanges(job.PerformExport(frame, *host.GetDataManager()));
}

class CExportFromEdit final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};

    explicit CExportFromEdit(IViewerHost& host)
        : CViewerFeature(host)
        , m_edit(host.Get<CEditHost>())
    {
        On(
            Cmd::Export,
            [this] {
                SettleEditing(m_edit.Session(), [this](bool isSettled) {
                    if (isSettled)
                        ExportDocument();
                });
            },
            [this](CmdUI& ui) { ui.enabled = m_edit.IsIdle() && m_edit.GetFile(); });
    }

private:
    void ExportDocument()
    {
        const auto document = m_edit.Session().Document()->GetState();
        const EditSource source = m_edit.Source();
        Export(m_host, m_edit.GetFile(),
            {source.profile, MoveRegions(source.metadata, source.size, source.savedSize, source.saved)},
            [document, source](OpenPicture& picture, const Progress& progress) {
                picture.pixels = FlattenDocument(document, {.depth = PixelDepth::Full}, progress);
                picture.moveMarks = [source, now = document.GetCanvasSize()](const auto& list) {
                    const auto all = std::make_shared<CMetadataList>(
                        *MoveRegions(list, source.savedSize, now, source.GetMoveSinceSaved()));
                    if (const auto regained = source.GetRegained(now))
                        AddRegions(*all, *regained, now);
                    return all;
                };
            });
    }

    CEditHost& m_edit;
};

class CExportFromDevelop final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Develop};

    explicit CExportFromDevelop(IViewerHost& host)
        : CViewerFeature(host)
        , m_mode(host.Get<CDevelopMode>())
    {
        On(
            Cmd::Export,
            [this] {
                m_mode.Session().Settle();
                const auto open = m_mode.Session().GetPicture();
                CDevelopParams settings = m_mode.Session().GetParams();
                Export(m_host, m_mode.GetFile(), {m_mode.GetColourProfile(), m_mode.GetSource().metadata},
                    [open, settings, file = m_mode.GetFile()](OpenPicture& picture, const Progress& progress) mutable {
                        settings.m_progress = progress;
                        picture.pixels = ApplyDevelopProcessing(open.source, settings, {.raw = open.raw});
                        const CDevelopedMarks marks(
                            file, CImageProxyUtil::GetSettings(*file), SerializeDevelopParams(settings));
                        picture.moveMarks = [marks](const auto& list) {
                            const auto moved = std::make_shared<CMetadataList>(*list);
                            marks.Move(*moved);
                            return moved;
                        };
                    });
            },
            [this](CmdUI& ui) { ui.enabled = m_mode.GetFile() && !m_mode.Session().GetPicture().source.IsEmpty(); });
    }

private:
    CDevelopMode& m_mode;
};

} // namespace

bool ExportFromView(IViewerHost& host, const DirEntryRefCountPtr& file)
{
    const auto* const view = dynamic_cast<const CImageViewWnd*>(host.SubMode().Canvas());
    const bool hasLevels = view && view->GetLens() == LensKind::AutoLevels;
    if (!view || !view->HasImage() || (!hasLevels && !host.SubMode().GetShownForNow()))
        return false;
    const auto image = view->GetImage()->OpenAgain();
    Export(host, file, {},
        [image, hasLevels, page = view->GetPage().page](OpenPicture& picture, const Progress& progress) {
            if (image->SetCurrentPage(page) != PlugInOk || !image->DecodeForSaving(progress))
                return void(picture.error = image->GetLastError());
            picture.pixels = image->GetDisplayDIB();
            picture.profile = image->GetColorProfile();
            if (hasLevels)
                picture.pixels = IP_AutoLevels(picture.pixels, {}, progress);
        });
    return true;
}

int GetShownPage(IViewerHost& host)
{
    const auto* const view = dynamic_cast<const CImageViewWnd*>(host.SubMode().Canvas());
    return view && !view->GetPage().isAnimated ? view->GetPage().page : 0;
}

void JoinExportOfOpenPictures()
{
    AddViewerFeature<CExportFromEdit>();
    AddViewerFeature<CExportFromDevelop>();
}
