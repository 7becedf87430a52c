// SlideText: a line over the slides, at their upper or lower edge.
#pragma once

#include <QColor>
#include <QFont>
#include <QRectF>
#include <QString>

class QPainter;

enum class SlideTextAlign { Left, Centre, Right };

struct SlideText {
    bool isOn = false;
    QString text = {}; // with placeholders of metadata fields
    SlideTextAlign align = SlideTextAlign::Centre;
    QFont font = DefaultFont(); // its size is that on a screen of 1080 rows
    QColor colour = Qt::white;
    bool hasBox = true;
    QColor boxColour = Qt::black;

    [[nodiscard]] QString GetShownText() const { return isOn ? text : QString(); }
    static QFont DefaultFont();
    friend bool operator==(const SlideText&, const SlideText&) = default;
};

// In a part of the screen, whose height is that of the whole screen. Answers where it stands; at the upper edge,
// nowhere.
QRectF DrawSlideText(QPainter& painter, const SlideText& style, const QString& text, Qt::AlignmentFlag edge,
    const QRectF& area, int screenHeight);
