#include "Common/ThemeLib/Color/CRecentColors.h"

#include "Common/Platform/RegistryStore.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/QtValues.h"

#include <QtEndian>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

const QString s_valueName = u"RecentColors"_s;

CRegistryKey Settings()
{
    return {RegRoot::User, QString::fromUtf16(ApplicationKeyPath) + u"\\ColorPicker"_s};
}

} // namespace

CRecentColors& CRecentColors::GetInstance()
{
    static CRecentColors s_colors = [] {
        CRecentColors colors;
        if (const auto kept = Settings().Value(s_valueName))
            colors.Restore(kept->data);
        return colors;
    }();
    return s_colors;
}

CRecentColors::CRecentColors()
    : m_ranks{1, 3, 5, 7, 9, 11, 13, 15, 17, 19, 20, 18, 16, 14, 12, 10, 8, 6, 4, 2}
{
    constexpr std::array<uint32_t, Count> colors{0x000000, 0x000080, 0x008000, 0x008080, 0x800000, 0x800080, 0x808000,
        0xC0C0C0, 0xC0DCC0, 0xF0CAA6, 0xF0FBFF, 0xA4A0A0, 0x808080, 0x0000FF, 0x00FF00, 0x00FFFF, 0xFF0000, 0xFF00FF,
        0xFFFF00, 0xFFFFFF}; // red in the lowest byte
    std::ranges::transform(colors, m_colors.begin(), [](uint32_t color) { return ToQColor(ColorRef(color)); });
}

void CRecentColors::Use(int place)
{
    uint8_t& own = m_ranks[size_t(place)];
    for (uint8_t& rank : m_ranks)
        rank += rank < own;
    own = 1;
}

void CRecentColors::Save() const
{
    Settings().SetValue(s_valueName, RegType::Binary, Serialize());
}

int CRecentColors::Use(const QColor& color)
{
    auto found = std::ranges::find(m_colors, color.rgb(), &QColor::rgb);
    if (found == m_colors.end()) {
        found = m_colors.begin() + (std::ranges::max_element(m_ranks) - m_ranks.begin());
        *found = color.toRgb();
    }
    const int place = int(found - m_colors.begin());
    Use(place);
    return place;
}

QByteArray CRecentColors::Serialize() const
{
    QByteArray bytes;
    for (const QColor& color : m_colors) {
        const uint32_t stored = qToLittleEndian(uint32_t(ToColorRef(color)));
        bytes.append(reinterpret_cast<const char*>(&stored), sizeof stored);
    }
    return bytes.append(reinterpret_cast<const char*>(m_ranks.data()), Count);
}

bool CRecentColors::Restore(const QByteArray& bytes)
{
    if (bytes.size() != Count * 5)
        return false;
    std::array<uint8_t, Count> ranks{}, inOrder{};
    std::copy_n(bytes.constData() + qsizetype(Count) * 4, Count, ranks.begin());
    inOrder = ranks;
    std::ranges::sort(inOrder);
    for (int i = 0; i < Count; ++i)
        if (inOrder[size_t(i)] != i + 1)
            return false;
    for (int i = 0; i < Count; ++i)
        m_colors[size_t(i)] = ToQColor(ColorRef(qFromLittleEndian<uint32_t>(bytes.constData() + qsizetype(i) * 4)));
    m_ranks = ranks;
    return true;
}
