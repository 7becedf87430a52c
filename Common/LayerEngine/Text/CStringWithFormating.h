// CStringWithFormating: a formatted text and its place in a picture at one moment: for undo, actions and files.
#pragma once

#include "Common/LayerEngine/Text/CEditableTextLayout.h"

#include <QPolygonF>
#include <QSizeF>
#include <QTransform>

namespace orv {

class CXMLNode;

enum class TextRenderType {
    Scaling, // at a point: the box follows the text
    Box,     // wrapped in a box, and cut off below it
    Path,    // along a curve
    Ellipse,
    Rectangle, // may stand in files; drawn without wrapping
};

enum class TextAlignment { Leading, Trailing, Center, Justified };

struct CStringWithFormating {
    CEditableTextLayout text;
    TextFormatProps defaultFormat; // of what is typed while there is no text
    TextAlignment alignment = TextAlignment::Leading;
    bool isRightToLeft = false;
    float tabStop = 528;

    TextRenderType renderType = TextRenderType::Scaling;
    QSizeF layoutSize{0, 0}; // the box
    // From the middle of the box, or from the points of the path, to the picture; y points down in both.
    QTransform transform;
    QPolygonF pathPoints; // the start, then two control points and the end of each cubic curve

    int caret = 0; // isn't stored

    CXMLNode* Save(CXMLNode* parent) const;
    // From the parent of its element. After a failure the values mean nothing.
    [[nodiscard]] bool Load(const CXMLNode* parent);

    bool operator==(const CStringWithFormating&) const = default;
};

} // namespace orv
