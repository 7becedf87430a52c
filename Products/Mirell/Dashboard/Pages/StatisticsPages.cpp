#include "Products/Mirell/Dashboard/Pages/StatisticsPages.h"

#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/Charts/CMirellChartBarCtrl.h"
#include "Common/ThemeLib/Charts/CMirellChartPieContainerCtrl.h"
#include "Common/ThemeLib/Controls/CMirellStaticCustomWordWrap.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Dashboard/Pages/CStatisticsDateFileCountDlg.h"
#include "Products/Mirell/Dashboard/Pages/CStatisticsSummaryDlg.h"

#include <QGridLayout>
#include <QPainter>

using namespace orv;

namespace {

QGridLayout* MakeGrid(QWidget* page)
{
    auto* const grid = new QGridLayout(page);
    grid->setContentsMargins(Look::DialogMargin, Look::DialogMargin, Look::DialogMargin, Look::DialogMargin);
    grid->setSpacing(Look::GroupGap);
    return grid;
}

template<class Chart>
Chart* MakeChart(const QString& name)
{
    auto* const chart = new Chart;
    chart->setAccessibleName(name);
    chart->SetUnit(Str(283003, "picture"), Str(283004, "pictures"));
    return chart;
}

// Empty while it is being counted.
template<class Value, class Describe>
QString TextOf(const Figure<Value>& figure, Describe describe)
{
    return figure.IsPending()                                ? QString()
        : figure.state == Figure<Value>::State::NotAvailable ? Str(283006, "Not available")
                                                             : describe(figure.value);
}

QString TextOf(const Figure<CatalogFigures>& figure, uint32_t CatalogFigures::*count)
{
    return TextOf(figure, [&](const CatalogFigures& figures) { return FormatNumberForLocale(figures.*count); });
}

QString TextOf(const Figure<CatalogFigures>& figure, QString CatalogFigures::*name)
{
    return TextOf(figure, [&](const CatalogFigures& figures) { return figures.*name; });
}

QString TextOf(
    const Figure<CStatisticsDataManager::FolderSize>& figure, uint64_t CStatisticsDataManager::FolderSize::*bytes)
{
    return TextOf(figure, [&](const auto& folder) { return FormatByteSize(folder.*bytes); });
}

QString LastBackup(const Figure<CatalogFigures>& figure, DateTimePart part)
{
    return TextOf(figure, [&](const CatalogFigures& figures) {
        return figures.lastBackup == FileTime::None ? Str(29443, "Never")
                                                    : FormatDateTime(ToQDateTime(figures.lastBackup), part);
    });
}

QStringList CameraFacts(const Figure<CatalogFigures>& counts)
{
    return {TextOf(counts, &CatalogFigures::commonCamera), TextOf(counts, &CatalogFigures::cameraCount),
        TextOf(counts, &CatalogFigures::commonSpeed)};
}

QStringList FileFacts(const Figure<CatalogFigures>& counts)
{
    return {TextOf(counts,
                [](const CatalogFigures& figures) { return FormatNumberForLocale(figures.pictures + figures.videos); }),
        TextOf(counts, &CatalogFigures::commonFormat), TextOf(counts, &CatalogFigures::commonSize)};
}

CStatisticsSummaryDlg* MakeCameraSummary()
{
    return new CStatisticsSummaryDlg(
        {Str(29335, "Most used camera"), Str(29336, "Number of cameras"), Str(29337, "Most used ISO speed")});
}

CStatisticsSummaryDlg* MakeFileSummary()
{
    return new CStatisticsSummaryDlg({Str(29325, "Pictures and videos"), Str(29326, "Most common file type"),
        Str(29327, "Most common picture size")});
}

// Without parts, a sentence says why.
void Fill(CMirellChartCtrl& chart, const Figure<CatalogFigures>& counts, QList<ChartPart> CatalogFigures::*parts,
    const QString& counting, const QString& none)
{
    const QList<ChartPart> shown = counts.IsKnown() ? counts.value.*parts : QList<ChartPart>();
    const QString name = chart.accessibleName();
    chart.SetTitle(!shown.isEmpty() ? QString()
            : counts.IsPending()    ? counting
            : counts.IsKnown()      ? none
                                    : Str(283006, "Not available"));
    chart.setAccessibleName(name);
    chart.SetParts(shown);
}

} // namespace

