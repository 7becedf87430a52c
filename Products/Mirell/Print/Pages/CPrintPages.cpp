#include "Products/Mirell/Print/Pages/CPrintPages.h"

#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Pages/CLayout.h"
#include "Products/Mirell/Print/Pages/PrintTexts.h"

#include <numeric>

using orv::Str;

namespace {

constexpr int s_leastPicture = 32; // units of a picture on a sheet

struct Fit {
    QSize size; // of the place that is used
    double cropX = 0, cropY = 0;
};

// The picture fills the place and loses what is too much, or all of it is seen.
Fit FitInto(QSizeF picture, QSize place, bool crops)
{
    const double x = place.width() / picture.width(), y = place.height() / picture.height();
    if (!crops)
        return {x < y ? QSize(place.width(), std::max(qRound(picture.height() * x), 1))
                      : QSize(std::max(qRound(picture.width() * y), 1), place.height())};
    if (x > y)
        return {place, 0, (picture.height() * x - place.height()) / (picture.height() * x) / 2};
    return {place, (picture.width() * y - place.width()) / (picture.width() * y) / 2, 0};
}

bool LiesOtherwise(QSize picture, QSize place)
{
    return (picture.width() > picture.height()) != (place.width() > place.height());
}

int Align(int start, int room, int length, int third)
{
    return start + (room - length) * third / 2;
}

} // namespace

CPrintPages::CPrintPages(PrintSetup setup, CPrintImages images)
    : m_setup(std::move(setup))
    , m_images(std::move(images))
{
    const int copies = m_setup.format == PrintFormat::Layout ? m_setup.layoutCopies : m_setup.copies;
    int pictures = 0;
    for (const auto& image : m_images)
        m_ends.push_back(pictures += image->GetPageCount() * copies);

    const QSize paper = m_setup.GetPaper();
    const PageSettings& common = m_setup.Common();
    m_margins = QRect(QPoint(m_setup.ToUnits(common.left), m_setup.ToUnits(common.top)),
        QPoint(paper.width() - m_setup.ToUnits(common.right) - 1, paper.height() - m_setup.ToUnits(common.bottom) - 1));
    m_room = m_margins;
    if (m_setup.format == PrintFormat::Layout) {
        const CLayout* layout = FindLayout(m_setup.layout);
        m_perPage = layout ? int(layout->upright.size()) : 0;
    } else {
        LayOutTexts();
        if (m_room.width() < s_leastPicture || m_room.height() < s_leastPicture)
            return;
        if (m_setup.IsSheet())
            LayOutGrid();
    }
    if (m_perPage > 0)
        m_pageCount = (pictures + m_perPage - 1) / m_perPage;
}

void CPrintPages::LayOutTexts()
{
    const PageSettings& common = m_setup.Common();
    const auto heightOf = [&](const PrintText& text) {
        return text.isUsed && !text.text.isEmpty()
            ? GetTextHeight({text, m_setup.GetDotsPerInch()}, text.text, m_margins.width())
            : 0;
    };
    m_header = m_footer = m_margins;
    m_header.setHeight(heightOf(common.header));
    m_footer.setTop(m_margins.bottom() + 1 - heightOf(common.footer));
    m_room.setTop(m_header.bottom() + 1);
    m_room.setBottom(m_footer.top() - 1);
}

CPrintPages::Line CPrintPages::DivideLine(int room, int spacing, int frame, int shadow, int wanted, int caption) const
{
    Line line;
    const int least = s_leastPicture + 2 * frame + shadow + caption;
    line.most = (room + spacing) / (least + spacing);
    if (line.most < 1)
        return line;
    line.count = std::clamp(wanted, 1, line.most);
    line.pitch = (room + spacing) / line.count;
    line.cell = line.pitch - spacing - caption;
    line.picture = line.cell - 2 * frame - shadow;
    return line;
}

void CPrintPages::LayOutGrid()
{
    const ContactSheetSettings& sheet = m_setup.sheet;
    const int xSpacing = m_setup.ToUnits(sheet.xSpacing), ySpacing = m_setup.ToUnits(sheet.ySpacing);
    const int xFrame = sheet.hasFrame ? m_setup.ToUnits(sheet.xFrame) : 0,
              yFrame = sheet.hasFrame ? m_setup.ToUnits(sheet.yFrame) : 0;
    if (sheet.hasShadow) {
        const int length = std::min(xSpacing + 2 * xFrame, ySpacing + 2 * yFrame) + s_leastPicture;
        m_shadow = std::clamp(length / 20, 6, 100);
        m_shadow += m_shadow / 7;
    }
    m_columns = DivideLine(m_room.width(), xSpacing, xFrame, m_shadow, sheet.columns, 0);
    if (sheet.caption.isUsed && !sheet.caption.text.isEmpty() && m_columns.count > 0)
        m_captionHeight = MeasureCaptions() + 1;
    m_rows = DivideLine(m_room.height(), ySpacing, yFrame, m_shadow, sheet.rows, m_captionHeight);
    m_perPage = m_columns.count * m_rows.count;
}

