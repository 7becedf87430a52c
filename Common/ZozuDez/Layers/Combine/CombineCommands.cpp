#include "Common/ZozuDez/Layers/Combine/CombineCommands.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Vision/MultiImageProcessing.h"
#include "Common/ZozuDez/Layers/Combine/CombineDialogs.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"

namespace orv {

namespace {

using namespace MultiImageProcessing;
using Tell = std::function<void(const QString&)>;

std::function<std::vector<LayerFusion::ToneStyle>()> s_findToneStyles;

// For the session's worker, which ends before the session does. The person is told once the work is over.
Tell TellLater(CEditMgr& session)
{
    return [&session, port = UiPort(&session.Worker())](const QString& text) {
        port.Post(
            [&session, text] { session.Worker().WhenIdle([&session, text] { session.GetHost().ShowError(text); }); });
    };
}

// Of the layers that take part, the topmost first.
QStringList NamesOf(const DocumentState& document, bool takesAll)
{
    QStringList names;
    for (const CEMLayer& layer : document.layers)
        if ((takesAll || layer.IsSelected()) && layer.IsImageLayer() && layer.GetProperties().visible)
            names.prepend(layer.GetDisplayName());
    return names;
}

// A want of memory is told by the session.
void TellRefusal(const Tell& tell, const Error& error)
{
    if (tell && error.code == Refused)
        tell(QString::fromStdString(error.message));
}

// Layers keep the size of the canvas, for the sake of their masks and of the other layers.
LayerFusion::Align Aligning(AlignMethod method, const Tell& tell = {}, const QStringList& names = {})
{
    return [=](const LayerFusion::Images& images, const Progress& progress) {
        const Result<AlignResult> aligned = AlignImages(images, method, AlignEdges::Transparent, progress);
        if (!aligned) {
            TellRefusal(tell, aligned.error());
            return LayerFusion::Images();
        }
        QStringList doubtful;
        for (const int index : aligned->doubtful)
            doubtful << Str(146061, "“%1”").arg(names.value(index));
        if (tell && !doubtful.isEmpty())
            tell(Str(146062,
                "These layers couldn't be matched to the top one: %1. They may show something else, or too little "
                "detail.")
                     .arg(doubtful.join(u", ")));
        return aligned->images;
    };
}

LayerFusion::Blend Blending(BlendMethod method, const Tell& tell = {})
{
    return [=](const LayerFusion::Images& images, const Progress& progress) {
        const Result<CDIBPtr> blended = BlendImages(images, method, progress);
        if (!blended)
            TellRefusal(tell, blended.error());
        return blended.value_or(CDIBPtr());
    };
}

void Stack(CEditMgr& session, const CStackDialog& answers, AlignMethod method, LayerCombination how)
{
    how.takesAllLayers = answers.TakesAllLayers();
    how.keepsSources = answers.KeepsSources();
    if (answers.Aligns())
        how.align = Aligning(method, TellLater(session), NamesOf(session.Document()->GetState(), how.takesAllLayers));
    session.Layers().CombineLayers(how);
}

} // namespace

void AutoAlignLayers(CEditMgr& session)
{
    session.Layers().CombineLayers({.align
        = Aligning(AlignMethod::Homography, TellLater(session), NamesOf(session.Document()->GetState(), false))});
}

void AutoBlendLayers(QWidget* owner, CEditMgr& session)
{
    AutoBlendDlg dialog(owner);
    if (dialog.exec() != QDialog::Accepted)
        return;
    const LayerBlending how = dialog.GetResult();
    session.Layers().CombineLayers(
        {.blend = Blending(how == LayerBlending::Focus ? BlendMethod::Focus : BlendMethod::HDR, TellLater(session)),
            .blending = how});
}

void FocusStack(QWidget* owner, CEditMgr& session)
{
    FocusStackDlg dialog(owner, session.Document()->GetState());
    if (dialog.exec() == QDialog::Accepted)
        Stack(session, dialog, AlignMethod::Homography,
            {.blend = Blending(BlendMethod::Focus, TellLater(session)), .blending = LayerBlending::Focus});
}

void HDRMerge(QWidget* owner, CEditMgr& session)
{
    HDREditDialog dialog(owner, session.Document()->GetState(), GetHDRFusion());
    if (dialog.exec() != QDialog::Accepted)
        return;
    const Tell tell = TellLater(session);
    LayerCombination how{.blend = Blending(BlendMethod::HDR, tell), .blending = LayerBlending::HDR};
    if (const auto style = dialog.GetStyle()) {
        how.style = {style->name, style->actions};
        how.addStyle = [tell, style](const CDIBPtr& merged, const Progress& progress) {
            const CDIBPtr styled = style->apply(merged, progress);
            if (!styled && progress(1, 1)) // not stopped
                tell(Str(146063, "The pictures were merged, but the style “%1” failed.").arg(style->name));
            return styled;
        };
    }
    Stack(session, dialog, AlignMethod::Exposure, how);
}

LayerFusion GetHDRFusion()
{
    return {Aligning(AlignMethod::Exposure), Blending(BlendMethod::HDR),
        s_findToneStyles ? s_findToneStyles() : std::vector<LayerFusion::ToneStyle>()};
}

void SetToneStyles(std::function<std::vector<LayerFusion::ToneStyle>()> find)
{
    s_findToneStyles = std::move(find);
}

} // namespace orv