void IStatisticsPage::paintEvent(QPaintEvent*)
{
    QPainter(this).fillRect(rect(), Look::Canvas());
}

// --- Overview

CStatisticsOverviewPage::CStatisticsOverviewPage()
    : m_dates(new CStatisticsDateFileCountDlg)
    , m_catalog(new CStatisticsSummaryDlg({Str(29331, "Size"), Str(29332, "Files"), Str(29333, "Last backup")}))
    , m_cameras(MakeCameraSummary())
    , m_files(MakeFileSummary())
{
    QGridLayout* const grid = MakeGrid(this);
    grid->addWidget(m_dates, 0, 0, 1, 3);
    grid->addWidget(new CStatisticsCard(Str(29330, "Catalog"), m_catalog), 1, 0);
    grid->addWidget(new CStatisticsCard(Str(29334, "Cameras"), m_cameras), 1, 1);
    grid->addWidget(new CStatisticsCard(Str(29324, "Files"), m_files), 1, 2);
    grid->setRowStretch(0, 1);
    for (int column = 0; column < 3; ++column)
        grid->setColumnStretch(column, 1);
}

void CStatisticsOverviewPage::Show(const CStatisticsDataManager& figures)
{
    m_dates->SetDates(figures.GetDates());
    m_catalog->SetValues({TextOf(figures.GetFolder(), &CStatisticsDataManager::FolderSize::bytes),
        TextOf(figures.GetCounts(), &CatalogFigures::files), LastBackup(figures.GetCounts(), DateTimePart::Date)});
    m_cameras->SetValues(CameraFacts(figures.GetCounts()));
    m_files->SetValues(FileFacts(figures.GetCounts()));
}

// --- Database

CStatisticsDatabasePage::CStatisticsDatabasePage()
    : m_size(new CStatisticsSummaryDlg({Str(29331, "Size")}))
    , m_files(new CStatisticsSummaryDlg({Str(283010, "Pictures"), Str(283011, "Videos"), Str(283012, "Other files"),
          Str(283013, "Folders on this computer"), Str(283014, "Folders on the network"),
          Str(283015, "Folders on removable drives"), Str(283016, "Missing files"), Str(283017, "Missing folders")}))
    , m_backup(new CStatisticsSummaryDlg({Str(29333, "Last backup")}))
    , m_thumbnails(new CStatisticsSummaryDlg({Str(29331, "Size"), Str(283018, "Files with a thumbnail")}))
    , m_path(new CMirellStaticCustomWordWrap)
{
    m_path->SetBreakCharacters(QStringLiteral("/"));
    m_path->setAccessibleName(Str(283019, "Folder of the catalog"));
    auto* const general = new QWidget;
    auto* const rows = new QVBoxLayout(general);
    rows->setContentsMargins({});
    rows->setSpacing(Look::RowGap);
    rows->addWidget(m_size);
    rows->addWidget(m_path);
    rows->addStretch();
    QGridLayout* const grid = MakeGrid(this);
    grid->addWidget(new CStatisticsCard(Str(29330, "Catalog"), general), 0, 0);
    grid->addWidget(new CStatisticsCard(Str(283020, "What it knows"), m_files), 0, 1, 3, 1);
    grid->addWidget(new CStatisticsCard(Str(283021, "Backup"), m_backup), 1, 0);
    grid->addWidget(new CStatisticsCard(Str(283022, "Thumbnails"), m_thumbnails), 2, 0);
    for (int i = 0; i < 2; ++i)
        grid->setColumnStretch(i, 1);
    grid->setRowStretch(3, 1);
}