QString CPrintPages::ReadCaption(const CPrintImage& image, const PrintText& caption) const
{
    if (m_lackWords) // of a busy catalog, each would be waited for
        return {};
    const CCatalogAnswers answers;
    const QString text = image.ExpandText(caption.text);
    m_lackWords = !answers.AreComplete();
    return text;
}

// All rows are as high as the longest captions want. A story or an endless name leaves room for the pictures.
int CPrintPages::MeasureCaptions() const
{
    constexpr size_t MostRead = 200, MostMeasured = 8;
    constexpr int LettersInLine = 40, MostWrapped = 2; // lines that the words may take beyond the caption's own
    const PrintText& caption = m_setup.sheet.caption;
    const PrintTextStyle style{caption, m_setup.GetDotsPerInch()};
    std::vector<QString> captions;
    for (size_t i = 0; i < std::min(m_images.size(), MostRead); ++i)
        captions.push_back(ReadCaption(*m_images[i], caption));
    const auto measured = captions.begin() + ptrdiff_t(std::min(captions.size(), MostMeasured));
    std::ranges::partial_sort(captions, measured, std::greater(),
        [](const QString& text) { return text.size() + text.count(u'\n') * LettersInLine; });
    int height = 0;
    for (auto text = captions.begin(); text != measured; ++text)
        height = std::max(height, GetTextHeight(style, *text, m_columns.cell));
    const QString most(caption.text.count(u'\n') + MostWrapped, u'\n');
    return caption.hasFixedLines ? height : std::min(height, GetTextHeight(style, most, 1));
}

CPrintPages::Place CPrintPages::FindPicture(int position) const
{
    const auto image = size_t(std::ranges::upper_bound(m_ends, position) - m_ends.begin());
    const int first = image > 0 ? m_ends[image - 1] : 0;
    return {int(image), (position - first) % m_images[image]->GetPageCount()};
}

PrintPage CPrintPages::GetPage(int number) const
{
    PrintPage page{number, {}};
    if (m_ends.empty() || number < 1 || number > m_pageCount)
        return page;
    const int first = (number - 1) * m_perPage, end = std::min(first + m_perPage, m_ends.back());
    for (int position = first; position < end; ++position) {
        const Place place = FindPicture(position);
        PrintItem item = m_setup.format == PrintFormat::Layout ? PlaceInLayout(place, position - first)
            : m_setup.IsSheet()                                ? PlaceInGrid(place, position - first)
                                                               : PlaceOnPage(place);
        item.image = place.image;
        item.page = place.page;
        page.items.push_back(std::move(item));
    }
    return page;
}

PrintItem CPrintPages::PlaceOnPage(const Place& place) const
{
    const FullPageSettings& page = m_setup.page;
    const CPrintImage& image = *m_images[size_t(place.image)];
    PrintItem item;
    int captionHeight = 0;
    if (page.caption.isUsed && !page.caption.text.isEmpty()) {
        item.caption = ReadCaption(image, page.caption);
        captionHeight = GetTextHeight({page.caption, m_setup.GetDotsPerInch()}, item.caption, m_room.width());
    }
    QSize size = image.GetSize(place.page);
    if (size.isEmpty())
        size = {3, 2}; // it can't be read: its place is shown

    const auto inches
        = [&](double width, double height) { return QSize(m_setup.ToUnits(width), m_setup.ToUnits(height)); };
    const QSize room(m_room.width(), std::max(m_room.height() - captionHeight, 1));
    const QSizeF resolution = page.size == FullPageSettings::ActualSize ? image.GetPixelsPerInch(place.page) : QSizeF();
    const auto actualSize
        = [&] { return inches(size.width() / resolution.width(), size.height() / resolution.height()); };
    const QSize box = (page.size == FullPageSettings::ActualSize ? actualSize()
            : page.size == FullPageSettings::Small               ? inches(5, 3.5)
            : page.size == FullPageSettings::Postcard            ? inches(6, 4)
            : page.size == FullPageSettings::Medium              ? inches(7, 5)
            : page.size == FullPageSettings::Large               ? inches(8, 10)
            : page.size == FullPageSettings::OwnSize             ? inches(page.ownWidth, page.ownHeight)
                                                                 : room)
                          .expandedTo({1, 1});

    // An actual size turns where the page has more room for it.
    const QSize target = page.size == FullPageSettings::ActualSize ? room : box;
    item.isTurned = page.turnsToFit && LiesOtherwise(size, target);
    if (item.isTurned)
        size.transpose();
    Fit fit{box};
    if (page.size == FullPageSettings::ActualSize)
        fit.size = item.isTurned ? box.transposed() : box;
    else if (page.keepsAspect)
        fit = FitInto(size, box, page.cropsToFit);
    item.cropX = fit.cropX;
    item.cropY = fit.cropY;
    item.picture = QRect(QPoint(Align(m_room.left(), m_room.width(), fit.size.width(), page.position % 3),
                             Align(m_room.top(), room.height(), fit.size.height(), page.position / 3)),
        fit.size);
    item.captionPlace = QRect(m_room.left(), item.picture.bottom() + 1, m_room.width(), captionHeight);
    return item;
}

