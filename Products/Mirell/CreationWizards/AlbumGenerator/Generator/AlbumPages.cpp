#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/AlbumPages.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Metadata/Fields.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Platform/FileName.h"
#include "Common/Threads/Parallel.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLocale>
#include <QXmlStreamWriter>

#include <atomic>

using namespace orv;
using namespace Qt::StringLiterals;

namespace album {

namespace {

const QString s_startPage = u"index.html"_s;

// The first page of the kind may be where the album begins; all others lie in a folder.
template<typename Page>
void Place(Page& page, int number, const CStyle::COutputFile& output, const QString& pattern)
{
    page.number = number;
    const bool isStart = number == 1 && output.isDefault;
    page.path = isStart ? s_startPage : pattern.arg(number);
    page.prefix = isStart ? QString() : u"../../"_s;
}

std::vector<CTag> ReadTags(const IDirEntry& picture, const std::vector<int>& fields)
{
    std::vector<CTag> tags;
    PlaceholderStyle asInTheProgram;
    asInTheProgram.dates.reset();
    for (const int field : fields) {
        QString value;
        if (field == MDSF_DB_RATING)
            value = QString::number(picture.GetRating(LoadMode::CatalogOrFile));
        else
            value = GetPlaceholderValue(field, picture, asInTheProgram);
        if (!value.isEmpty())
            tags.push_back({field, Str(GetFieldInfo(field).text), value});
    }
    return tags;
}

QString MakeTitle(const IDirEntry& picture)
{
    constexpr int Longest = 200;
    QString title = picture.GetCaption(LoadMode::CatalogOrFile).simplified();
    if (title.isEmpty())
        title = ReplaceFileExtension(ToDisplayName(picture.GetName()), {});
    return title.size() > Longest ? title.first(Longest - 1) + u'…' : title;
}

// --- The document

bool IsDate(int field)
{
    static constexpr std::array s_dates{MDSF_FILE_MODIFIED, MDSF_DB_DATE, MDSF_IPTC_DATETIMECREATED,
        MDSF_IPTC_RELEASEDATETIME, MDSF_EXIF_DATETIMEORIGINAL, MDSF_EXIF_DATETIME, MDSF_EXIF_DATETIMEDIGITIZED,
        MDSF_FILE_CREATED, MDSF_FILE_ACCESSED};
    return std::ranges::find(s_dates, field) != s_dates.end();
}

class CDocumentWriter {
public:
    CDocumentWriter(const CStyle& style, const CSettings& settings, const AlbumPages& pages)
        : m_style(style)
        , m_settings(settings)
        , m_pages(pages)
        , m_xml(&m_bytes)
    {
    }

    QByteArray Write(const AlbumLogos& logos)
    {
        Element(u"Doc"_s, [&] {
            Add(u"TitleBarText"_s, m_settings.titleBarText);
            Add(u"HomeFileName"_s, s_startPage);
            Add(u"IncludeHeader"_s, int(m_settings.includeHeader));
            Element(u"Header"_s, [&] { AddHeaderOrFooter(m_settings.header, logos.header); });
            Add(u"IncludeFooter"_s, int(m_settings.includeFooter));
            Element(u"Footer"_s, [&] { AddHeaderOrFooter(m_settings.footer, logos.footer); });
            Add(u"SlideshowDelay"_s, m_settings.slideshowDelay * 1000);
            AddColorsAndFonts();
            Element(u"ThumbnailPages"_s, [&] { AddThumbnailPages(); });
            Element(u"ImagePages"_s, [&] {
                Add(u"TotalImagePagesCount"_s, int(m_pages.imagePages.size()));
                for (const CImagePage& page : m_pages.imagePages)
                    Element(u"Page"_s, [&] { AddImagePage(page); });
            });
            Element(u"Translations"_s, [&] {
                Add(u"Pages"_s, Str(11132, "Pages"));
                Add(u"Slideshow"_s, Str(11133, "Slide show"));
                Add(u"Start"_s, Str(11134, "Start"));
                Add(u"Stop"_s, Str(11135, "Stop"));
                Add(u"Previous"_s, Str(11136, "Previous"));
                Add(u"Home"_s, Str(11138, "Home"));
                Add(u"Next"_s, Str(11137, "Next"));
                Add(u"FullSize"_s, Str(266215, "Full size"));
                Add(u"Language"_s, Str(266216, "en"));
            });
        });
        return m_bytes;
    }

private:
    void Element(const QString& name, const std::function<void()>& content)
    {
        m_xml.writeStartElement(name);
        content();
        m_xml.writeEndElement();
    }
    // Metadata may hold characters that no such document can.
    void Add(const QString& name, QString text)
    {
        const auto isBad = [](QChar c) {
            return (c < u' ' && c != u'\n' && c != u'\t') || c == QChar(0xfffe) || c == QChar(0xffff);
        };
        if (std::ranges::any_of(text, isBad))
            text.removeIf(isBad);
        m_xml.writeTextElement(name, QString::fromUtf8(text.toUtf8())); // half characters become whole ones
    }
    void Add(const QString& name, int number) { m_xml.writeTextElement(name, QString::number(number)); }

