// CLayerPaletteItem: the row of one layer: its eye, its picture or kind, its mask, its name and its effects.
//
// It only shows. Mouse and keys go on to the list, which also takes the clicks on its buttons.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"
#include "Common/ZozuDez/Layers/LayerFacts.h"

class QToolButton;

namespace orv {

class CLayerThumbnails;

class CLayerPaletteItem : public CThemedControl {
    Q_OBJECT

public:
    static constexpr int Height = 55;

    struct State {
        LayerFacts layer;
        bool isSelected = false;
        bool isBottom = false;            // effects aren't drawn there
        std::optional<EditTarget> target; // what is worked on
        bool hasKeyboard = false;
        bool operator==(const State&) const = default;
    };

    CLayerPaletteItem(const CLayerThumbnails& thumbnails, QWidget* parent);

    void UpdateItem(const State& state);
    // For an adjustment, its icon is the image.
    [[nodiscard]] std::optional<EditTarget> TargetAt(QPoint point) const;
    [[nodiscard]] QString GetValueText() const override;

Q_SIGNALS:
    void VisibilityToggled();
    void ClippingToggled();
    void EffectsRequested();

protected:
    void PaintControl(QPainter& painter) override;
    void OnThemeChanged() override { ShowButtons(); }
    bool event(QEvent* event) override;

private:
    [[nodiscard]] QColor TextColour() const;
    [[nodiscard]] QString KindIcon() const;
    void ShowButtons();
    void PaintThumbnail(QPainter& painter, EditTarget target) const;

    const CLayerThumbnails& m_thumbnails;
    State m_state;
    QToolButton *m_eye, *m_clip, *m_effects;
};

} // namespace orv