PrintItem CPrintPages::PlaceInGrid(const Place& place, int position) const
{
    const ContactSheetSettings& sheet = m_setup.sheet;
    const CPrintImage& image = *m_images[size_t(place.image)];
    PrintItem item;
    const bool isAbove = sheet.caption.align / 3 == 0;
    const QPoint corner = m_room.topLeft()
        + QPoint(position % m_columns.count * m_columns.pitch, position / m_columns.count * m_rows.pitch);
    item.cell = QRect(corner + QPoint(0, isAbove ? m_captionHeight : 0), QSize(m_columns.cell, m_rows.cell));
    if (m_captionHeight > 0) {
        item.caption = ReadCaption(image, sheet.caption);
        item.captionPlace
            = QRect(corner + QPoint(0, isAbove ? 0 : m_rows.cell + 1), QSize(m_columns.cell, m_captionHeight - 1));
    }
    const QPoint frame
        = sheet.hasFrame ? QPoint(m_setup.ToUnits(sheet.xFrame), m_setup.ToUnits(sheet.yFrame)) : QPoint();
    item.box = QRect(item.cell.topLeft() + frame, QSize(m_columns.picture, m_rows.picture));
    QSize size = image.GetSize(place.page);
    const QSize fitted = FitInto(size.isEmpty() ? QSize(3, 2) : size, item.box.size(), false).size;
    item.picture = QRect(
        item.box.topLeft() + QPoint((item.box.width() - fitted.width()) / 2, (item.box.height() - fitted.height()) / 2),
        fitted);
    return item;
}

PrintItem CPrintPages::PlaceInLayout(const Place& place, int position) const
{
    const CLayout& layout = *FindLayout(m_setup.layout);
    const QSize paper = m_setup.GetPaper();
    const bool stands = paper.height() >= paper.width();
    PrintItem item;
    if (layout.CoversPage()) {
        const QMarginsF& edge = m_setup.unreachable;
        item.cell = QRect({}, paper).marginsRemoved({m_setup.ToUnits(edge.left()), m_setup.ToUnits(edge.top()),
            m_setup.ToUnits(edge.right()), m_setup.ToUnits(edge.bottom())});
    } else {
        constexpr double TenthsInInch = 254;
        const auto units = [](double tenths) { return qRound(tenths * PrintSetup::UnitsPerInch / TenthsInInch); };
        const QSize extent = stands ? layout.extent : layout.extent.transposed();
        const QPoint corner((paper.width() - units(extent.width())) / 2, (paper.height() - units(extent.height())) / 2);
        const QRect& cell = (stands ? layout.upright : layout.sideways)[size_t(position)];
        item.cell = QRect(
            corner + QPoint(units(cell.x()), units(cell.y())), QSize(units(cell.width()), units(cell.height())));
    }
    const CPrintImage& image = *m_images[size_t(place.image)];
    QSize size = image.GetSize(place.page);
    if (size.isEmpty())
        size = {3, 2};
    item.isTurned = layout.turns && LiesOtherwise(size, item.cell.size());
    if (item.isTurned)
        size.transpose();
    const Fit fit = FitInto(size, item.cell.size(), !layout.fits);
    item.cropX = fit.cropX;
    item.cropY = fit.cropY;
    item.picture = QRect(item.cell.topLeft()
            + QPoint((item.cell.width() - fit.size.width()) / 2, (item.cell.height() - fit.size.height()) / 2),
        fit.size);
    if (layout.id == CLayout::IndexPrint) {
        constexpr int Distance = 15, Height = 210; // two lines
        item.caption = image.GetName();
        item.captionPlace = QRect(item.cell.left(), item.cell.bottom() + Distance, item.cell.width(), Height);
    }
    return item;
}

QString ExpandPageTokens(QString text, int page, int count)
{
    return text.replace(Str(13349, "<Pages>"), QString::number(count))
        .replace(Str(13348, "<Page>"), QString::number(page));
}
