// The commands that align layers or make one of several. Each asks what it needs, then runs on the session's worker
// as one step.
#pragma once

#include "Common/ZozuDez/Layers/Combine/LayerFusion.h"

class QWidget;

namespace orv {

class CEditMgr;

void AutoAlignLayers(CEditMgr& session);
void AutoBlendLayers(QWidget* owner, CEditMgr& session);
void FocusStack(QWidget* owner, CEditMgr& session);
void HDRMerge(QWidget* owner, CEditMgr& session);

// What HDR merges are made with, also those of files. Asks for the styles anew.
[[nodiscard]] LayerFusion GetHDRFusion();

// Who has styles for an HDR merge sets this at the start. It is asked for each merge, on the window's thread.
void SetToneStyles(std::function<std::vector<LayerFusion::ToneStyle>()> find);

} // namespace orv
