#include "Common/Pdf/PDFExport.h"

#include "Common/Platform/CFileReplacement.h"

#include <QDateTime>

#include <algorithm>
#include <array>
#include <random>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QByteArray Reference(int object)
{
    return QByteArray::number(object) + " 0 R";
}

QByteArray Lines(std::initializer_list<QByteArray> lines)
{
    QByteArray text;
    for (const QByteArray& line : lines)
        text += line + "\r\n";
    return text;
}

// Objects may come in any order; each number from 1 on has one. The first failure is the answer of all that follow.
class CPdfFile {
public:
    explicit CPdfFile(const QString& path)
        : m_file(path, CFileReplacement::Links::Replace)
        , m_result(m_file.Open())
    {
        // Bytes above 127 tell other programs that this is no text.
        Write("%PDF-1.4\r\n%\x82\x96\x99\xA1\x8E\x9A\r\n\r\n");
    }

    void Add(int object, const QByteArray& facts, const QByteArray& stream = {})
    {
        Begin(object, facts);
        Write(stream + "endobj\r\n\r\n");
    }

    void AddJpeg(int object, const QByteArray& facts, const QString& path)
    {
        constexpr qint64 Block = 1 << 20;
        QFile jpeg(path);
        if (!m_result)
            return;
        if (!jpeg.open(QIODevice::ReadOnly))
            return Fail(jpeg);
        const qint64 length = jpeg.size();
        Begin(object, facts + Lines({"/Length " + QByteArray::number(length)}));
        Write("stream\r\n");
        for (qint64 left = length; left > 0 && m_result;) {
            const QByteArray bytes = jpeg.read(std::min(left, Block));
            if (bytes.isEmpty())
                return Fail(jpeg);
            Write(bytes);
            left -= bytes.size();
        }
        Write("\r\nendstream\r\nendobj\r\n\r\n");
    }

    Result<> Finish(int info, int catalog)
    {
        const QByteArray start = QByteArray::number(m_length),
                         count = QByteArray::number(qulonglong(m_places.size() + 1));
        QByteArray end = Lines({"xref", "0 " + count, "0000000000 65535 f"});
        for (const int64_t place : m_places)
            end += QByteArray::number(place).rightJustified(s_placeDigits, '0') + " 00000 n\r\n";
        Write(end
            + Lines(
                {"trailer", "<</Size " + count + " /Info " + Reference(info) + " /Root " + Reference(catalog) + ">>",
                    "startxref", start, "%%EOF"}));
        return m_result ? m_file.Commit() : m_result;
    }

    void Cancel() { m_result = Failure("cancelled", ECANCELED); }
    [[nodiscard]] bool IsWritten() const { return bool(m_result); }

private:
    static constexpr int s_placeDigits = 10;

    void Begin(int object, const QByteArray& facts)
    {
        constexpr int64_t LastPlace = 9'999'999'999;
        if (m_length > LastPlace && m_result)
            m_result = Failure("a PDF document can't be that large", EFBIG);
        m_places.resize(std::max(m_places.size(), size_t(object)));
        m_places[size_t(object) - 1] = m_length;
        Write(QByteArray::number(object) + " 0 obj\r\n<<\r\n" + facts + ">>\r\n");
    }
    void Write(const QByteArray& bytes)
    {
        if (m_result)
            m_result = m_file.Write(bytes);
        m_length += bytes.size();
    }
    void Fail(const QFile& file)
    {
        m_result = Failure((file.fileName() + u": "_s + file.errorString()).toStdString(), EIO);
    }

    CFileReplacement m_file;
    Result<> m_result;
    int64_t m_length = 0;
    std::vector<int64_t> m_places; // of the objects
};

QByteArray InfoOf(const QByteArray& title)
{
    return Lines(
        {"/Creator (Mirell)", "/Producer ()", "/Title (" + title + ")", "/Author  ()", "/Subject ()", "/Keywords ()",
            "/CreationDate (D:" + QDateTime::currentDateTime().toString(u"yyyyMMddHHmmss").toLatin1() + ")"});
}

