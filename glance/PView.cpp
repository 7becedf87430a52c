#include "glance/PView.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"

#include <QGestureEvent>
#include <QMouseEvent>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr size_t ReadAheadBytes = 32 << 20;
constexpr double PinchStep = 1.3;

// In percent.
constexpr int s_zoomSteps[]{
    5, 10, 15, 20, 30, 50, 70, 100, 150, 200, 300, 500, 700, 1000, 1500, 2000, 3000, 5000, 7000, 10000};

} // namespace

PView::PView(const GlancerSettings& settings, QWidget* parent)
    : CImageViewWnd(parent)
    , m_settings(settings)
    , m_readAhead(m_port, ReadAheadBytes)
{
    connect(&m_list, &CFEntryTable::Listed, this, &PView::OnListed);
    connect(&m_list, &CFEntryTable::FileChanged, this, &PView::OnFileChanged);
    connect(this, &ImageView::PageChanged, this, &PView::ShowState);
    connect(this, &ImageView::GeometryChanged, this, &PView::StatusChanged);
    connect(this, &CImageViewWnd::Stepped, this, &PView::Step);
    connect(this, &CImageViewWnd::PageStepped, this, [this](int direction) { GoToPage(GetPage().page + direction); });
    connect(this, &CImageViewWnd::ZoomStepped, this, [this](int direction, QPointF at) { ZoomStep(direction, at); });
    setAccessibleName(Str(171, "Picture"));
    grabGesture(Qt::PinchGesture);
    ApplySettings();
    m_volumes.Start([this, port = m_port](const auto&, const std::vector<Volume>& removed) {
        for (const Volume& volume : removed)
            port.Post([this, volume] { OnVolumeRemoved(volume.mountPoint); });
    });
}

PView::~PView()
{
    qDeleteAll(findChildren<CFileOperation*>()); // they hold entries of the list
    m_port.Close();
}

void PView::ApplySettings()
{
    auto colours = std::make_unique<CColorMgtOptions>(QString::fromUtf16(ApplicationKeyPath));
    colours->Load();
    SetColorManager(std::make_shared<CMultiMonitorColorManager>(LockedRefPtr(std::move(colours))));
    SetClickZoom(false);
    SetAnimating(!m_settings.disableAnimation);
    SetUseRawPreview(m_settings.useEmbeddedPreview);
    SetGamma(m_settings.GetGamma());
    SetSharpening(GlancerSettings::IsSharpening());
    SetBackground(m_settings.useThemeBackground ? QColor() : ToQColor(m_settings.background));
    SetUsualZoom(m_settings.OpensFitted() ? ZoomMode::FitWindow : ZoomMode::ActualSize);
}

// ---- Which picture

void PView::Open(const QString& path, std::shared_ptr<Image> image)
{
    m_readAhead.Clear();
    m_waitingSteps.clear();
    m_list.Open(path);
    Show({GetEntry(), image ? std::move(image) : OpenImageShared(path), {}});
}

void PView::Close()
{
    m_readAhead.Clear();
    m_waitingSteps.clear();
    m_list.Close();
    SetImage({});
}

void PView::CloseWithMessage(const QString& text, const QString& title)
{
    Close();
    MirellMessageBox(this, text, MessageButtons::Ok, MessageIcon::Information, {.title = title});
    Q_EMIT Emptied();
}

bool PView::CanStep(int direction) const
{
    return GetEntry() && (!m_list.IsListed() || m_list.GetAt(m_list.GetIndexAfter(direction)));
}

void PView::WhenListed(std::function<void()> step)
{
    if (m_list.IsListed())
        step();
    else
        m_waitingSteps.push_back(std::move(step));
}

void PView::Step(int direction)
{
    m_direction = direction;
    WhenListed([this, direction] { NavigateTo(m_list.GetIndexAfter(direction)); });
}

void PView::StepRound(int direction)
{
    WhenListed([this, direction] {
        CanStep(direction) ? Step(direction) : GoToEnd(-direction);
        m_direction = direction;
    });
}

void PView::GoToEnd(int direction)
{
    m_direction = -direction; // from there is only one way
    WhenListed([this, direction] { NavigateTo(direction < 0 ? 0 : m_list.GetCount() - 1); });
}

void PView::NavigateTo(int index)
{
    const DirEntryRefCountPtr entry = m_list.GetAt(index);
    if (!entry || entry == GetEntry() || !ConfirmLeaveImage())
        return;
    if (m_list.GetAt(index) != entry) // the folder has changed while the person was asked
        index = m_list.Find(entry);
    if (index < 0)
        return;
    if (HasFile())
        m_readAhead.Keep({GetEntry(), GetImage(), GetPage()});
    m_list.SetCurrent(index);
    if (auto ready = m_readAhead.Take(entry))
        return Show(std::move(*ready));
    EarlyPage begun = m_readAhead.TakeUnfinished(entry);
    const auto image = begun.image ? begun.image : OpenImageShared(entry->GetPath());
    Expect(std::move(begun));
    Show({entry, image, {}});
}

void PView::Show(CReadAhead::Picture ready)
{
    SetZoomModeForNext(m_usualZoom);
    SetImage(std::move(ready.image), ready.page);
    m_threads.Start(u"File facts"_s, [this, port = m_port, entry = ready.entry](auto&) {
        const bool exists = entry->Exists(true);
        port.Post([this, exists] { exists ? StatusChanged() : m_list.RefreshFolder(); });
    });
}

