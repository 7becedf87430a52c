#include "Products/Mirell/View/CViewerStatus.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Metadata/Fields.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/PImage/Pixels/PictureDraw.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/ImageDescription.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Controls/CRatingCtrl.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/StatusFacts.h"
#include "Products/Mirell/SubModes/IViewerHost.h"

#include <QGuiApplication>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int RestsMs = 100; // a held key would otherwise read every file it passes
constexpr qsizetype LongestCaption = 60;

QString DescribeSize(const IDirEntry& entry, LoadMode mode)
{
    const auto size = entry.GetFileSize(mode);
    return size ? FormatByteSize(uint64_t(*size)) : QString();
}

// The first of these fields that has a value.
QString ReadField(const IDirEntry& entry, std::initializer_list<METADATA_TAG> tags)
{
    for (const METADATA_TAG tag : tags) {
        MetadataValue value;
        QString text;
        if (entry.GetMetadata(tag, value) && value.FormatForDisplay(text) && !text.isEmpty())
            return text;
    }
    return {};
}

// "1/250 s, f/8, ISO 100, 24 mm"
QString DescribeExposure(const IDirEntry& entry)
{
    QString iso = ReadField(entry, {MDSF_EXIF_ISOSPEEDRATINGS, 212, 252, 318, 341}); // then the makers' own
    if (iso.compare(u"Unknown"_s, Qt::CaseInsensitive) == 0)
        iso.clear();
    if (!iso.isEmpty() && !iso.startsWith(u"ISO"_s, Qt::CaseInsensitive))
        iso.prepend(u"ISO "_s);
    QStringList values{ReadField(entry, {MDSF_EXIF_EXPOSURETIME}), ReadField(entry, {MDSF_EXIF_FNUMBER}), iso,
        ReadField(entry, {MDSF_EXIF_FOCALLENGTHIN35MMFILM, MDSF_EXIF_FOCALLENGTH})};
    values.removeAll(QString());
    return values.join(u", "_s);
}

} // namespace

QString GetNameMark(const IDirEntry& entry, COptions& options)
{
    if (entry.IsDeveloped())
        return u"*"_s;
    return entry.IsRaw() && options.Get<CDisplayOptions>()->useRAWEmbeddedPreview ? u"^"_s : QString();
}

CViewerStatus::CViewerStatus(IViewerHost& host, CImageViewWnd& view)
    : QObject(&view)
    , m_frame(*host.GetFrameWnd())
    , m_view(view)
    , m_marks(new CRatingCtrl)
{
    m_marks->setFocusPolicy(Qt::NoFocus); // the keys for it work on the picture
    host.AddStatusControl(m_marks, ViewerLayout::View);
    connect(m_marks, &CRatingCtrl::RatingChanged, this,
        [this](int stars) { m_frame.OnCmdMsg(Cmd::RateNone + stars, nullptr); });
    connect(m_marks, &CRatingCtrl::LabelChanged, this,
        [this](int label) { m_frame.OnCmdMsg(Cmd::LabelNone + label, nullptr); });
    connect(&view, &CImageViewWnd::PointerMoved, this, [this](QPointF position) {
        const bool asks = QGuiApplication::keyboardModifiers() == Qt::ShiftModifier;
        if (std::exchange(m_pointer, asks ? std::optional(position) : std::nullopt) || asks)
            Update();
    });
    m_rests.setSingleShot(true);
    m_rests.callOnTimeout(this, &CViewerStatus::Read);
}

CViewerStatus::~CViewerStatus()
{
    m_port.Close();
}

void CViewerStatus::SetActive(bool isActive)
{
    if (!isActive)
        Show({});
    m_isActive = isActive;
    m_frame.StatusBar()->SetFacts({});
}

void CViewerStatus::Show(Place place)
{
    if (!m_isActive)
        return;
    const bool isOther = place.entry != m_place.entry;
    m_place = std::move(place);
    if (isOther) {
        m_threads.QuitAll(false);
        m_details = {};
        if (const DirEntryRefCountPtr& entry = m_place.entry) { // as far as it is known without asking
            m_details.size = DescribeSize(*entry, LoadMode::Loaded);
            m_details.rating = entry->GetRating();
            m_details.label = CColorLabelMapper::GetLabelNumber(entry->GetLabel());
        }
        m_rests.start(RestsMs);
    }
    Update();
}

void CViewerStatus::Reread()
{
    m_rests.start(0);
}

