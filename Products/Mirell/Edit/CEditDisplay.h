// CEditDisplay: how Edit shows its picture, and what it tells of it: colours, histogram and status bar.
#pragma once

#include "Products/Mirell/Edit/CCanvasFeature.h"

class CEditHost;

class CEditDisplay final : public CCanvasFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};
    explicit CEditDisplay(IViewerHost& host);

    void OnOptionsUpdated(uint64_t changes) override;

private:
    void AddHistogram();
    void ShowStatus() override;

    CEditHost& m_edit;
    bool m_showsOutline = true;
};
