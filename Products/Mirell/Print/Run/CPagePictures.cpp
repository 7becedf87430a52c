#include "Products/Mirell/Print/Run/CPagePictures.h"

#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/ResourceLibrary.h"

#include <atomic>

using namespace orv;

CPagePictures::CPagePictures(const CPrintPages& pages, PageRange range, IBatchHost& host)
    : m_pages(pages)
    , m_range(range)
    , m_host(host)
{
}

Result<> CPagePictures::ReadProfile()
{
    const PrintSetup& setup = m_pages.Setup();
    const QString& path = setup.colours.profile;
    if (setup.IsForFiles() || setup.colours.mode != PrintColorMode::ByProgram || path.isEmpty())
        return {};
    const Result<QByteArray> profile = ReadWholeFile(path);
    if (!profile) // and not the wrong colours
        return Failure(Str(167122, "The colour profile “%1” can't be read. Choose another one.")
                           .arg(ToDisplayName(path))
                           .toStdString());
    m_profile = *profile;
    return {};
}

double CPagePictures::GetPixelsPerUnit() const
{
    const PrintSetup& setup = m_pages.Setup();
    return setup.IsForFiles() || setup.Common().netDpi == 0 ? 1
                                                            : double(setup.Common().netDpi) / PrintSetup::UnitsPerInch;
}

int64_t CPagePictures::EstimateBytes(const PrintItem& item) const
{
    constexpr int BytesPerPixel = 12;
    const QSize full = m_pages.Images()[size_t(item.image)]->GetSize(item.page),
                box = GetBoxForItem(full, item, GetPixelsPerUnit()).boundedTo(full);
    return int64_t(box.width()) * box.height() * BytesPerPixel;
}

// The printer knows better than we what a camera's file means: it gets the file.
bool CPagePictures::MayTakeJpeg(const PrintItem& item) const
{
    const PrintSetup& setup = m_pages.Setup();
    return !setup.IsForFiles() && setup.colours.usesExif22 && setup.colours.mode == PrintColorMode::ByPrinter
        && setup.Common().netDpi == 0 && !setup.GetChanges().IsActive()
        && !(setup.IsSheet() && (setup.sheet.hasBevel || setup.sheet.fadesEdges)) && !item.isTurned && item.cropX == 0
        && item.cropY == 0;
}

CPagePictures::Made CPagePictures::Make(const PrintItem& item) const
{
    const PrintSetup& setup = m_pages.Setup();
    const CPrintImage& image = *m_pages.Images()[size_t(item.image)];
    if (MayTakeJpeg(item))
        if (auto jpeg = image.GetJpegFile())
            return {{}, false, std::move(jpeg)};

    const QSize full = image.GetSize(item.page), box = GetBoxForItem(full, item, GetPixelsPerUnit());
    OutputPageOrder order{.page = item.page,
        .box = box,
        .profile = m_profile,
        .intent = setup.colours.intent,
        .progress = [this](int, int) { return !m_host.IsCancelled(); }};
    if (setup.GetChanges().IsActive())
        order.change = [&](const CDIBPtr& pixels) {
            const double dots = setup.GetDotsPerInch() * GetPixelsPerUnit() * pixels->GetWidth() / box.width();
            return Adjust(pixels, setup.GetChanges(), dots);
        };
    const Result<CDIBPtr> pixels = image.GetPixels(order);
    CDIBPtr cut = pixels ? CutForItem(*pixels, item) : CDIBPtr();
    if (cut && setup.Common().netDpi > 0) {
        const QSize exact = (QSizeF(item.picture.size()) * GetPixelsPerUnit()).toSize().expandedTo({1, 1});
        cut = IP_Resample(cut, exact, setup.Common().filter < 0 ? int(IPR_LANCZOS) : setup.Common().filter);
    }
    const QImage picture = ToQImage(cut); // which may find no memory
    return {picture, picture.isNull()};
}

