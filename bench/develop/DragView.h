// Develop's canvas at 1920 × 1080 while settings are dragged: how long a new picture takes.
#pragma once

#include <QString>

int MeasureView(const QString& path, const QString& only);
