// What makes pictures on a sheet look like prints: raised edges, shadows.
#pragma once

#include <QColor>
#include <QImage>

class QPainter;

// Into the pixels of a picture; lengths are its pixels.
void BevelEdges(QImage& picture, double thickness);                      // lit from the top left
void FadeEdges(QImage& picture, double thickness, const QColor& colour); // the colour is strongest outside

// Onto the page, in its units.
void DrawRaisedEdge(QPainter& painter, const QRect& place, const QColor& colour, double lineWidth);
void DrawDropShadow(QPainter& painter, const QRect& picture, const QColor& colour); // before the picture