Result<> CPagePictures::ForEachPage(const PaintPage& paint, const OnPainted& onPainted)
{
    if (const Result<> read = ReadProfile(); !read)
        return read;
    constexpr int64_t MostBytes = 700'000'000;
    constexpr size_t MostPictures = 64;
    const auto cancelled = [] { return Failure("cancelled", PrintWasCancelled); };
    const int count = m_range.last - m_range.first + 1;
    bool hasRead = false;
    for (int number = m_range.first; number <= m_range.last;) {
        std::vector<PrintPage> next;
        std::vector<const PrintItem*> items;
        size_t itemCount = 0;
        for (int64_t bytes = 0; number <= m_range.last; ++number) {
            PrintPage page = m_pages.GetPage(number);
            if (m_pages.LackWords())
                return Failure(Str(169100, "The catalog can't be read at the moment.").toStdString());
            for (const PrintItem& item : page.items)
                bytes += EstimateBytes(item);
            itemCount += page.items.size();
            if (!next.empty() && (bytes > MostBytes || itemCount > MostPictures))
                break;
            next.push_back(std::move(page));
        }
        for (const PrintPage& page : next)
            for (const PrintItem& item : page.items)
                items.push_back(&item);

        std::vector<Made> made(items.size());
        std::atomic<int> done = 0;
        (void)ParallelRows(int(items.size()), 1, [&](int from, int end) {
            for (int i = from; i < end && !m_host.IsCancelled(); ++i) {
                made[size_t(i)] = Make(*items[size_t(i)]);
                const int pages = next.front().number - m_range.first;
                m_host.OnProgress(pages + int(next.size()) * ++done / int(items.size()), count,
                    m_pages.Images()[size_t(items[size_t(i)]->image)]->GetName());
            }
        });
        for (size_t i = 0; i < made.size() && !m_host.IsCancelled(); ++i) {
            if (!made[i].hasFailed || m_goesOnForAll)
                continue;
            const QString name = m_pages.Images()[size_t(items[i]->image)]->GetName();
            const BatchAnswer answer = m_host.Ask(name,
                {.text = Str(13337, "This picture can't be read. Go on without it?"),
                    .action = Str(162140, "Go on"),
                    .refusal = Str(162139, "Stop"),
                    .isForOneOfMany = m_pages.Images().size() > 1});
            if (answer == BatchAnswer::No || answer == BatchAnswer::NoToAll)
                return cancelled();
            m_goesOnForAll = answer == BatchAnswer::YesToAll;
        }

        hasRead |= std::ranges::any_of(made, [](const Made& picture) { return !picture.hasFailed; });
        if (!hasRead && number > m_range.last)
            return Failure(Str(167121, "None of the pictures can be read.").toStdString());

        for (Made& picture : made)
            if (picture.jpeg) {
                constexpr int FirstWidth = 20'000; // wider than a picture of one row ever is
                const int width = FirstWidth + int(m_jpegs.size());
                picture.picture = QImage(width, 1, QImage::Format_RGB32);
                picture.picture.fill(QColor(120, 130, 140));
                m_jpegs.push_back({width, ToFileBytes(picture.jpeg->path), picture.jpeg->size.width(),
                    picture.jpeg->size.height(), picture.jpeg->channels, picture.jpeg->profile.toStdString()});
            }
        std::vector<size_t> firstItems;
        for (size_t first = 0; const PrintPage& page : next)
            firstItems.push_back(std::exchange(first, first + page.items.size()));
        std::vector<Result<>> painted(next.size());
        const auto paintSome = [&](int from, int end) {
            for (size_t i = size_t(from); i < size_t(end); ++i) {
                const PrintPage& page = next[i];
                painted[i] = m_host.IsCancelled() ? cancelled() : paint(page, [&](const PrintItem& item) {
                    return std::exchange(made[firstItems[i] + size_t(&item - page.items.data())].picture, {});
                });
                if (!painted[i])
                    return;
            }
        };
        if (onPainted)
            (void)ParallelRows(int(next.size()), 1, paintSome);
        else
            paintSome(0, int(next.size()));
        for (const Result<>& outcome : painted)
            if (!outcome)
                return outcome;
        if (onPainted)
            if (const Result<> done = onPainted(next.back().number); !done)
                return done;
    }
    return {};
}
