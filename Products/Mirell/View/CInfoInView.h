// CInfoInView: the card with camera, lens and exposure as a pane of the View window.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <QPointer>

class CInfoPalette;
class CLazyPane;

class CInfoInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};
    explicit CInfoInView(IViewerHost& host);

private:
    [[nodiscard]] QWidget* MakeCard();
    void Follow();

    CLazyPane* m_pane;
    QPointer<CInfoPalette> m_card; // once the pane was seen
};