QByteArray StreamOf(const QByteArray& text)
{
    return "stream\r\n" + text + "endstream\r\n";
}

// Each slide is three objects from `first` on: what is drawn on the page, the page, and its picture.
QByteArray ListPages(size_t count, int first)
{
    QByteArray pages;
    for (size_t i = 0; i < count; ++i)
        pages += Reference(first + int(i) * 3 + 1) + ' ';
    return Lines({"/Type /Pages", "/Count " + QByteArray::number(qulonglong(count)), "/Kids [" + pages + "]",
        "/Resources <</ProcSet [/PDF /ImageC]>>"});
}

void AddPages(CPdfFile& file, const std::vector<PDFSlide>& slides, int list, int first, const Progress& progress,
    const std::function<QByteArray(const PDFSlide&)>& show = {})
{
    constexpr std::array colours{"/DeviceRGB", "/DeviceGray", "/DeviceCMYK"};
    constexpr double LongestSide = 14'400; // viewers show no larger page
    for (size_t i = 0; i < slides.size() && file.IsWritten(); ++i) {
        const PDFSlide& slide = slides[i];
        const int content = first + int(i) * 3, page = content + 1, picture = content + 2;
        const double scale = std::min(LongestSide / std::max(slide.width, slide.height), 1.0);
        const QByteArray width = QByteArray::number(std::max(qRound(slide.width * scale), 1)),
                         height = QByteArray::number(std::max(qRound(slide.height * scale), 1)),
                         name = "/Image" + QByteArray::number(picture) + '0';
        const QByteArray drawing = Lines({"q", width + " 0  0 " + height + " 0 0 cm", name + " Do", "Q"});
        file.Add(content, Lines({"/Length " + QByteArray::number(drawing.size() - 2)}), StreamOf(drawing));
        file.Add(page,
            Lines({"/Type /Page", "/Parent " + Reference(list), "/Contents " + Reference(content),
                "/MediaBox [0 0 " + width + ' ' + height + ']',
                "/Resources <</ProcSet [/PDF /ImageC] /XObject <<" + name + ' ' + Reference(picture) + ">>>>"})
                + (show ? show(slide) : QByteArray()));
        file.AddJpeg(picture,
            Lines({"/Type /XObject", "/Subtype /Image", "/Name " + name, "/Width " + QByteArray::number(slide.width),
                "/Height " + QByteArray::number(slide.height), "/BitsPerComponent 8",
                QByteArray("/ColorSpace ") + colours[size_t(slide.colours)], "/Filter [/DCTDecode]"}),
            slide.path);
        if (progress && !progress(int(i) + 1, int(slides.size())))
            file.Cancel();
    }
}

Result<> Check(const std::vector<PDFSlide>& slides)
{
    const auto isEmpty = [](const PDFSlide& slide) { return slide.width <= 0 || slide.height <= 0; };
    return slides.empty() || std::ranges::any_of(slides, isEmpty) ? Failure("a picture has no pixels", EINVAL)
                                                                  : Result<>();
}

// What the viewer does on its own is put aside while the show runs.
struct Setting {
    const char *kept, *name;
};
constexpr Setting s_settings[]{{"bc", "backgroundColor"}, {"pt", "usePageTiming"}, {"us", "useTimer"},
    {"ee", "escapeExit"}, {"lp", "loop"}, {"ut", "useTimer"}, {"sc", "cursor"}};

