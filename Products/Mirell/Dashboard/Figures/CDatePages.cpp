#include "Products/Mirell/Dashboard/Figures/CDatePages.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QLocale>

using orv::Str;

void CDatePages::SetCounts(const MonthCounts& months)
{
    if (months == m_months) // told again with other figures: the person may be leafing through them
        return;
    m_months = months;
    m_years.clear();
    for (const auto& [month, count] : months) {
        if (count == 0)
            continue;
        if (m_years.empty() || m_years.back().year != month / 12)
            m_years.push_back({month / 12, 0});
        m_years.back().count += count;
    }
    m_first = GetLast();
}

void CDatePages::SetUnit(Unit unit)
{
    m_unit = unit;
    m_first = GetLast();
}

QList<ChartPart> CDatePages::GetBars() const
{
    QList<ChartPart> bars;
    if (IsEmpty())
        return bars;
    if (m_unit == Unit::Years) {
        for (auto i = static_cast<size_t>(m_first); i < m_years.size() && bars.size() < GetStep(); ++i)
            bars.push_back({QString::number(m_years[i].year), static_cast<double>(m_years[i].count)});
        return bars;
    }
    const int year = m_years[static_cast<size_t>(m_first)].year;
    for (int month = 0; month < 12; ++month) {
        const auto found = m_months.find(year * 12 + month);
        bars.push_back({QLocale().standaloneMonthName(month + 1, QLocale::ShortFormat) + u' ' + QString::number(year),
            found == m_months.end() ? 0. : found->second});
    }
    return bars;
}

QString CDatePages::GetRange() const
{
    if (IsEmpty())
        return {};
    const int first = m_years[static_cast<size_t>(m_first)].year;
    const size_t last = std::min(static_cast<size_t>(m_first + GetStep()), m_years.size()) - 1;
    return m_unit == Unit::Months || first == m_years[last].year
        ? QString::number(first)
        : Str(29387, "%1 to %2").arg(first).arg(m_years[last].year);
}

uint32_t CDatePages::GetLargest() const
{
    uint32_t largest = 0;
    if (m_unit == Unit::Years)
        for (const Year& year : m_years)
            largest = std::max(largest, year.count);
    else
        for (const auto& [month, count] : m_months)
            largest = std::max(largest, count);
    return largest;
}
