#include "Common/ZozuDez/Layers/PixelTargetingCommands.h"

#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/UIControls/Targeting/CPixelTargetingPopupDlg.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/LiveControls.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/CUndoStep.h"

namespace orv {

namespace {

CDIBPtr RenderSource(QWidget* owner, const QString& title, const CEMLayerRenderer& renderer, TargetingResult result)
{
    CDIBPtr source;
    const auto outcome = CMirellMarqueeProgressDialog::Run(owner,
        {.title = title, .work = [&](MP_Callbacks&) {
             source = result == TargetingResult::LayerMask ? renderer.GetSelectedLayerImage() : renderer.RenderToDIB();
             return true;
         }});
    if (outcome != ORV_ProgressMarqueeResult::Succeeded)
        return {};
    if (!source)
        MirellMessageBox(
            owner, Str(146044, "There isn't enough memory for the mask. Close other programs and try again."));
    return source;
}

// Shows a reduced mask as the selection, for as long as it lives. Enlarging it takes too long for the window's thread.
class CTrialSelection : public QObject {
public:
    CTrialSelection(CEditSelection& selection, QSize canvas)
        : m_selection(selection)
        , m_canvas(canvas)
    {
    }
    ~CTrialSelection() override { m_selection.ShowInstead({}); }

    void Show(const CDIBPtr& mask)
    {
        m_wanted = mask;
        if (!mask)
            m_selection.ShowInstead({});
        if (!mask || std::exchange(m_isMaking, true))
            return;
        m_runner.Run([this, mask](const std::stop_token&) {
            const CDIBPtr whole = FitMask(mask, m_canvas, FormatGray8);
            const SelectionPtr trial = whole ? std::make_shared<CSelection>(whole) : nullptr;
            QMetaObject::invokeMethod(this, [this, mask, trial] {
                m_isMaking = false;
                m_selection.ShowInstead(trial);
                if (m_wanted != mask)
                    Show(m_wanted);
            });
        });
    }

private:
    CEditSelection& m_selection;
    const QSize m_canvas;
    CDIBPtr m_wanted;
    bool m_isMaking = false;
    CancellableTaskRunner m_runner; // last: its tasks post to this object
};

} // namespace

void RunPixelTargeting(QWidget* owner, CEditMgr& session, TargetingResult result)
{
    if (!session.History().PrepareStep())
        return;
    const bool isMask = result == TargetingResult::LayerMask;
    const QString title = isMask ? Str(420, "Mask from pixel targeting") : Str(38, "Selection from pixel targeting");
    const CEMMultiLayerManager& document = *session.Document();
    const uint64_t layer = document.GetSelectedLayer().value_or(CEMLayer()).GetId();
    const CDIBPtr source = RenderSource(owner, title, *session.Renderer(), result);
    if (!source)
        return;

    CPixelTargetingPopupDlg dialog(owner, title, isMask ? Str(146055, "Make the mask") : Str(146056, "Select"), source);
    CPixelTargetingControls& controls = dialog.Controls();
    controls.SetOption(true);
    PlaceBesidePicture(dialog);
    {
        const CUndoStep neverMade(session.History()); // takes back the mask that the preview needs
        if (isMask) {
            session.Document()->AddLayerMask(document.IndexOfLayer(layer), true, false);
            session.Document()->SetLayerMaskEnabled(document.IndexOfLayer(layer), true);
        }
        CTrialSelection trial(session.Selection(), document.GetCanvasSize());
        QObject::connect(&controls, &CPixelTargetingControls::MaskPreviewed, &trial, [&](const CDIBPtr& mask) {
            const CDIBPtr shown = controls.IsOptionChecked() ? mask : CDIBPtr();
            isMask ? session.Masks().PreviewMask(document.IndexOfLayer(layer), shown) : trial.Show(shown);
        });
        dialog.exec();
    }
    session.Document()->DiscardProcessedImages();
    const CDIBPtr mask = dialog.result() == QDialog::Accepted ? dialog.GetResult() : CDIBPtr();
    if (!mask)
        return;
    const auto settings = std::make_shared<const PixelTargetingMaskParams>(controls.GetSettings());
    isMask ? session.Masks().MaskFromImage(document.IndexOfLayer(layer), mask, settings)
           : session.Selection().SetSelectionMask(mask, settings);
}

} // namespace orv
