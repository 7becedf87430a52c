// CMirellDrawingPaletteButton: the two drawing colours as squares, one over the other, with reset and swap above them.
#pragma once

#include <QWidget>

#include <array>

class QAbstractButton;
class QAction;

namespace orv {

class CMirellDrawingPaletteButton final : public QWidget {
    Q_OBJECT

public:
    explicit CMirellDrawingPaletteButton(QWidget* parent = nullptr);

    void ShowAsGreys(bool asGreys); // while a mask or a grey picture is drawn on
    // The tips tell the keys of the commands that do the same: foreground, background, reset, swap.
    void TellKeysOf(const std::array<QAction*, 4>& commands);

private:
    class CSquare;

    std::array<QAbstractButton*, 4> m_buttons; // in that order
    bool m_showsGreys = false;
};

} // namespace orv