void CStatisticsDatabasePage::Show(const CStatisticsDataManager& figures)
{
    using Folder = CStatisticsDataManager::FolderSize;
    const auto& counts = figures.GetCounts();
    m_size->SetValues({TextOf(figures.GetFolder(), &Folder::bytes)});
    m_path->setText(ToDisplayName(figures.GetCatalogPath()));
    m_files->SetValues({TextOf(counts, &CatalogFigures::pictures), TextOf(counts, &CatalogFigures::videos),
        TextOf(counts, &CatalogFigures::others), TextOf(counts, &CatalogFigures::localFolders),
        TextOf(counts, &CatalogFigures::remoteFolders), TextOf(counts, &CatalogFigures::removableFolders),
        TextOf(counts, &CatalogFigures::missingFiles), TextOf(counts, &CatalogFigures::missingFolders)});
    m_backup->SetValues({LastBackup(counts, DateTimePart::Both)});
    m_thumbnails->SetValues(
        {TextOf(figures.GetFolder(), &Folder::thumbnailBytes), TextOf(counts, &CatalogFigures::thumbnails)});
}

// --- Cameras

CStatisticsCamerasPage::CStatisticsCamerasPage()
    : m_summary(MakeCameraSummary())
    , m_models(MakeChart<CMirellChartPieContainerCtrl>(Str(29338, "Cameras")))
    , m_speeds(MakeChart<CMirellChartBarCtrl>(Str(29302, "ISO speed")))
{
    QGridLayout* const grid = MakeGrid(this);
    grid->addWidget(new CStatisticsCard(Str(29338, "Cameras"), m_models), 0, 0);
    grid->addWidget(new CStatisticsCard(Str(283023, "Most used"), m_summary), 0, 1);
    grid->addWidget(new CStatisticsCard(Str(29302, "ISO speed"), m_speeds), 1, 0, 1, 2);
    grid->setColumnStretch(0, 2);
    grid->setColumnStretch(1, 1);
    grid->setRowStretch(0, 1);
    grid->setRowStretch(1, 1);
}

void CStatisticsCamerasPage::Show(const CStatisticsDataManager& figures)
{
    m_summary->SetValues(CameraFacts(figures.GetCounts()));
    Fill(*m_models, figures.GetCounts(), &CatalogFigures::cameras, Str(29381, "Counting cameras…"),
        Str(29384, "There are no pictures with camera data in the"));
    Fill(*m_speeds, figures.GetCounts(), &CatalogFigures::speeds, Str(29359, "Counting ISO speeds…"),
        Str(29351, "There are no ISO speeds to show"));
}

// --- Files

CStatisticsFilesPage::CStatisticsFilesPage()
    : m_summary(MakeFileSummary())
    , m_formats(MakeChart<CMirellChartPieContainerCtrl>(Str(29270, "File types")))
    , m_depths(MakeChart<CMirellChartPieContainerCtrl>(Str(29271, "Colour depth")))
    , m_sizes(MakeChart<CMirellChartBarCtrl>(Str(29303, "Picture sizes")))
{
    QGridLayout* const grid = MakeGrid(this);
    grid->addWidget(new CStatisticsCard(Str(29270, "File types"), m_formats), 0, 0);
    grid->addWidget(new CStatisticsCard(Str(29271, "Colour depth"), m_depths), 0, 1);
    grid->addWidget(new CStatisticsCard(Str(29303, "Picture sizes"), m_sizes), 1, 0);
    grid->addWidget(new CStatisticsCard(Str(29324, "Files"), m_summary), 1, 1);
    for (int i = 0; i < 2; ++i) {
        grid->setColumnStretch(i, 1);
        grid->setRowStretch(i, 1);
    }
}

void CStatisticsFilesPage::Show(const CStatisticsDataManager& figures)
{
    const auto& counts = figures.GetCounts();
    m_summary->SetValues(FileFacts(counts));
    Fill(*m_formats, counts, &CatalogFigures::formats, Str(29356, "Counting file types…"),
        Str(29383, "There are no pictures or videos in the catalog."));
    Fill(*m_depths, counts, &CatalogFigures::depths, Str(29358, "Counting colour depths…"),
        Str(29383, "There are no pictures or videos in the catalog."));
    Fill(*m_sizes, counts, &CatalogFigures::sizes, Str(29360, "Counting picture sizes…"),
        Str(29352, "There are no picture sizes to show"));
}
