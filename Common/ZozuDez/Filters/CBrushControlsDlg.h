// CBrushControlsDlg: the group of a filter's dialog that limits it to what is painted, or to a gradient.
#pragma once

#include "Common/ThemeLib/Controls/CPropsGroup.h"

#include <QTimer>

#include <functional>

class CMirellSpinControlAndSlider;
class QComboBox;

namespace orv {

class CDrawingTool;
class CEditMgr;

class CBrushControlsDlg final : public CPropsGroup {
    Q_OBJECT

public:
    explicit CBrushControlsDlg(CEditMgr& session);

Q_SIGNALS:
    void PaintingChanged(bool isOn); // meanwhile the mouse is the brush's, not the page's
    void ToolChanged();              // another one, or its options

private:
    [[nodiscard]] CDrawingTool* Tool() const;
    void Switch();
    CMirellSpinControlAndSlider* AddSlider(const QString& caption, int least, int toolKind,
        const std::function<int(CDrawingTool&)>& get, const std::function<void(CDrawingTool&, int)>& set);
    void AddKeepTo(CMirellSpinControlAndSlider* sensitivity);
    [[nodiscard]] QWidget* MakeMaskColour();
    [[nodiscard]] QLayout* MakeMaskButtons();
    void TakeKeptBrush(CDrawingTool& tool);
    void KeepBrush();

    CEditMgr& m_session;
    QToolButton* m_pSwitch;
    QComboBox* m_pKind;
    QTimer m_keeping;
};

} // namespace orv
