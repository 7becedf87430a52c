// CColorLabelMapper: the five colour labels. Settings may name them otherwise; pictures keep the name, not the number.
#pragma once

#include <QColor>
#include <QString>

class CColorLabelMapper {
public:
    static constexpr int Count = 5;

    [[nodiscard]] static QString GetLabelName(int number);          // 1 to 5; else empty
    [[nodiscard]] static int GetLabelNumber(const QString& name);   // 0 for no label, -1 for one of another program
    [[nodiscard]] static QColor GetLabelColor(const QString& name); // invalid for no label
};
