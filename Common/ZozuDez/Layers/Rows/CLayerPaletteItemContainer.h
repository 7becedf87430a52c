// CLayerPaletteItemContainer: the list of layers, the top one first. Rows are selected, and dragged into order.
//
// Keys: Up, Down, Home and End select, with Shift several; Ctrl+Up and Ctrl+Down move the layer; Left and Right choose
// between its picture and its mask; Space shows or hides it; F2 renames it; Delete deletes.
#pragma once

#include "Common/ZozuDez/Layers/Rows/CLayerThumbnails.h"

#include <QScrollArea>
#include <QVariantAnimation>

namespace orv {

class CEditMgr;
class CLayerPaletteItem;

class CLayerPaletteItemContainer : public QScrollArea {
    Q_OBJECT

public:
    explicit CLayerPaletteItemContainer(CEditMgr& session);

    void RefreshItems(const StackFacts& stack);
    // Tools always work on an adjustment's mask; this tells whether the person chose it rather than the settings.
    [[nodiscard]] bool IsMaskChosen() const;

    [[nodiscard]] QSize minimumSizeHint() const override;
    [[nodiscard]] QSize sizeHint() const override { return minimumSizeHint(); }

Q_SIGNALS:
    void ChoiceChanged();
    void EffectsRequested();
    void MenuRequested(QPoint onScreen);

protected:
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    struct Row {
        CLayerPaletteItem* item = nullptr;
        int slidesFrom = 0, top = 0;
    };
    struct Drag {
        uint64_t layer = 0;
        int pressY = 0;
        std::optional<int> moved; // pixels, once it is a drag
    };

    CLayerPaletteItem* MakeItem(uint64_t id);
    [[nodiscard]] CLayerPaletteItem* ItemOf(int index) const;
    [[nodiscard]] int TopOf(int index) const;
    [[nodiscard]] int IndexAt(QPoint onScreen) const; // -1 beside the rows
    [[nodiscard]] int DropIndex() const;
    void UpdateItems();
    void LayOut();
    void PlaceItems();
    void ShowCursor();

    void Choose(int index, Qt::KeyboardModifiers modifiers, std::optional<EditTarget> target = {});
    void DropEmptyText(std::vector<int>& chosen);
    [[nodiscard]] std::function<void()> ActionOf(const QKeyEvent& event);

    CEditMgr& m_session;
    StackFacts m_stack;
    CLayerThumbnails m_thumbnails;
    std::map<uint64_t, Row> m_rows;      // by layer
    uint64_t m_anchor = 0, m_cursor = 0; // the layers at the two ends of a range
    uint64_t m_adjustmentWithMaskChosen = 0;
    std::optional<Drag> m_drag;
    QVariantAnimation m_slide;
};

} // namespace orv
