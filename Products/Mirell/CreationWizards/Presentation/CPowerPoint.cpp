#include "Products/Mirell/CreationWizards/Presentation/CPowerPoint.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Platform/FileName.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/Image.h"
#include "Common/ThemeLib/Wizard/CPathAnalyzer.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CreationWizards/Frame/CUnfinishedFiles.h"
#include "Products/Mirell/CreationWizards/Frame/PageFiles.h"
#include "Products/Mirell/CreationWizards/Presentation/CPresentationFile.h"
#include "Products/Mirell/Print/Documents/OfficeDocuments.h"
#include "Products/Mirell/Print/Pages/CPrintImage.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr double s_lineHeight = 1.2; // of its letters' size

// A slide's text while it is written, in the lengths of such files.
class CSlideText {
public:
    [[nodiscard]] static QString MakeRoot(const QString& name, const QString& shapes, const QString& behind = {})
    {
        return u"<p:%1 xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\""
               " xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\""
               " xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"><p:cSld><p:spTree>"
               "<p:nvGrpSpPr><p:cNvPr id=\"1\" name=\"\"/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>"_s.arg(
                   name)
            + shapes + u"</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>"_s + behind + u"</p:"_s
            + name + u'>';
    }

    // `holder`: the place of the master that it fills; without one it is a text box.
    void AddText(
        const QString& name, const QString& holder, const QRectF& place, const SlideText& style, const QString& text)
    {
        m_shapes += u"<p:sp><p:nvSpPr>"_s + Name(name)
            + (holder.isEmpty() ? u"<p:cNvSpPr txBox=\"1\"/><p:nvPr/></p:nvSpPr>"_s
                                : u"<p:cNvSpPr><a:spLocks noGrp=\"1\"/></p:cNvSpPr><p:nvPr><p:ph "_s + holder
                        + u"/></p:nvPr></p:nvSpPr>"_s)
            + u"<p:spPr>"_s + (place.isEmpty() ? QString() : Frame(place))
            + (style.hasBox ? Fill(style.boxColour) : QString()) + u"</p:spPr><p:txBody><a:bodyPr wrap=\"square\""_s
            + (place.isEmpty()
                    ? u"/>"_s
                    : u" lIns=\"0\" tIns=\"0\" rIns=\"0\" bIns=\"0\" anchor=\"t\"><a:normAutofit/></a:bodyPr>"_s)
            + u"<a:lstStyle/>"_s + Paragraphs(style, text) + u"</p:txBody></p:sp>"_s;
    }
    void AddPicture(const QString& name, const QString& relation, const QRectF& place)
    {
        m_shapes += u"<p:pic><p:nvPicPr>"_s + Name(name)
            + u"<p:cNvPicPr><a:picLocks noChangeAspect=\"1\"/></p:cNvPicPr><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:"_s
            + relation + u"/><a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr>"_s + Frame(place)
            + u"</p:spPr></p:pic>"_s;
    }
    void AddSlideImage() // on its page of notes
    {
        m_shapes += u"<p:sp><p:nvSpPr>"_s + Name(u"Slide"_s)
            + u"<p:cNvSpPr><a:spLocks noGrp=\"1\" noRot=\"1\" noChangeAspect=\"1\"/></p:cNvSpPr><p:nvPr>"
              "<p:ph type=\"sldImg\"/></p:nvPr></p:nvSpPr><p:spPr/></p:sp>"_s;
    }
    [[nodiscard]] const QString& GetShapes() const { return m_shapes; }

private:
    QString Name(const QString& name)
    {
        return u"<p:cNvPr id=\"%1\" name=\"%2\"/>"_s.arg(++m_lastId).arg(EscapeXml(name));
    }
    static QString Frame(const QRectF& place)
    {
        constexpr double unitsPerPoint = 12700;
        const auto units = [](double points) { return QString::number(qRound64(points * unitsPerPoint)); };
        return u"<a:xfrm><a:off x=\"%1\" y=\"%2\"/><a:ext cx=\"%3\" cy=\"%4\"/></a:xfrm><a:prstGeom prst=\"rect\"><a:avLst/></a:prstGeom>"_s
            .arg(units(place.x()), units(place.y()), units(place.width()), units(place.height()));
    }
    static QString Fill(const QColor& colour)
    {
        return u"<a:solidFill><a:srgbClr val=\"%1\"/></a:solidFill>"_s.arg(colour.name().mid(1).toUpper());
    }
    static QString Paragraphs(const SlideText& style, const QString& text)
    {
        constexpr std::array aligns{"l", "ctr", "r"};
        constexpr int partsOfPoint = 100;
        const QFont& font = style.font;
        const QString how
            = u" sz=\"%1\" b=\"%2\" i=\"%3\" u=\"%4\">%5<a:latin typeface=\"%6\"/>"_s
                  .arg(qRound(font.pointSizeF() * partsOfPoint))
                  .arg(int(font.bold()))
                  .arg(int(font.italic()))
                  .arg(font.underline() ? u"sng"_s : u"none"_s, Fill(style.colour), EscapeXml(font.family()));
        QString paragraphs;
        for (const QString& line : text.split(u'\n'))
            paragraphs += u"<a:p><a:pPr algn=\"%1\"/>"_s.arg(QLatin1StringView(aligns[size_t(style.align)]))
                + (line.isEmpty() ? u"<a:endParaRPr"_s + how + u"</a:endParaRPr>"_s
                                  : u"<a:r><a:rPr"_s + how + u"</a:rPr><a:t>"_s + EscapeXml(line) + u"</a:t></a:r>"_s)
                + u"</a:p>"_s;
        return paragraphs;
    }

