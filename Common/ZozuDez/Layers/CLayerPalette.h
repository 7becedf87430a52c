// CLayerPalette: the content of the layers pane. From the top: blend mode and opacity, the layers, the settings of the
// selected adjustment or mask, the kinds of adjustment, the commands.
//
// It follows the session's document by itself, whoever changes it. The session outlives it.
#pragma once

#include <QTimer>
#include <QWidget>

namespace orv {

class CAdjustmentLayerButtons;
class CEditMgr;
class CLayerPaletteBlendingControls;
class CLayerPaletteButtons;
class CLayerPaletteItemContainer;
class CLayerSettingsHost;

class CLayerPalette : public QWidget {
    Q_OBJECT

public:
    explicit CLayerPalette(CEditMgr& session, QWidget* parent = nullptr);

    void Refresh(); // at once, not at the next turn of the event loop

    [[nodiscard]] QSize sizeHint() const override { return {326, 600}; }

Q_SIGNALS:
    // What only the window around it can do.
    void FilesRequested();
    void EffectsRequested();
    void MenuRequested(QPoint onScreen);

protected:
    bool event(QEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void PutInTabOrder();

    CEditMgr& m_session;
    CLayerPaletteBlendingControls* m_blending;
    CLayerPaletteItemContainer* m_rows;
    CLayerSettingsHost* m_settings;
    CAdjustmentLayerButtons* m_adjustments;
    CLayerPaletteButtons* m_buttons;
    QTimer m_refresh; // one for all changes of a step
};

} // namespace orv
