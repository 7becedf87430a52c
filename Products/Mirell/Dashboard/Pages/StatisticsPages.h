// The four pages of the Dashboard. Each shows what is known by now, and says of the rest that it is being counted.
#pragma once

#include "Products/Mirell/Dashboard/Figures/CStatisticsDataManager.h"

class CMirellChartBarCtrl;
class CMirellChartCtrl;
class CMirellChartPieContainerCtrl;
class CMirellStaticCustomWordWrap;
class CStatisticsDateFileCountDlg;
class CStatisticsSummaryDlg;

class IStatisticsPage : public QWidget {
public:
    virtual void Show(const CStatisticsDataManager& figures) = 0;

protected:
    void paintEvent(QPaintEvent* event) override; // what lies between the cards
};

class CStatisticsOverviewPage final : public IStatisticsPage {
public:
    CStatisticsOverviewPage();
    void Show(const CStatisticsDataManager& figures) override;

private:
    CStatisticsDateFileCountDlg* m_dates;
    CStatisticsSummaryDlg *m_catalog, *m_cameras, *m_files;
};

class CStatisticsDatabasePage final : public IStatisticsPage {
public:
    CStatisticsDatabasePage();
    void Show(const CStatisticsDataManager& figures) override;

private:
    CStatisticsSummaryDlg *m_size, *m_files, *m_backup, *m_thumbnails;
    CMirellStaticCustomWordWrap* m_path;
};

class CStatisticsCamerasPage final : public IStatisticsPage {
public:
    CStatisticsCamerasPage();
    void Show(const CStatisticsDataManager& figures) override;

private:
    CStatisticsSummaryDlg* m_summary;
    CMirellChartPieContainerCtrl* m_models;
    CMirellChartBarCtrl* m_speeds;
};

class CStatisticsFilesPage final : public IStatisticsPage {
public:
    CStatisticsFilesPage();
    void Show(const CStatisticsDataManager& figures) override;

private:
    CStatisticsSummaryDlg* m_summary;
    CMirellChartPieContainerCtrl *m_formats, *m_depths;
    CMirellChartBarCtrl* m_sizes;
};
