// ResizeCanvasDlg: asks for the size of the canvas, where the picture lies on it, and what fills the new room.
#pragma once

#include "Common/PImage/Filters/Geometry/CExpandImage.h"
#include "Common/ThemeLib/CMirellDialog.h"

class CMirellColorButton;
class CMirellNumericEdit;
class QButtonGroup;

class ResizeCanvasDlg : public CMirellDialog {
public:
    ResizeCanvasDlg(QWidget* owner, QSize canvas);

    [[nodiscard]] orv::CResizeCanvasParams GetParams() const;

private:
    [[nodiscard]] QWidget* MakeAnchors();

    const QSize m_before;
    CMirellNumericEdit *m_width, *m_height;
    QButtonGroup* m_anchors; // row by row from the top left
    QCheckBox* m_isTransparent;
    CMirellColorButton* m_colour;
};