QByteArray OpenScript(const PDFSlideExport& show)
{
    const auto part
        = [&](int shift) { return QByteArray::number((uint32_t(show.background) >> shift & 255) / 255.0, 'g', 6); };
    const auto yesNo = [](bool is) { return QByteArray(is ? "true;" : "false;"); };
    QByteArray script;
    for (const Setting& setting : s_settings)
        script += Lines({QByteArray("global.orv_") + setting.kept + " = app.fs." + setting.name + ';'});
    return script
        + Lines({"app.fs.usePageTiming = true;", "app.fs.escapeExit = true;", "app.fs.cursor = cursor.visible;",
            "app.fs.useTimer = " + yesNo(!show.manual),
            "app.fs.backgroundColor = [\"RGB\", " + part(0) + ", " + part(8) + ", " + part(16) + "];",
            "app.fs.loop = " + yesNo(show.loop)});
}

QByteArray CloseScript()
{
    QByteArray script;
    for (const Setting& setting : s_settings)
        script += Lines({QByteArray("app.fs.") + setting.name + " = global.orv_" + setting.kept + ';'});
    return script;
}

} // namespace

Result<> PDFImageExport::Export(const QString& path, const Progress& progress)
{
    enum Object { Info = 1, Catalog, Pages, FirstPage };
    if (const Result<> checked = Check(m_slides); !checked)
        return checked;
    CPdfFile file(path);
    file.Add(Info, InfoOf("Mirell PDF Image."));
    file.Add(Catalog,
        Lines({"/Type /Catalog", "/Pages " + Reference(Pages), "/PageLayout /SinglePage"})
            + (fullScreen ? Lines({"/PageMode /FullScreen"}) : QByteArray()));
    file.Add(Pages, ListPages(m_slides.size(), FirstPage));
    AddPages(file, m_slides, Pages, FirstPage, progress);
    return file.Finish(Info, Catalog);
}

void PDFSlideExport::SetOrder(int order)
{
    if (order >= AsAdded && order <= Random)
        m_order = Order(order);
}

Result<> PDFSlideExport::Export(const QString& path, const Progress& progress)
{
    enum Object { Info = 1, OpenEvent, CloseEvent, Catalog, Pages, FirstPage };
    if (const Result<> checked = Check(m_slides); !checked)
        return checked;
    if (m_order == Reversed)
        std::ranges::reverse(m_slides);
    else if (m_order == Random)
        std::ranges::shuffle(m_slides, std::mt19937(std::random_device()()));

    CPdfFile file(path);
    file.Add(Info, InfoOf("Mirell PDF Slide Show."));
    const auto run = [](int object) { return "<</Type /Action /S /JavaScript /JS " + Reference(object) + " >> "; };
    file.Add(Catalog,
        Lines({"/Type /Catalog", "/Pages " + Reference(Pages), "/PageLayout /SinglePage", "/PageMode /FullScreen",
            "/OpenAction " + run(OpenEvent),
            "/AA <</WC <</Type /Action /S /JavaScript /JS " + Reference(CloseEvent) + ">> >>"}));
    file.Add(Pages, ListPages(m_slides.size(), FirstPage));
    for (const auto& [object, script] : {std::pair(OpenEvent, OpenScript(*this)), std::pair(CloseEvent, CloseScript())})
        file.Add(object, Lines({"/Length " + QByteArray::number(script.size())}), StreamOf(script));
    AddPages(file, m_slides, Pages, FirstPage, progress, [this](const PDFSlide& slide) {
        constexpr std::array styles{"", "Split", "Blinds", "Box", "Wipe", "Dissolve", "Glitter", "R"};
        if (slide.transition == PDFTransition::None || slide.transitionSeconds < 1)
            return QByteArray();
        const QByteArray transition = QByteArray("/Trans <</Type /Trans /S /") + styles[size_t(slide.transition)]
            + " /D " + QByteArray::number(slide.transitionSeconds) + " /Dm /H /Di 0>>";
        return manual || slide.displaySeconds < 0
            ? Lines({transition})
            : Lines({transition, "/Dur " + QByteArray::number(slide.displaySeconds)});
    });
    return file.Finish(Info, Catalog);
}

} // namespace orv