void PView::ShowState()
{
    const ViewPage& page = GetPage();
    const bool isDamaged = page.isComplete && (page.error != 0 || !page.HasPixels());
    SetMessage(!GetEntry()             ? QString()
            : !HasFile()               ? Str(146, "“%1” doesn't exist any more.").arg(GetEntry()->GetDisplayName())
            : !isDamaged               ? QString()
            : page.HasPixels()         ? Str(160, "This file is damaged.")
            : page.errorText.isEmpty() ? Str(40116, "This file can't be shown")
                                       : page.errorText);
    if (page.isComplete && !(page.isAnimated && page.page > 0))
        ReadAhead();
    Q_EMIT StatusChanged();
}

// The next two in the direction of travel, and the one before, to which people go back. Round the ends, as Space goes.
void PView::ReadAhead()
{
    const int count = m_list.GetCount();
    if (count == 0)
        return;
    CDirRefTable wanted;
    for (const int steps : {m_direction, 2 * m_direction, -m_direction})
        if (const auto entry = m_list.GetAt((m_list.GetIndexAfter(steps) + 2 * count) % count);
            entry != GetEntry() && wanted.Find(entry) < 0)
            wanted.Add(entry);
    PageOrder like;
    if (m_usualZoom == ZoomMode::FitWindow)
        like.box = GetFitBox({});
    like.useRawPreview = m_settings.useEmbeddedPreview;
    like.colours = GetColorManager();
    m_readAhead.Want(wanted, like);
}

// ---- What happens on the disk

void PView::OnListed()
{
    for (const auto& step : std::exchange(m_waitingSteps, {}))
        step();
    ShowState();
}

void PView::OnFileChanged(const DirEntryRefCountPtr& entry)
{
    m_readAhead.Forget(entry);
    if (entry == GetEntry())
        ReloadFrom(entry->GetPath()); // in the same place and zoom
}

void PView::OnVolumeRemoved(const QString& mountPoint)
{
    if (GetEntry() && IsBelowFolder(GetEntry()->GetPath(), mountPoint))
        CloseWithMessage(Str(198, "The drive with this picture was removed, so"), Str(210, "Drive removed"));
}

void PView::Reload()
{
    if (!ConfirmLeaveImage())
        return;
    SetZoomMode(m_usualZoom);
    OnFileChanged(GetEntry());
    m_list.RefreshFolder();
}

// ---- How it is shown

bool PView::CanStepPage(int direction) const
{
    const ViewPage& page = GetPage();
    return !page.isAnimated && page.page + direction >= 0 && page.page + direction < page.pageCount;
}

void PView::GoToPage(int page)
{
    if (page == GetPage().page || !CanStepPage(page - GetPage().page) || !ConfirmLeaveImage())
        return;
    SetZoomMode(m_usualZoom);
    SetPage(page);
}

void PView::SetUsualZoom(ZoomMode mode)
{
    m_usualZoom = mode;
    SetZoomMode(mode);
}

void PView::ZoomStep(int direction, std::optional<QPointF> fixed)
{
    if (!HasPicture())
        return;
    const int percent = int(GetZoom() * 100 + 0.5);
    int next = direction > 0 ? s_zoomSteps[std::size(s_zoomSteps) - 1] : std::min(s_zoomSteps[0], percent);
    for (const int step : s_zoomSteps)
        if (direction > 0 ? step > percent && step < next : step < percent && step > next)
            next = step;
    if (next != percent)
        SetZoom(next / 100.0, fixed);
}

// Two fingers, on a screen or on a touch pad.
bool PView::event(QEvent* event)
{
    if (event->type() == QEvent::Gesture) {
        if (const auto* pinch
            = static_cast<QPinchGesture*>(static_cast<QGestureEvent*>(event)->gesture(Qt::PinchGesture)))
            Pinch(pinch->scaleFactor(), mapFromGlobal(pinch->centerPoint()));
    } else if (event->type() == QEvent::NativeGesture) {
        if (const auto* gesture = static_cast<QNativeGestureEvent*>(event);
            gesture->gestureType() == Qt::ZoomNativeGesture)
            Pinch(1 + gesture->value(), gesture->position());
    } else
        return CImageViewWnd::event(event);
    return true;
}

void PView::Pinch(double factor, QPointF position)
{
    m_pinched *= factor;
    if (m_pinched > PinchStep || m_pinched < 1 / PinchStep)
        ZoomStep(std::exchange(m_pinched, 1) > 1 ? 1 : -1, position);
}

// A click into the selection zooms to it, by a whole number: all pixels are then equally large.
void PView::mouseReleaseEvent(QMouseEvent* event)
{
    const double before = GetZoom();
    CImageViewWnd::mouseReleaseEvent(event);
    if (GetZoom() != before && GetZoom() > 1)
        SetZoom(std::floor(GetZoom()));
}

bool PView::CanRotate() const
{
    return HasFile() && !PathHasExtension(GetEntry()->GetName(), u"orvc"_s) && HasPicture() && !GetPage().isAnimated;
}

void PView::Rotate(int degrees)
{
    ClearSelection();
    SetZoomModeForNext(m_usualZoom);
    SetTurn((GetTurn() + degrees + 360) % 360);
}
