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
    return ThemeColor("Look/Frame");
} // caption bar, status bar
inline QColor Canvas()
{
    return ThemeColor("Look/Canvas");
} // behind pictures
inline QColor Pane()
{
    return ThemeColor("Look/Pane");
} // panes, dialogs
inline QColor Bar()
{
    return ThemeColor("Look/Bar");
} // tool bars, pane captions, buttons of a dialog
inline QColor Raised()
{
    return ThemeColor("Look/Raised");
} // buttons, chips
inline QColor Hover()
{
    return ThemeColor("Look/Hover");
}
inline QColor Pressed()
{
    return ThemeColor("Look/Pressed");
}
inline QColor Checked()
{
    return ThemeColor("Look/Checked");
}
inline QColor Field()
{
    return ThemeColor("Look/Field");
} // whatever takes typing
inline QColor FieldLine()
{
    return ThemeColor("Look/Line");
}
inline QColor Line()
{
    return ThemeColor("Look/Line");
}
inline QColor Gap()
{
    return ThemeColor("Look/Gap");
} // between panes
inline QColor Track()
{
    return ThemeColor("Look/Track");
} // slider tracks, idle marks

// Texts and marks.
inline QColor Text()
{
    return ThemeColor("Look/Text");
}
inline QColor Dim()
{
    return ThemeColor("Look/Dim");
} // labels, secondary facts
inline QColor Off()
{
    return ThemeColor("Look/Off");
} // disabled
inline QColor Accent()
{
    return ThemeColor("Look/Accent");
} // focus, fills, the one default button
inline QColor Link()
{
    return ThemeColor("Look/Link");
} // the accent as text or icon
inline QColor Select()
{
    return ThemeColor("Look/Select");
}
inline QColor SelectText()
{
    return ThemeColor("Look/SelectText");
}
inline QColor OnAccent()
{
    return ThemeColor("Look/OnAccent");
}
inline bool IsDark()
{
    return Pane().lightnessF() < .5;
}
inline QColor Star()
{
    return ThemeColor("Look/Star");
}

// Distances in logical pixels: steps of 4.
constexpr int Step = 4;
constexpr int PaneMargin = 12;
constexpr int DialogMargin = 20;
constexpr int RowGap = 10;
constexpr int GroupGap = 16;
constexpr int ControlHeight = 28;
constexpr int RowHeight = 24;

// Room for texts of the design's size, as wide as the person's text size needs it.
[[nodiscard]] int ForText(int pixels);

[[nodiscard]] QFont Small();  // names under thumbnails, pane captions
[[nodiscard]] QFont Strong(); // headings
[[nodiscard]] QFont Title();  // one in a window at most

// A rounded box on whole pixels, with or without a line.
void Box(QPainter& painter, const QRectF& rect, const QColor& fill, const QColor& line = {}, qreal radius = 4);

} // namespace Look
