// CLayerSettingsHost: below the rows, the settings of the selected adjustment, or the properties of the chosen mask.
// Without either it is hidden. It scrolls only when the pane is too low for it.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/ZozuDez/Layers/LayerFacts.h"

#include <QScrollArea>
#include <QTimer>

class CPropsGroup;

namespace orv {

class CEditMgr;
class CLayerPaletteAdjustmentLayerSettings;
class CMaskPropertiesWnd;

class CLayerSettingsHost : public QScrollArea {
    Q_OBJECT

public:
    explicit CLayerSettingsHost(CEditMgr& session);

    void Follow(const StackFacts& stack, bool isMaskChosen);

    [[nodiscard]] QSize sizeHint() const override;
    [[nodiscard]] QSize minimumSizeHint() const override;

Q_SIGNALS:
    void WindowChanged();

protected:
    bool eventFilter(QObject* object, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    CPropsGroup* ShowWindow(const QString& title, QWidget* window);
    void RemoveWindow();
    void CountTones();

    CEditMgr& m_session;
    CLayerPaletteAdjustmentLayerSettings* m_settings = nullptr; // one of the two at most
    CMaskPropertiesWnd* m_mask = nullptr;
    std::optional<std::vector<LayerFacts>> m_below; // what the histogram is, or will be, of
    QTimer m_rest;
    int m_count = 0;                // tells the newest histogram from those that come late
    CancellableTaskRunner m_runner; // last: its tasks post to this object
};

} // namespace orv
