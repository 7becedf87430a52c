#include "Products/Mirell/Print/Preview/CPageDrafts.h"

#include "Common/PImage/CDIB.h"
#include "Common/PImage/ToQImage.h"

#include <QPainter>

using namespace orv;

namespace {

double GetScale(const CPrintPages& pages, QSize size)
{
    return double(size.width()) / std::max(pages.Setup().GetPaper().width(), 1);
}

bool ShowsTheSame(const PrintItem& a, const PrintItem& b)
{
    constexpr double Tiny = 1e-3;
    return a.isTurned == b.isTurned && std::abs(a.cropX - b.cropX) < Tiny && std::abs(a.cropY - b.cropY) < Tiny;
}

bool HasSameGrounds(const ContactSheetSettings& a, const ContactSheetSettings& b)
{
    return a.hasFrame == b.hasFrame && a.isFramePlain == b.isFramePlain && a.isGroundPlain == b.isGroundPlain
        && a.framePicture == b.framePicture && a.groundPicture == b.groundPicture;
}

} // namespace

QImage CPageDrafts::Draw(const CPrintPages& pages, const PrintPage& page, QSize size, const Colours& colours)
{
    QImage image(size, QImage::Format_RGB32);
    image.fill(Qt::white);
    const double scale = GetScale(pages, size);
    PrintGrounds grounds;
    if (pages.Setup().IsSheet()) {
        const std::lock_guard guard(m_lock);
        if (!std::exchange(m_hasGrounds, true) || !HasSameGrounds(m_groundsOf, pages.Setup().sheet)) {
            m_groundsOf = pages.Setup().sheet;
            m_grounds = LoadPrintGrounds(m_groundsOf);
        }
        grounds = m_grounds;
    }
    // What changed in all pictures, by a slider, is done on all cores; the painter finds it ready.
    (void)ParallelRows(int(page.items.size()), 1, [&](int first, int end) {
        for (int i = first; i < end; ++i)
            (void)GetShown(pages, page.items[size_t(i)], scale, colours);
    });
    QPainter painter(&image);
    painter.scale(scale, scale);
    PaintPrintPage(
        painter, pages, page, grounds, [&](const PrintItem& item) { return GetShown(pages, item, scale, colours); },
        PrintMarks::Preview);
    return image;
}

QImage CPageDrafts::GetShown(const CPrintPages& pages, const PrintItem& item, double scale, const Colours& colours)
{
    const PrintSetup& setup = pages.Setup();
    Picture picture;
    {
        const std::lock_guard guard(m_lock);
        const auto found = m_pictures.find({item.image, item.page});
        if (found == m_pictures.end() || !found->second.draft.pixels)
            return {};
        picture = found->second;
    }
    if (!picture.shown.isNull() && ShowsTheSame(picture.item, item) && picture.changes == setup.GetChanges()
        && picture.colours == colours)
        return picture.shown;

    CDIBPtr pixels = CutForItem(picture.draft.pixels, item);
    if (!pixels)
        return {};
    const double perUnit = std::min(double(pixels->GetWidth()) / std::max(item.picture.width(), 1), 4 * scale);
    pixels = Adjust(pixels, setup.GetChanges(), perUnit * setup.GetDotsPerInch());
    if (setup.IsForFiles())
        pixels = ConvertToUsualColours(pixels, picture.draft.profile);
    if (colours)
        pixels = colours->TransformDIB(pixels, setup.IsForFiles() ? QByteArray() : picture.draft.profile);
    QImage shown = ToQImage(pixels);

    const std::lock_guard guard(m_lock);
    const auto found = m_pictures.find({item.image, item.page});
    if (found != m_pictures.end() && found->second.draft.pixels == picture.draft.pixels) {
        found->second.shown = shown;
        found->second.item = item;
        found->second.changes = setup.GetChanges();
        found->second.colours = colours;
    }
    return shown;
}

bool CPageDrafts::HasEnough(const Picture& picture, const CPrintImage& image, const PrintItem& item, double scale)
{
    constexpr double Nearly = 0.9;
    if (picture.isWhole || picture.isDamaged)
        return true;
    return picture.draft.pixels
        && picture.draft.pixels->GetWidth() >= GetBoxForItem(image.GetSize(item.page), item, scale).width() * Nearly;
}

bool CPageDrafts::Load(const CPrintPages& pages, const PrintPage& page, QSize size, const std::stop_token& stop,
    const std::function<void()>& arrived)
{
    const double scale = GetScale(pages, size);
    std::map<Key, const PrintItem*> missing, unseen;
    ForgetOthers(page);
    for (const PrintItem& item : page.items) {
        const std::lock_guard guard(m_lock);
        const Picture& picture = m_pictures[{item.image, item.page}];
        if (!HasEnough(picture, *pages.Images()[size_t(item.image)], item, scale))
            missing[{item.image, item.page}] = &item;
        if (!picture.draft.pixels && !picture.isDamaged && item.page == 0)
            unseen[{item.image, item.page}] = &item;
    }
    const auto run = [&](const std::map<Key, const PrintItem*>& items, int atATime, const auto& load) {
        const std::vector<std::pair<Key, const PrintItem*>> list(items.begin(), items.end());
        for (int first = 0; first < int(list.size()) && !stop.stop_requested(); first += atATime) {
            const int count = std::min(atATime, int(list.size()) - first);
            (void)ParallelRows(count, 1, [&](int from, int end) {
                for (int i = from; i < end && !stop.stop_requested(); ++i)
                    load(list[size_t(first + i)].first, *list[size_t(first + i)].second);
            });
            if (!stop.stop_requested())
                arrived();
        }
    };
    run(unseen, 64, [&](const Key& key, const PrintItem&) {
        const CPrintImage::Draft draft = pages.Images()[size_t(key.first)]->GetThumbnail();
        const std::lock_guard guard(m_lock);
        if (Picture& picture = m_pictures[key]; !picture.draft.pixels)
            picture.draft = draft;
    });
    run(missing, 8, [&](const Key& key, const PrintItem& item) {
        const CPrintImage& image = *pages.Images()[size_t(key.first)];
        const QSize box = GetBoxForItem(image.GetSize(key.second), item, scale);
        const CPrintImage::Draft draft
            = image.GetDraft(key.second, box, [&stop](int, int) { return !stop.stop_requested(); });
        if (stop.stop_requested())
            return;
        const std::lock_guard guard(m_lock);
        Picture& picture = m_pictures[key];
        picture = {.draft = draft,
            .isWhole = draft.pixels && draft.pixels->GetWidth() < box.width(),
            .isDamaged = !draft.pixels};
    });
    return !missing.empty();
}

void CPageDrafts::ForgetOthers(const PrintPage& page)
{
    constexpr size_t MostBytes = 256 << 20;
    const std::lock_guard guard(m_lock);
    size_t bytes = 0;
    for (const auto& [key, picture] : m_pictures)
        bytes += picture.draft.pixels ? picture.draft.pixels->GetImageBytes() * 2 : 0;
    if (bytes > MostBytes)
        std::erase_if(m_pictures, [&](const auto& kept) {
            return std::ranges::none_of(
                page.items, [&](const PrintItem& item) { return Key(item.image, item.page) == kept.first; });
        });
}
