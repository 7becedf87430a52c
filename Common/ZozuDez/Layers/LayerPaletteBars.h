// The three bars of the layers pane. Each works on the session by itself.
#pragma once

#include "Common/ZozuDez/Layers/LayerFacts.h"
#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"

#include <QWidget>

class CMirellSpinControlAndSlider;
class QComboBox;
class QToolButton;

namespace orv {

class CEditMgr;

// Blend mode and opacity of the selected layer.
class CLayerPaletteBlendingControls : public QWidget {
public:
    explicit CLayerPaletteBlendingControls(CEditMgr& session);
    void Follow(const StackFacts& stack);

private:
    QComboBox* m_mode;
    CMirellSpinControlAndSlider* m_opacity;
};

// A button for each kind of adjustment layer. It is one stop of the Tab key; the arrows go from button to button.
class CAdjustmentLayerButtons : public QWidget {
public:
    explicit CAdjustmentLayerButtons(CEditMgr& session);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    QList<QToolButton*> m_buttons;
};

// The commands that are used most.
class CLayerPaletteButtons : public QWidget {
    Q_OBJECT

public:
    explicit CLayerPaletteButtons(CEditMgr& session);
    void UpdateButtons(const LayerCommandFacts& facts);

Q_SIGNALS:
    void FilesRequested();
    void EffectsRequested();

private:
    void AddButton(const char* icon, const QString& tip, LayerCommand rule, const std::function<void()>& run);

    std::vector<std::pair<QToolButton*, LayerCommand>> m_buttons;
};

} // namespace orv
