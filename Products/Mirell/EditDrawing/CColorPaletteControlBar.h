// CColorPaletteControlBar: the pane in which the foreground colour is picked while one paints.
#pragma once

#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

class CColorPaletteControlBar final : public CMirellDockingControlBar {
public:
    explicit CColorPaletteControlBar(QWidget* frame);

private:
    void OnFirstShow() override;
};
