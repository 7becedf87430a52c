#include "Common/ZozuDez/Layers/Combine/CombineCommands.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ZozuDez/Layers/Combine/CombineDialogs.h"
#include "Common/ZozuDez/Session/CEditMgr.h"

namespace orv {

namespace {

void Stack(CEditMgr& session, const CStackDialog& answers, LayerCombination how)
{
    if (!answers.Aligns())
        how.align = {};
    how.takesAllLayers = answers.TakesAllLayers();
    how.keepsSources = answers.KeepsSources();
    session.Layers().CombineLayers(how);
}

} // namespace

void AutoAlignLayers(CEditMgr& session, const LayerFusion& fusion)
{
    session.Layers().CombineLayers({.align = fusion.align});
}

void AutoBlendLayers(QWidget* owner, CEditMgr& session, const LayerFusion& fusion)
{
    AutoBlendDlg dialog(owner);
    if (dialog.exec() != QDialog::Accepted)
        return;
    const LayerBlending how = dialog.GetResult();
    session.Layers().CombineLayers(
        {.blend = how == LayerBlending::Focus ? fusion.blendFocus : fusion.blendExposures, .blending = how});
}

void FocusStack(QWidget* owner, CEditMgr& session, const LayerFusion& fusion)
{
    FocusStackDlg dialog(owner, session.Document()->GetState());
    if (dialog.exec() == QDialog::Accepted)
        Stack(session, dialog, {fusion.align, fusion.blendFocus, LayerBlending::Focus});
}

void HDRMerge(QWidget* owner, CEditMgr& session, const LayerFusion& fusion)
{
    HDREditDialog dialog(owner, session.Document()->GetState(), fusion);
    if (dialog.exec() == QDialog::Accepted)
        Stack(session, dialog, {fusion.alignExposures, dialog.GetBlend(), LayerBlending::HDR});
}

} // namespace orv
