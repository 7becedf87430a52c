// The look's tokens under short names. All painting takes its colours, distances and fonts from here.
//
// The user's pictures are the only colour on the screen: surfaces are neutral greys, and one accent
// always means "this one" - the focus, the choice, the action.
#pragma once

#include "Common/ThemeLib/Theme.h"

#include <QFont>

class QPainter;

namespace Look {

// Surfaces, from the frame inwards.
inline QColor Frame()
{
    return ThemeColor("Frame/Caption/Background");
} // caption bar, status bar
inline QColor Canvas()
{
    return ThemeColor("Modes/View/Background");
} // behind pictures
inline QColor Pane()
{
    return ThemeColor("ControlBar/Background");
} // panes, dialogs
inline QColor Bar()
{
    return ThemeColor("ToolBar/Background");
} // tool bars, pane captions, buttons of a dialog
inline QColor Raised()
{
    return ThemeColor("Button/Push/Background");
} // buttons, chips
inline QColor Hover()
{
    return ThemeColor("ToolBar/Button/Highlight0");
}
inline QColor Pressed()
{
    return ThemeColor("ToolBar/Button/Pressed0");
}
inline QColor Checked()
{
    return ThemeColor("ToolBar/Button/Checked0");
}
inline QColor Field()
{
    return ThemeColor("Edit/Background");
} // whatever takes typing
inline QColor FieldLine()
{
    return ThemeColor("Edit/Border");
}
inline QColor Line()
{
    return ThemeColor("ToolBar/Separator");
}
inline QColor Gap()
{
    return ThemeColor("ControlBar/Separator");
} // between panes
inline QColor Track()
{
    return ThemeColor("ScrollBar/Thumb/Normal");
} // slider tracks, idle marks

// Texts and marks.
inline QColor Text()
{
    return ThemeColor("Globals/WindowText");
}
inline QColor Dim()
{
    return ThemeColor("FileListController/LabelText");
} // labels, secondary facts
inline QColor Off()
{
    return ThemeColor("Globals/GrayedText");
} // disabled
inline QColor Accent()
{
    return ThemeColor("Frame/Accent");
} // focus, fills, the one default button
inline QColor Link()
{
    return ThemeColor("Frame/AccentText");
} // the accent as text or icon
inline QColor Select()
{
    return ThemeColor("Globals/Hilite");
}
inline QColor SelectText()
{
    return ThemeColor("Globals/TextHilite");
}
inline QColor OnAccent()
{
    return Accent().lightnessF() > .5 ? QColor(0x101010) : QColor(Qt::white);
}
inline bool IsDark()
{
    return Pane().lightnessF() < .5;
}
inline QColor Star()
{
    return ThemeColor("Globals/ColorLabel2");
}

// Distances in logical pixels: steps of 4.
constexpr int Step = 4;
constexpr int PaneMargin = 12;
constexpr int DialogMargin = 20;
constexpr int RowGap = 10;
constexpr int GroupGap = 16;
constexpr int ControlHeight = 28;
constexpr int RowHeight = 24;

[[nodiscard]] QFont Small();  // names under thumbnails, pane captions
[[nodiscard]] QFont Strong(); // headings
[[nodiscard]] QFont Title();  // one in a window at most

// A rounded box on whole pixels, with or without a line.
void Box(QPainter& painter, const QRectF& rect, const QColor& fill, const QColor& line = {}, qreal radius = 4);

} // namespace Look