    QString m_shapes;
    int m_lastId = 1;
};

// Office programs show it as it lies there: of a kind that they know, and upright.
std::optional<QSize> GetSizeForLink(const IDirEntry& entry)
{
    const std::shared_ptr<Image> image = entry.GetImage();
    int degrees = 0;
    bool isMirrored = false;
    constexpr int inks = 4;
    if (!image || !image->CanOpen() || !entry.IsFile()
        || (image->GetFormatID() == FormatId("JPG") && CountJpegChannels(entry.GetPath()) == inks)
        || (image->GetFormatID() != FormatId("JPG") && image->GetFormatID() != FormatId("PNG"))
        || (image->GetRotation(degrees, isMirrored) && (degrees || isMirrored)))
        return {};
    return QSize(image->GetNativeWidth(), image->GetNativeHeight());
}

// On a slide: its size, and what shows it. Neither: it can't be read.
struct SlidePicture {
    QSize size;
    CPresentationFile::Relation relation;
};

// The file that the slides are added to.
Result<> Begin(
    CPresentationFile& file, const CPowerPoint& order, const QString& folder, const CPowerPoint::Progress& progress)
{
    if (order.base.isEmpty()) {
        if (const Result<> created = file.CreatePlain(); !created)
            return tl::unexpected(ExplainTemporaryFolder(created.error().code));
        return {};
    }
    if (file.CopyFrom(order.base))
        return {};
    const Result<QString> converted
        = ConvertDocument(order.base, u"pptx"_s, folder, [&progress] { return progress(CPowerPoint::Pictures, 0); });
    if (!converted)
        return tl::unexpected(converted.error());
    if (!file.CopyFrom(*converted))
        return Failure(
            Str(266032, "“%1” isn't a presentation, or it is damaged.").arg(ToDisplayName(order.base)).toStdString());
    return {};
}

// Of each picture of the order. Those that are linked stay where they are; of the others a copy goes into the file.
Result<std::vector<SlidePicture>> AddPictures(CPresentationFile& file, const CPowerPoint& order,
    const CTemporaryFolder& folder, const CPowerPoint::Progress& progress)
{
    constexpr QSize mostPixels(2560, 1920);
    std::vector<SlidePicture> shown(size_t(order.pictures.GetCount()));
    std::vector<size_t> stored;
    PageFilesOrder copies{.folder = folder,
        .box = QSize(mostPixels.width() / order.layout.columns, mostPixels.height() / order.layout.rows),
        .allPages = false,
        .skips = true};
    for (size_t i = 0; i < shown.size(); ++i) {
        const DirEntryRefCountPtr entry = order.pictures[int(i)];
        if (const std::optional<QSize> size = order.linksToFiles ? GetSizeForLink(*entry) : std::nullopt) {
            const QByteArray bytes = QByteArray::fromStdString(ToFileBytes(entry->GetPath()));
            shown[i] = {*size, {u"image"_s, u"file://"_s + QString::fromLatin1(bytes.toPercentEncoding("/")), true}};
        } else {
            stored.push_back(i);
            copies.pictures.Add(entry);
        }
    }
    const Result<std::vector<PageFile>> files = MakePageFiles(
        copies, [&progress](int done, int total) { return progress(CPowerPoint::Pictures, double(done) / total); });
    if (!files)
        return tl::unexpected(files.error());
    for (const PageFile& page : *files)
        if (!page.path.isEmpty())
            shown[stored[size_t(page.picture)]] = {page.size, {u"image"_s, file.AddPicture(page.path)}};
    return shown;
}

