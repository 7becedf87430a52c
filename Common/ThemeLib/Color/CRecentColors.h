// CRecentColors: twenty colours at hand, the same for all buttons: those used last stay, and a new one takes the place
// of the one that wasn't used for longest. They are remembered. For the window's thread.
#pragma once

#include <QColor>

#include <array>

class CRecentColors {
public:
    static constexpr int Count = 20;
    [[nodiscard]] static CRecentColors& GetInstance();
    CRecentColors();

    [[nodiscard]] const QColor& GetAt(int place) const { return m_colors[size_t(place)]; }
    void Use(int place);
    int Use(const QColor& color); // answers its place
    void Save() const;

    // A hundred bytes: twenty colours and, for each, how many were used since.
    [[nodiscard]] QByteArray Serialize() const;
    bool Restore(const QByteArray& bytes); // false: these aren't such colours, and nothing has changed

private:
    std::array<QColor, Count> m_colors;
    std::array<uint8_t, Count> m_ranks; // 1: used last
};
