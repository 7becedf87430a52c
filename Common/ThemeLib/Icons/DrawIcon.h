// An icon of the set in one colour, for those who know no theme. All others take ThemeIcon.
#pragma once

#include <QPixmap>

[[nodiscard]] QPixmap DrawIcon(const QString& name, const QSize& pixels, const QColor& colour); // null: there is none