void CViewerStatus::Read()
{
    m_threads.QuitAll(false);
    if (!m_place.entry)
        return;
    const auto date = StatusDate(m_frame.GetOptions()->Get<CBrowserOptions>()->statusbarDateType.Get());
    m_threads.Start(
        u"Picture facts"_s, [this, port = m_port, entry = m_place.entry, date](CThreadStore::CQuitThread& quit) {
            if (!WaitForDisk(entry->GetPath(), quit.GetStopToken()))
                return;
            constexpr LoadMode mode = LoadMode::CatalogOrFile;
            static_cast<void>(entry->IsTagged(LoadMode::Catalog));    // for the state of its button
            static_cast<void>(entry->IsDeveloped(LoadMode::Catalog)); // for the mark behind its name
            Details details{DescribeSize(*entry, mode), DescribeDate(*entry, date), DescribeExposure(*entry),
                entry->GetCaption(mode).simplified(), entry->GetRating(mode)};
            port.Post([this, details, label = entry->GetLabel(mode), stop = quit.GetStopToken()] {
                if (stop.stop_requested())
                    return;
                m_details = details;
                m_details.label = CColorLabelMapper::GetLabelNumber(label);
                Update();
                m_frame.Actions().ScheduleUpdate();
            });
        });
}

// "6000 × 4000, 24 bit, JPG"
QString CViewerStatus::DescribePicture() const
{
    const ViewPage& page = m_view.GetPage();
    if (page.nativeSize.isEmpty() || page.pageCount == 0 || page.formatId == FormatId("SND"))
        return {};
    QString text = Str(122811, "%1 × %2, %3 bit, %4")
                       .arg(page.nativeSize.width())
                       .arg(page.nativeSize.height())
                       .arg(page.bitsPerPixel)
                       .arg(FormatIdToText(page.formatId));
    if (page.pageCount > 1)
        text += u", "_s
            + (page.isAnimated ? Str(1088, "Pages: %1").arg(page.pageCount)
                               : Str(1089, "Page %1 of %2").arg(page.page + 1).arg(page.pageCount));
    return text;
}

// The size of the selection, else the pixel that is asked for.
QString CViewerStatus::DescribePointer() const
{
    if (const QRect& selection = m_view.GetSelection(); !selection.isEmpty())
        return Str(122805, "Selection: %1 × %2").arg(selection.width()).arg(selection.height());
    if (!m_pointer || !m_view.GetPage().HasPixels())
        return {};
    const QPointF point = m_view.ToPicture(*m_pointer);
    const QPoint pixel(int(std::floor(point.x())), int(std::floor(point.y())));
    if (!QRect({}, m_view.GetPage().nativeSize).contains(pixel))
        return {};
    const QColor colour = m_view.DrawPart(point, m_view.GetZoom(), {1, 1}, Enlarging::Squares).pixelColor(0, 0);
    return Str(122812, "(%1, %2) RGB: %3, %4, %5")
        .arg(pixel.x())
        .arg(pixel.y())
        .arg(colour.red())
        .arg(colour.green())
        .arg(colour.blue());
}

QString CViewerStatus::DescribeDecoding() const
{
    const ViewPage& page = m_view.GetPage();
    if (!page.isComplete) {
        const auto area = [](QSize size) { return double(size.width()) * size.height(); };
        const int percent = page.HasPixels() ? int(100 * area(page.decoded.size()) / area(page.dib->GetSize())) : 0;
        return percent > 0 && percent < 100 ? u"%1 %2%"_s.arg(Str(21210, "Opening…")).arg(percent)
                                            : Str(21210, "Opening…");
    }
    const QSize largest = LimitPixels(page.nativeSize, MaxShownPixels);
    if (largest != page.nativeSize && m_view.GetPictureRect().width() > largest.width())
        return Str(122813, "Very large: shown with %1% of its resolution")
            .arg(100 * largest.width() / page.nativeSize.width());
    if (page.decodeMs == 0)
        return {};
    return Str(956, "Opened in %1 s").arg(QLocale().toString(double(page.decodeMs) / 1000, 'f', 2));
}

void CViewerStatus::Update()
{
    if (!m_isActive)
        return;
    const DirEntryRefCountPtr& entry = m_place.entry;
    m_marks->setEnabled(!entry.IsEmpty());
    m_marks->SetRating(m_details.rating);
    m_marks->SetLabel(std::max(m_details.label, 0));
    if (!entry)
        return m_frame.StatusBar()->SetFacts({Str(957, "No pictures")});
    const QString pointer = DescribePointer();
    const QString& caption = m_details.caption;
    QStringList facts{u"%1/%2"_s.arg(m_place.index + 1).arg(m_place.count),
        (m_place.showsFullPath ? entry->GetDisplayPath() : entry->GetDisplayName())
            + GetNameMark(*entry, *m_frame.GetOptions()),
        m_details.size, DescribePicture(), m_details.date, m_details.exposure,
        u"%1%2%"_s.arg(m_place.isLocked ? u"*"_s : QString()).arg(std::lround(m_view.GetZoom() * 100)),
        pointer.isEmpty() ? DescribeDecoding() : pointer,
        caption.size() > LongestCaption ? caption.left(LongestCaption - 1) + u'…' : caption};
    facts.removeAll(QString());
    m_frame.StatusBar()->SetFacts(facts);
}
