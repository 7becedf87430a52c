// CMirellDrawingPaletteButton: the two drawing colours as squares, one over the other, with reset and swap above them.
#pragma once

#include <QWidget>

namespace orv {

class CMirellDrawingPaletteButton final : public QWidget {
    Q_OBJECT

public:
    explicit CMirellDrawingPaletteButton(QWidget* parent = nullptr);

    void ShowAsGreys(bool asGreys); // while a mask or a grey picture is drawn on

private:
    class CSquare;

    bool m_showsGreys = false;
};

} // namespace orv
