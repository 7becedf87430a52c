#include "Products/Mirell/Dashboard/Pages/CStatisticsDateFileCountDlg.h"

#include "Common/ThemeLib/Charts/CMirellChartBarCtrl.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>
#include <QLabel>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

CStatisticsDateFileCountDlg::CStatisticsDateFileCountDlg()
    : CStatisticsDateFileCountDlg(new CMirellChartBarCtrl)
{
}

CStatisticsDateFileCountDlg::CStatisticsDateFileCountDlg(CMirellChartBarCtrl* chart)
    : CStatisticsCard(Str(29385, "Pictures by date"), chart)
    , m_chart(chart)
    , m_earlier(IconButton(u"chevron-left"_s, Str(29388, "Previous"), 24, 12))
    , m_later(IconButton(u"chevron-right"_s, Str(283002, "Next"), 24, 12))
    , m_range(new QLabel)
    , m_unit(new QComboBox)
{
    m_chart->setAccessibleName(Str(29385, "Pictures by date"));
    m_chart->SetUnit(Str(283003, "picture"), Str(283004, "pictures"));
    m_unit->addItems({Str(29328, "By year"), Str(29329, "By month")}); // in the order of the units
    m_unit->setCurrentIndex(static_cast<int>(m_pages.GetUnit()));
    m_unit->setAccessibleName(Str(283005, "Years or months"));
    for (QWidget* const control : std::initializer_list<QWidget*>{m_earlier, m_range, m_later, Gap(8), m_unit})
        AddBeside(control);
    connect(m_unit, &QComboBox::currentIndexChanged, this, [this](int index) {
        m_pages.SetUnit(static_cast<CDatePages::Unit>(index));
        ShowPage();
    });
    connect(m_earlier, &QToolButton::clicked, this, [this] {
        m_pages.GoEarlier();
        ShowPage();
    });
    connect(m_later, &QToolButton::clicked, this, [this] {
        m_pages.GoLater();
        ShowPage();
    });
}

void CStatisticsDateFileCountDlg::SetDates(const Figure<MonthCounts>& dates)
{
    if (!dates.IsPending())
        m_pages.SetCounts(dates.value);
    m_chart->SetTitle(!dates.IsPending()
            ? dates.IsKnown() ? Str(29353, "There are no pictures with a date") : Str(283006, "Not available")
            : Str(283007, "Counting the pictures…"));
    ShowPage();
}

void CStatisticsDateFileCountDlg::ShowPage()
{
    if (!m_pages.IsEmpty())
        m_chart->SetTitle({}); // the card has one
    m_chart->FitScale(m_pages.GetLargest());
    m_chart->SetParts(m_pages.GetBars());
    m_range->setText(m_pages.GetRange());
    m_earlier->setEnabled(m_pages.HasEarlier());
    m_later->setEnabled(m_pages.HasLater());
    m_unit->setEnabled(!m_pages.IsEmpty());
}
