// CViewModeToolbar: the bar of the View window. What acts on the picture stands left and can be chosen; moving on
// stands in the middle, how the picture is shown at the right.
#pragma once

#include "Products/Mirell/Chrome/CMirellToolBar.h"

namespace orv {
class ImageView;
}

class CViewModeToolbar : public CMirellToolBar {
    Q_OBJECT
public:
    CViewModeToolbar(CommandActions& actions, orv::ImageView& view, QWidget* frame);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void actionEvent(QActionEvent* event) override;

private:
    QWidget* AddStretch(int share);
    void AddNavigatorButton(orv::ImageView& view);

    QWidget* m_beforeArrows;
    const QAction* m_rawPreview;
};
