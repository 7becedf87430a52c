// How actions and their pictures are shown, in every list.
#pragma once

#include <QString>

class QPainter;
class QRect;
struct Action;

[[nodiscard]] QString GetShownName(QString actionName);     // without the mark of the styles for HDR merges
[[nodiscard]] QString GetActionLabel(const Action& action); // its name, and why it can't be played

void DrawCheckers(QPainter& painter, const QRect& place); // below what is see-through
