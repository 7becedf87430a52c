// CDrawingColours: the two colours that all drawing tools use. They are remembered. For the window's thread.
#pragma once

#include <QColor>
#include <QObject>

#include <array>

namespace orv {

enum class DrawingColour { Foreground, Background };

class CDrawingColours final : public QObject {
    Q_OBJECT

public:
    [[nodiscard]] static CDrawingColours& Instance();

    [[nodiscard]] QColor Get(DrawingColour which) const { return m_colours[size_t(which)]; }
    void Set(DrawingColour which, const QColor& colour);
    void Swap();
    void Reset();                                  // black on white
    void Ask(QWidget* owner, DrawingColour which); // the person, in the colour dialog

Q_SIGNALS:
    void Changed();

private:
    CDrawingColours();

    std::array<QColor, 2> m_colours{Qt::black, Qt::white};
};

} // namespace orv
