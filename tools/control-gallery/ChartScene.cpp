#include "Common/ThemeLib/Charts/CMirellChartBarCtrl.h"
#include "Common/ThemeLib/Charts/CMirellChartPieContainerCtrl.h"
#include "Common/ThemeLib/Look.h"
#include "tools/control-gallery/Scenes.h"

#include <QGridLayout>

using namespace Qt::StringLiterals;

QWidget* MakeChartScene()
{
    QList<ChartPart> years, lenses;
    for (int year = 2012; year <= 2026; ++year)
        years.append({QString::number(year), double((year - 2011) * 700 + year * 7919 % 3100)});
    for (int length = 14; length < 200; length += 8)
        lenses.append({u"%1 mm"_s.arg(length), std::round(90'000. / length / length * 20)});

    auto* window = new QWidget;
    auto* grid = new QGridLayout(window);
    grid->setContentsMargins(Look::DialogMargin, Look::DialogMargin, Look::DialogMargin, Look::DialogMargin);
    grid->setSpacing(Look::GroupGap);
    int cell = 0;
    const auto add = [&](CMirellChartCtrl* chart, const QString& title, const QList<ChartPart>& parts) {
        chart->SetTitle(title);
        chart->SetUnit(u"picture"_s, u"pictures"_s);
        chart->SetParts(parts);
        grid->addWidget(chart, cell / 2, cell % 2);
        ++cell;
    };
    add(new CMirellChartBarCtrl, u"By year"_s, years);
    add(new CMirellChartBarCtrl, u"By focal length"_s, lenses);
    add(new CMirellChartPieContainerCtrl, u"Formats"_s,
        {{u"JPEG"_s, 52'000}, {u"RAW"_s, 38'500}, {u"TIFF"_s, 5'200}, {u"Video"_s, 4'300}, {u"GIF"_s, 12}});
    add(new CMirellChartPieContainerCtrl, u"Lenses"_s, lenses);
    window->resize(1080, 500);
    return window;
}
