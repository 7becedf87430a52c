// MagnifyWindow: shows what is under the mouse in an image view larger than the view does.
//
// Docked, it stands where its parent puts it. Floating, it is a round glass on the view that goes with the mouse and
// lets clicks through.
#pragma once

#include <QWidget>

#include <optional>

namespace orv {

class ImageView;

struct MagnifierSettings {
    double factor = 4; // times the view's zoom
    bool smooth = true;
    bool fromActualSize = false; // the factor means the picture's own pixels, whatever the zoom
};

class MagnifyWindow : public QWidget {
    Q_OBJECT
public:
    enum class Kind { Docked, Floating };
    MagnifyWindow(ImageView& host, Kind kind, QWidget* parent);

    void SetSettings(const MagnifierSettings& settings);

protected:
    bool eventFilter(QObject* host, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    ImageView& m_host;
    const Kind m_kind;
    MagnifierSettings m_settings;
    std::optional<QPointF> m_pointer; // in the host; before it comes: the middle
};

} // namespace orv
