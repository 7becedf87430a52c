// FontRecord: a font in the 92 bytes that settings, projects and shows keep of it.
#pragma once

#include <QByteArray>
#include <QFont>

namespace orv {

struct FontRecord {
    static constexpr int Size = 92, MostLetters = 31;

    int height = 0; // of whoever stores it: points, or pixels below zero
    int weight = 400;
    bool isItalic = false, isUnderlined = false, isStruckOut = false;
    QString family = {};

    [[nodiscard]] QByteArray ToBytes() const;
    [[nodiscard]] static FontRecord FromBytes(QByteArrayView bytes); // all zero when they are too few

    // Heights are pixels below zero, 96 to the inch. Without a family: the program's own font, 18 points.
    [[nodiscard]] static FontRecord Of(const QFont& font);
    [[nodiscard]] QFont ToFont() const;

    bool operator==(const FontRecord&) const = default;
};

} // namespace orv