// With as many pictures, from the first one on, as there are places for.
void AddSlide(CPresentationFile& file, const CPowerPoint& order, const SlidePlaces& places,
    const std::vector<SlidePicture>& shown, size_t first)
{
    CSlideText slide;
    std::vector<CPresentationFile::Relation> relations;
    const auto textOf = [&order](const SlideText& style, size_t picture) {
        return ExpandFieldPlaceholders(style.text, *order.pictures[int(picture)]);
    };
    const SlideText heading = order.GetTitle();
    if (heading.isOn)
        slide.AddText(u"Title"_s, u"type=\"title\""_s, places.title, heading, textOf(heading, first));
    for (size_t i = first; i < std::min(first + places.cells.size(), shown.size()); ++i) {
        const SlidePlaces::Cell& cell = places.cells[i - first];
        if (shown[i].size.isEmpty())
            continue; // its place stays free
        relations.push_back(shown[i].relation);
        slide.AddPicture(order.pictures[int(i)]->GetDisplayName(),
            (shown[i].relation.isOutside ? u"link=\"rId%1\""_s : u"embed=\"rId%1\""_s).arg(relations.size() + 1),
            FitPicture(shown[i].size, cell.picture));
        if (order.caption.isOn)
            slide.AddText(u"Caption"_s, {}, cell.caption, order.caption, textOf(order.caption, i));
    }
    QString notesPage;
    if (const QString text = order.layout.GetCount() == 1 && order.notes.isOn ? textOf(order.notes, first) : QString();
        !text.isEmpty()) {
        CSlideText page;
        page.AddSlideImage();
        page.AddText(u"Notes"_s, u"type=\"body\" idx=\"1\""_s, {}, order.notes, text);
        notesPage = CSlideText::MakeRoot(u"notes"_s, page.GetShapes());
    }
    file.AddSlide(
        CSlideText::MakeRoot(u"sld"_s, slide.GetShapes(), CPresentationFile::GetTransition(order.slideSeconds)),
        heading.isOn ? CPresentationFile::Layout::Title : CPresentationFile::Layout::Blank, relations, notesPage);
}

} // namespace

SlidePlaces CPowerPoint::GetPlaces(QSizeF slide) const
{
    const auto height = [](const SlideText& text) { return text.isOn ? text.font.pointSizeF() * s_lineHeight : 0; };
    return PlaceOnSlide(slide, layout, height(GetTitle()), height(caption));
}

Result<QStringList> CPowerPoint::Build(const Progress& progress) const
{
    const CTemporaryFolder folder;
    if (folder.GetPath().isEmpty())
        return tl::unexpected(ExplainTemporaryFolder(folder.GetError()));
    CPresentationFile file(folder.GetPath());
    if (const Result<> begun = Begin(file, *this, folder.GetPath(), progress); !begun)
        return tl::unexpected(begun.error());
    const Result<std::vector<SlidePicture>> shown = AddPictures(file, *this, folder, progress);
    if (!shown)
        return tl::unexpected(shown.error());
    const CCatalogAnswers answers;
    const SlidePlaces places = GetPlaces(file.GetSlideSize());
    for (size_t first = 0; first < shown->size(); first += places.cells.size())
        if (AddSlide(file, *this, places, *shown, first); !answers.AreComplete())
            return Failure(Str(169100, "The catalog can't be read at the moment.").toStdString());

    const CPathAnalyzer place(output);
    const auto fail = [&place](const Error& error) { return Failure(place.Explain(error).toStdString(), error.code); };
    CUnfinishedFiles unfinished;
    const Result<QString> path = unfinished.Begin(output);
    if (!path)
        return fail(path.error());
    const Result<> written
        = file.Write(*path, comesLast, slideSeconds, [&progress](double part) { return progress(File, part); });
    if (!written)
        return fail(written.error());
    if (const Result<> finished = unfinished.Finish(); !finished)
        return fail(finished.error());
    QStringList leftOut;
    for (size_t i = 0; i < shown->size(); ++i)
        if ((*shown)[i].size.isEmpty())
            leftOut.append(ToDisplayName(pictures[int(i)]->GetPath()));
    return leftOut;
}
