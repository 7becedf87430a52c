// CStatisticsDateFileCountDlg: how many pictures and videos there are of each year or month, with a way through them.
#pragma once

#include "Products/Mirell/Dashboard/Figures/CDatePages.h"
#include "Products/Mirell/Dashboard/Figures/CStatisticsDataManager.h"
#include "Products/Mirell/Dashboard/Pages/CStatisticsCard.h"

class CMirellChartBarCtrl;
class QComboBox;
class QLabel;
class QToolButton;

class CStatisticsDateFileCountDlg : public CStatisticsCard {
public:
    CStatisticsDateFileCountDlg();

    void SetDates(const Figure<MonthCounts>& dates);

private:
    explicit CStatisticsDateFileCountDlg(CMirellChartBarCtrl* chart);
    void ShowPage();

    CDatePages m_pages;
    CMirellChartBarCtrl* m_chart;
    QToolButton *m_earlier, *m_later;
    QLabel* m_range;
    QComboBox* m_unit;
};