    void AddHeaderOrFooter(const CHeaderFooterSettings& settings, const QString& logo)
    {
        // What the program wrote as an example is nobody's name, and stands for the album's title.
        const CHeaderFooterInfo& info = settings.info;
        const QString text = info.text == Str(10996, "The album's title") ? m_settings.titleBarText : info.text;
        const bool hasAuthor = info.includeAuthor && info.author != Str(10997, "Your name"),
                   hasEmail = info.includeEmail && info.email != Str(10998, "Your e-mail address");
        Add(u"UseImage"_s, int(settings.useImage));
        Add(u"UseInfo"_s, int(settings.useInfo));
        Add(u"IncludeText"_s, int(info.includeText && !text.isEmpty()));
        Add(u"IncludeAuthor"_s, int(hasAuthor));
        Add(u"IncludeEmail"_s, int(hasEmail));
        Add(u"IncludeDate"_s, int(info.includeDate));
        Add(u"Text"_s, text);
        Add(u"Author"_s, hasAuthor ? info.author : QString());
        Add(u"Email"_s, hasEmail ? info.email : QString());
        if (const QDateTime date = ToQDateTime(info.date); date.isValid())
            Add(u"Date"_s, FormatDateTime(date.toUTC(), DateTimePart::Date));
        Add(u"ImagePath"_s, logo);
    }

    template<typename Setting>
    void AddNames(const Setting& setting)
    {
        Add(u"TagName"_s, setting.tagName);
        Add(u"Description"_s, MakeStringReference(setting.description, setting.descriptionId));
    }
    void AddColorsAndFonts()
    {
        Element(u"Colors"_s, [&] {
            for (const CColorSetting& color : m_settings.colors)
                Element(color.tagName, [&] {
                    AddNames(color);
                    Add(u"ColorValue"_s, FormatColor(color.color));
                });
        });
        Element(u"Fonts"_s, [&] {
            for (const CFontSetting& font : m_settings.fonts)
                Element(font.tagName, [&] {
                    AddNames(font);
                    Add(u"Family"_s, font.family);
                    Add(u"Size"_s, font.size);
                    Add(u"ColorValue"_s, FormatColor(font.color));
                });
        });
    }

    void AddThumbnailPages()
    {
        if (m_settings.rows == -1 || m_settings.columns == -1)
            return;
        const auto& pages = m_pages.thumbnailPages;
        Add(u"TotalThumbnailPagesCount"_s, int(pages.size()));
        for (size_t i = 0; i < pages.size(); ++i)
            Element(u"Page"_s, [&] {
                const CThumbnailPage& page = pages[i];
                Add(u"ThumbnailPagePath"_s, page.path);
                Add(u"ThumbnailPagePathPrefix"_s, page.prefix);
                Add(u"CurrentThumbnailPageNumber"_s, page.number);
                Add(u"PreviousThumbnailPagePath"_s, i > 0 ? pages[i - 1].path : QString());
                Add(u"NextThumbnailPagePath"_s, i + 1 < pages.size() ? pages[i + 1].path : QString());
                AddPictures(page);
            });
    }

    void AddPictures(const CThumbnailPage& page)
    {
        const int inRow = m_style.variableRows && m_style.variableColumns ? m_settings.columns : page.imageCount;
        const QString name = m_style.variableColumns ? u"Column"_s : m_style.variableRows ? u"Row"_s : u"Item"_s;
        for (int i = 0; i < page.imageCount; i += inRow) {
            const auto addRow = [&] {
                for (int j = i; j < std::min(i + inRow, page.imageCount); ++j)
                    Element(name, [&] { AddImagePage(m_pages.imagePages[size_t(page.firstImage + j)]); });
            };
            if (m_style.variableRows && m_style.variableColumns)
                Element(u"Row"_s, addRow);
            else
                addRow();
        }
    }

    // Neighbours; the slide show goes round.
    [[nodiscard]] QString PathBeside(const CImagePage& page, int by, bool goesRound) const
    {
        const int count = int(m_pages.imagePages.size()), index = page.number - 1 + by;
        if (!m_pages.areLinked || (!goesRound && (index < 0 || index >= count)))
            return {};
        return m_pages.imagePages[size_t((index + count) % count)].path;
    }

    void AddImagePage(const CImagePage& page)
    {
        Add(u"ImagePagePath"_s, page.path);
        Add(u"ImagePagePathPrefix"_s, page.prefix);
        Add(u"CurrentImagePageNumber"_s, page.number);
        Add(u"PreviousImagePagePath"_s, PathBeside(page, -1, false));
        Add(u"NextImagePagePath"_s, PathBeside(page, 1, false));
        Add(u"PreviousSlideshowImagePagePath"_s, PathBeside(page, -1, true));
        Add(u"NextSlideshowImagePagePath"_s, PathBeside(page, 1, true));

        const CImageData& image = page.file.image;
        Add(u"Title"_s, page.file.title);
        Add(u"ThumbnailPath"_s, image.thumbnailPath);
        Add(u"ImagePath"_s, image.imagePath);
        Add(u"FullSizeImagePath"_s, image.fullSizeImagePath);
        for (const auto& [name, size] : {std::pair(u"Thumbnail"_s, image.thumbnailSize), {u"Image"_s, image.imageSize},
                 {u"FullSizeImage"_s, image.fullSize}}) {
            Add(name + u"Width"_s, std::max(size.width(), 0));
            Add(name + u"Height"_s, std::max(size.height(), 0));
        }
        Element(u"ThumbnailTags"_s, [&] { AddTags(page.file.thumbnailTags); });
        Element(u"ImageTags"_s, [&] { AddTags(page.file.imageTags); });
    }

