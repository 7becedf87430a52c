#include "Products/Mirell/View/CViewModeToolbar.h"

#include "Common/RImage/View/ImageView.h"
#include "Common/RImage/View/SurveyWindow.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/FaceTools/Commands.h"
#include "Products/Mirell/PictureView/CSurveyBar.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/SubModes/Commands.h"
#include "Products/Mirell/View/Commands.h"

#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

CViewModeToolbar::CViewModeToolbar(CommandActions& actions, ImageView& view, QWidget* frame)
    : CMirellToolBar(Str(21969, "View tools"), actions,
        {Cmd::SavePictureAs, 0, Cmd::TurnPictureLeft, Cmd::TurnPictureRight, 0, Cmd::TagPicture, Cmd::MoveToFolder,
            Cmd::DeletePicture},
        frame)
    , m_rawPreview(actions.Get(Cmd::RawPreview))
{
    setObjectName(u"ToolBar-21969"_s);
    const auto add = [&](std::initializer_list<int> commands) {
        for (const int command : commands)
            addAction(actions.Get(command));
    };
    m_beforeArrows = AddStretch(200);
    add({Cmd::PreviousPicture, Cmd::NextPicture});
    AddStretch(1);
    add({Cmd::QuickEffects, Cmd::RawPreview, Cmd::FilmStrip});
    AddNavigatorButton(view);
    addWidget(MakeZoomSlider(view, CZoomSlider::List::Shown, this));
    add({Cmd::ActualSize, Cmd::FitWindow});
    addSeparator();
    add({Cmd::ScrollTool, Cmd::SelectTool, Cmd::ZoomTool, Cmd::ShowFaces, Cmd::FaceTool});
    addSeparator();
    add({Cmd::ViewSlideShow, Cmd::ViewFullScreen});
}

QWidget* CViewModeToolbar::AddStretch(int share)
{
    auto* stretch = new QWidget(this);
    QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    policy.setHorizontalStretch(share);
    stretch->setSizePolicy(policy);
    addWidget(stretch);
    return stretch;
}

// A button is made anew wherever people put it.
void CViewModeToolbar::actionEvent(QActionEvent* event)
{
    CMirellToolBar::actionEvent(event);
    if (event->type() == QEvent::ActionAdded && event->action() == m_rawPreview)
        static_cast<QToolButton*>(widgetForAction(event->action()))->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
}

// The arrows stand in the middle of the window, as far as there is room.
void CViewModeToolbar::resizeEvent(QResizeEvent* event)
{
    CMirellToolBar::resizeEvent(event);
    m_beforeArrows->setMaximumWidth(std::max(0, width() / 2 - m_beforeArrows->x() - Look::ControlHeight));
}

void CViewModeToolbar::AddNavigatorButton(ImageView& view)
{
    QToolButton* button = IconButton(u"map"_s, Str(26973, "Hold to move around in the picture"));
    button->setEnabled(false);
    connect(&view, &ImageView::GeometryChanged, button, [button, &view] { button->setEnabled(view.IsScrollable()); });
    connect(button, &QToolButton::pressed, &view, [button, &view] {
        button->setDown(false); // the release goes to the navigator
        SurveyWindow::PopUp(view, button->underMouse() ? QCursor::pos() : button->mapToGlobal(button->rect().center()));
    });
    addWidget(button);
}
