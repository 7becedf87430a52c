// CMagnifyBar: the magnifier, a pane that shows what is under the mouse larger than the view does.
//
// Unless its position is fixed, the pane keeps only the settings, and a glass goes with the mouse.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/View/Commands.h"

class CImageViewWnd;
class CMirellSpinControlAndSlider;

namespace orv {
class COptions;
class MagnifyWindow;
} // namespace orv

class CMagnifyBar : public CMirellDockingControlBar {
    Q_OBJECT
public:
    static constexpr int Id = Cmd::MagnifierPane;

    CMagnifyBar(CImageViewWnd& view, orv::COptions& options, QWidget* frame);

    void StepPower(int direction); // by a tenth

private:
    void OnFirstShow() override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

    [[nodiscard]] int GetPower() const; // in tenths
    void SetPower(int tenths);
    void Apply();

    CImageViewWnd& m_view;
    orv::COptions& m_options;
    orv::MagnifyWindow* m_docked = nullptr;
    CMirellSpinControlAndSlider* m_power = nullptr;
    bool m_isShown = false;
};
