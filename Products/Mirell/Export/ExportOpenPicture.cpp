// Exports the picture that is open in Edit or Develop as it is now, saved or not.
#include "Products/Mirell/Export/ExportOpenPicture.h"

#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Develop/DevelopProcessing.h"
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

using namespace orv;

namespace {

using MakePixels = std::function<CDIBPtr(const Progress& progress)>;

void Export(IViewerHost& host, const DirEntryRefCountPtr& file, const QByteArray& profile, const MakePixels& make)
{
    CModeFrameWnd* const frame = host.GetFrameWnd();
    const auto staying = host.Listing().Stay();
    CExportDlg dialog(frame, {.offersDeveloping = false, .example = &*file});
    if (dialog.exec() != QDialog::Accepted)
        return;
    CDIBPtr pixels;
    const auto work = [&](MP_Callbacks& progress) {
        pixels = make([&](int done, int total) {
            progress.SetPos(done, total);
            return !progress.IsCancelled();
        });
        return true;
    };
    const auto made = CMirellMarqueeProgressDialog::Run(frame, {.title = Str(22502, "Export pictures"), .work = work});
    if (made != ORV_ProgressMarqueeResult::Succeeded)
        return;
    if (!pixels)
        return void(
            MirellMessageBox(frame, Str(TextOfPlugInError(PlugInNoMemory)), MessageButtons::Ok, MessageIcon::Error));
    CExport job(CDirRefTable({file}), dialog.GetExportSettings());
    job.SetPixels(pixels, host.Listing().GetPage(), profile);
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
        Export(m_host, m_edit.GetFile(), m_edit.Source().profile, [document](const Progress& progress) {
            return FlattenDocument(document, {.depth = PixelDepth::Full}, progress);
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
                const auto picture = m_mode.Session().GetPicture();
                CDevelopParams settings = m_mode.Session().GetParams();
                Export(m_host, m_mode.GetFile(), m_mode.GetColourProfile(),
                    [picture, settings](const Progress& progress) mutable {
                        settings.m_progress = progress;
                        return ApplyDevelopProcessing(picture.source, settings, {.raw = picture.raw});
                    });
            },
            [this](CmdUI& ui) { ui.enabled = m_mode.GetFile() && !m_mode.Session().GetPicture().source.IsEmpty(); });
    }

private:
    CDevelopMode& m_mode;
};

} // namespace

void JoinExportOfOpenPictures()
{
    AddViewerFeature<CExportFromEdit>();
    AddViewerFeature<CExportFromDevelop>();
}
