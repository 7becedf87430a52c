// bench-filter-pages PHOTOGRAPH [NAME...]: the pages of the filters on 24 megapixels, in a full-HD view. A slider's
// move counts until the view has painted it. Also the effects browser and liquify. The goals are for four cores:
// taskset -c 0-3.
#include "Common/PImage/Scaling.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/ZozuDez/Filters/CFilterDlg.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/CTabFilterSheet.h"
#include "Common/ZozuDez/Filters/FilterTable.h"
#include "Common/ZozuDez/Tools/ToolTable.h"
#include "Common/ZozuDez/View/Tests/TestEditView.h"

#include <QElapsedTimer>
#include <QListWidget>
#include <QTemporaryDir>

using namespace orv;
using namespace Qt::StringLiterals;
using namespace std::string_view_literals;

namespace {

constexpr QSize Canvas(6000, 4000);
constexpr int Moves = 12;

double Milliseconds(const std::function<void()>& work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e6;
}

void Show(TestEditView& test)
{
    QApplication::processEvents();
    test.Wait();
    QApplication::processEvents();
    test.View().FinishDrawing();
    QApplication::processEvents();
}

double Percentile(std::vector<double> times, double part)
{
    std::ranges::sort(times);
    return times[std::min(times.size() - 1, size_t(part * double(times.size())))];
}

CSliderTabFilterPage* Open(TestEditView& test, const FilterDescription& page)
{
    if (!test.session.Filters().BeginFilter(QString::fromLatin1(page.sheet), page.info.number))
        return nullptr;
    CTabFilterSheet& sheet = dynamic_cast<CFilterDlg&>(*test.session.Filters().GetFilter()).Sheet();
    for (int tab = 0; sheet.GetCurrentPage().GetPageInfo().name != std::string_view(page.info.name); ++tab)
        sheet.ShowPage(tab);
    return dynamic_cast<CSliderTabFilterPage*>(&sheet.GetCurrentPage());
}

void TimePage(TestEditView& test, const FilterDescription& description)
{
    const auto slider = std::ranges::find_if(description.rows, [&](const FilterRow& row) {
        return row.kind == FilterRow::Kind::Slider && (!row.shownIf || row.shownIf(description.defaults));
    });
    CSliderTabFilterPage* const page = slider == description.rows.end() ? nullptr : Open(test, description);
    if (!page)
        return;
    Show(test);
    std::vector<double> times;
    for (int move = 1; move <= Moves; ++move)
        times.push_back(Milliseconds([&] {
            page->Change(slider->key, slider->least + (slider->greatest - slider->least) * move / (Moves + 2));
            Show(test);
        }));
    const bool isFast
        = std::ranges::count(std::array{"EXPOSURE"sv, "LCE"sv, "DEHAZE"sv, "COLOR"sv, "ADVANCEDCOLOR"sv, "COLOR_LUT"sv},
            std::string_view(description.sheet));
    const int goal = isFast ? 50 : 200;
    const double most = Percentile(times, 0.95);
    std::printf("%-24s %-18s %6.0f %6.0f %6d %s\n", description.info.name, slider->key.c_str(), Percentile(times, 0.5),
        most, goal, most > goal ? "missed" : "");
    std::fflush(stdout);
    test.session.Filters().EndFilter();
    Show(test);
}

void TimeBrowser(TestEditView& test)
{
    const double ms = Milliseconds([&] {
        (void)test.session.Filters().BeginFilter(u"EFFECTS"_s);
        const auto* thumbnails = test.View().findChild<QListWidget*>();
        const qint64 empty = thumbnails->item(0)->icon().cacheKey(); // all begin with one of their own, made in turn
        const qint64 last = thumbnails->item(thumbnails->count() - 1)->icon().cacheKey();
        const auto isComplete = [&] {
            for (int i = 0; i < thumbnails->count(); ++i)
                if (const qint64 key = thumbnails->item(i)->icon().cacheKey(); key >= empty && key <= last)
                    return false;
            return true;
        };
        while (!isComplete())
            QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    });
    std::printf("%-43s %6.0f %13d %s\n", "The effects browser is complete", ms, 2000, ms > 2000 ? "missed" : "");
    test.session.Filters().EndFilter();
    Show(test);
}

void TimeLiquify(TestEditView& test)
{
    if (!Open(test, *FindFilterDescription("Liquify")))
        return;
    Show(test);
    std::vector<double> times;
    const auto place = [](int move) { return QPointF(1500 + move * 30, 2000 + 800 * std::sin(move / 16.0)); };
    test.Press(place(0));
    for (int move = 1; move <= 100; ++move)
        times.push_back(Milliseconds([&] {
            test.Move(place(move));
            QApplication::processEvents();
            test.View().FinishDrawing();
            QApplication::processEvents();
        }));
    test.Release(place(100));
    const double most = Percentile(times, 0.95);
    std::printf(
        "%-43s %6.0f %6.0f %6d %s\n", "Liquify, a frame", Percentile(times, 0.5), most, 16, most > 16 ? "missed" : "");
    test.session.Filters().EndFilter();
    Show(test);
}

} // namespace

int main(int argc, char** argv)
{
    const QTemporaryDir home; // the pages remember their values
    for (const char* folder : {"XDG_CONFIG_HOME", "XDG_DATA_HOME"})
        qputenv(folder, QFile::encodeName(home.path()));
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    Image image(QApplication::arguments().value(1));
    if (!image.Decode({})) {
        std::puts("usage: bench-filter-pages PHOTOGRAPH [NAME...]");
        return 1;
    }
    TestEditView test(
        {.tools = GetToolTable(), .filters = GetFilterTable()}, IP_Resample(image.GetDisplayDIB(), Canvas));
    test.canvas.resize(1920, 1080);
    test.View().SetZoomMode(ZoomMode::FitWindow);
    Show(test);
    const QStringList names = QApplication::arguments().mid(2);
    std::printf("%-24s %-18s %6s %6s %6s\n", "ms", "slider", "median", "95 %", "goal");
    for (const FilterDescription& page : GetFilterDescriptions())
        if (names.isEmpty()
                ? page.info.isOffered && !page.info.traits.filtersSelection && !page.info.traits.paintsInView
                : names.contains(QLatin1StringView(page.info.name)))
            TimePage(test, page);
    if (names.isEmpty()) {
        TimeBrowser(test);
        TimeLiquify(test);
    }
}