    // The first name, rating and date have elements of their own; all others are tags.
    void AddTags(const std::vector<CTag>& tags)
    {
        bool hasName = false, hasRating = false, hasDate = false;
        int count = 0;
        for (const CTag& tag : tags) {
            if (tag.field == MDSF_DB_RATING && !std::exchange(hasRating, true)) {
                AddRating(tag);
                continue;
            }
            const bool isName = (tag.field == MDSF_FILE_NAME || tag.field == MDSF_FILE_BASENAME) && !hasName;
            const bool isDate = IsDate(tag.field) && !hasDate;
            hasName |= isName;
            hasDate |= isDate;
            count += !isName && !isDate;
            Element(isName   ? u"FileName"_s
                    : isDate ? u"Date"_s
                             : u"Tag"_s,
                [&] {
                    Add(u"ID"_s, tag.field);
                    Add(u"Name"_s, tag.name);
                    Add(u"Value"_s, tag.value);
                    Add(u"Odd"_s, count % 2);
                });
        }
    }
    void AddRating(const CTag& tag)
    {
        constexpr int Most = 5;
        const int stars = std::clamp(tag.value.toInt(), 0, Most);
        Element(u"Rating"_s, [&] {
            for (int i = 0; i < Most; ++i)
                m_xml.writeEmptyElement(i < stars ? u"Iterator"_s : u"OffIterator"_s);
            Add(u"Value"_s, tag.value);
        });
    }

    const CStyle& m_style;
    const CSettings& m_settings;
    const AlbumPages& m_pages;
    QByteArray m_bytes;
    QXmlStreamWriter m_xml;
};

} // namespace

AlbumPages BuildPages(const CStyle& style, const CSettings& settings, const CDirRefTable& pictures,
    std::vector<CImageData> images, const std::function<bool()>& progress)
{
    AlbumPages pages;
    const CStyle::COutputFile* const imageOutput = style.FindOutput(CStyle::OutputType::ImagePages);
    const CStyle::COutputFile* const thumbnailOutput = style.FindOutput(CStyle::OutputType::ThumbnailPages);
    if (!imageOutput)
        return pages;
    const int count = pictures.GetCount();
    pages.imagePages.resize(size_t(count));
    std::atomic<bool> isStopped = false, lacksAnswers = false;
    (void)ParallelRows(count, 1, [&](int from, int end) { // the values may have to be read from the files
        const CCatalogAnswers answers;
        for (int i = from; i < end && !isStopped; ++i) {
            CImagePage& page = pages.imagePages[size_t(i)];
            Place(page, i + 1, *imageOutput, u"pages/image/imagepage%1.html"_s);
            const DirEntryRefCountPtr target = pictures[i]->GetLinkTarget();
            const IDirEntry& picture = target ? *target : *pictures[i];
            page.file = {std::move(images[size_t(i)]), MakeTitle(picture), ReadTags(picture, settings.thumbnailTags),
                ReadTags(picture, settings.imageTags)};
            if (!answers.AreComplete())
                lacksAnswers = true;
            if (lacksAnswers || (progress && !progress()))
                isStopped = true;
        }
    });
    pages.lacksAnswers = lacksAnswers;
    if (!thumbnailOutput || count == 0)
        return pages;

    const bool isWhole = !style.variableRows && !style.variableColumns;
    const int64_t rows = style.variableRows ? std::max(settings.rows, 0) : 1,
                  columns = style.variableColumns ? std::max(settings.columns, 0) : 1;
    const int onPage = isWhole ? count : int(std::min<int64_t>(rows * columns, count));
    for (int first = 0; onPage > 0 && first < count; first += onPage) {
        CThumbnailPage& page = pages.thumbnailPages.emplace_back();
        Place(page, int(pages.thumbnailPages.size()), *thumbnailOutput, u"pages/thumbnail/thumbnailpage%1.html"_s);
        page.firstImage = first;
        page.imageCount = std::min(onPage, count - first);
    }
    pages.areLinked = true;
    return pages;
}

QByteArray WriteGeneratorDocument(
    const CStyle& style, const CSettings& settings, const AlbumPages& pages, const AlbumLogos& logos)
{
    return CDocumentWriter(style, settings, pages).Write(logos);
}

QString ToLink(const QString& name)
{
    return QString::fromLatin1(QByteArray::fromStdString(ToFileBytes(name)).toPercentEncoding());
}

} // namespace album
