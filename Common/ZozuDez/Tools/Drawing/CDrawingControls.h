// CDrawingControls: the option bar of a drawing tool. Each control stays in step with the tool's options by itself.
#pragma once

#include "Common/ZozuDez/Tools/Drawing/DrawingOptions.h"
#include "Common/ZozuDez/View/CEditModeToolbar.h"

#include <functional>

class CMirellSpinControlAndSlider;
class QToolButton;

namespace orv {

class CDrawingTool;

class CDrawingControls final : public CEditModeToolbar {
    Q_OBJECT

public:
    explicit CDrawingControls(CDrawingTool& tool);

    struct Choice {
        QString text;
        int value;
        QString icon = {}; // for buttons
    };

    // From left to right. Some answer the control with its caption.
    void AddWidth(const QString& caption);
    void AddFeathering();
    void AddSpacing(); // in a pop-up
    void AddBlendMode();
    void AddOpacity();
    QWidget* AddSlider(const QString& caption, int DrawingOptions::*option, int least, int greatest, int standard);
    QWidget* AddChoice(const QString& caption, int DrawingOptions::*option, const std::vector<Choice>& choices);
    void AddToggles(int DrawingOptions::*option, const std::vector<Choice>& choices);
    void AddCheck(const QString& text, bool DrawingOptions::*option);
    void AddSelectionAdjustment(); // at the right, while something is selected

    void Follow(const std::function<void(const DrawingOptions&)>& show); // now, and after each change

private:
    CMirellSpinControlAndSlider* MakeOptionSlider(
        const QString& caption, int DrawingOptions::*option, int least, int greatest, int standard);

    CDrawingTool& m_tool;
};

// What a smart brush keeps to, as DrawingOptions::SmartType; first "Off".
[[nodiscard]] std::vector<CDrawingControls::Choice> GetKeepToChoices();

// For any option bar. They leave the keyboard with the picture when they are clicked.
[[nodiscard]] QToolButton* MakeBarButton(
    const QString& icon, const QString& tip, const std::function<void()>& clicked = {});
[[nodiscard]] CMirellSpinControlAndSlider* MakeBarSlider(
    const QString& caption, int least, int greatest, int standard, const std::function<void(int)>& changed);

} // namespace orv
