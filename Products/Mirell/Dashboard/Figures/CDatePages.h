// CDatePages: the bars of the date chart, twelve at a time: years that hold pictures, or the months of one year.
#pragma once

#include "Products/Mirell/Dashboard/Figures/CatalogFigures.h"

class CDatePages {
public:
    enum class Unit { Years, Months };

    void SetCounts(const MonthCounts& months); // new ones begin with the newest
    void SetUnit(Unit unit);
    [[nodiscard]] Unit GetUnit() const { return m_unit; }

    [[nodiscard]] bool IsEmpty() const { return m_years.empty(); }
    [[nodiscard]] bool HasEarlier() const { return m_first > 0; }
    [[nodiscard]] bool HasLater() const { return m_first < GetLast(); }
    void GoEarlier() { m_first = std::max(m_first - GetStep(), 0); }
    void GoLater() { m_first = std::min(m_first + GetStep(), GetLast()); }

    [[nodiscard]] QList<ChartPart> GetBars() const;
    [[nodiscard]] QString GetRange() const;
    [[nodiscard]] uint32_t GetLargest() const; // of all pages

private:
    struct Year {
        int year;
        uint32_t count;
    };
    [[nodiscard]] int GetStep() const { return m_unit == Unit::Years ? 12 : 1; }
    [[nodiscard]] int GetLast() const { return std::max(static_cast<int>(m_years.size()) - GetStep(), 0); }

    MonthCounts m_months;
    std::vector<Year> m_years;
    Unit m_unit = Unit::Months;
    int m_first = 0; // of the years that are shown
};
