#include "glance/PView.h"

#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/RImage/RotateImageFile.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/View/FolderPictures.h"

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

// In percent.
constexpr int s_zoomSteps[]{
    5, 10, 15, 20, 30, 50, 70, 100, 150, 200, 300, 500, 700, 1000, 1500, 2000, 3000, 5000, 7000, 10000};

} // namespace

PView::PView(const GlancerSettings& settings, QWidget* parent)
    : CImageViewWnd(parent)
    , m_settings(settings)
    , m_watch(m_dataManager, [this, port = m_port](const FolderChanges& changes) {
        port.Post([this, changes] {
            for (const DirEntryRefCountPtr& entry : changes.changed)
                m_readAhead.Forget(entry);
            if (changes.changed.Find(m_entry) >= 0)
                ImageView::Reload(); // in the same place and zoom
            ListFolder();
        });
    })
{
    connect(this, &ImageView::PageChanged, this, &PView::OnPageChanged);
    connect(this, &ImageView::GeometryChanged, this, &PView::StatusChanged);
    connect(this, &CImageViewWnd::Stepped, this, &PView::Step);
    connect(this, &CImageViewWnd::PageStepped, this, &PView::StepPage);
    connect(this, &CImageViewWnd::ZoomStepped, this, [this](int direction, QPointF at) { ZoomStep(direction, at); });
    auto colours = std::make_unique<orv::CColorMgtOptions>(QString::fromUtf16(orv::ApplicationKeyPath));
    colours->Load();
    SetColorManager(std::make_shared<orv::CMultiMonitorColorManager>(orv::LockedRefPtr(std::move(colours))));
    ApplySettings();
}

PView::~PView()
{
    m_port.Close();
}

void PView::ApplySettings()
{
    SetClickZoom(false);
    SetAnimating(!m_settings.disableAnimation);
    SetUseRawPreview(m_settings.useEmbeddedPreview);
    SetBackground(m_settings.useThemeBackground ? QColor() : ToQColor(m_settings.background));
    SetZoomMode(m_settings.autoFitWindow ? orv::ZoomMode::FitWindow : orv::ZoomMode::ActualSize);
}

// ---- Which picture

void PView::Open(const QString& path, std::shared_ptr<orv::Image> image, const orv::ViewPage& known)
{
    m_readAhead.Clear();
    const DirEntryRefCountPtr entry = m_dataManager.GetEntryForPath(path);
    m_listing = CDirRefTable({entry});
    m_index = 0;
    m_isListed = false;
    m_waitingSteps = 0;
    Show(entry, {entry, image ? std::move(image) : orv::OpenImageShared(path), known});
    m_watch.Watch(CDirRefTable({m_dataManager.GetEntryForPath(orv::GetParentPath(path))}));
    ListFolder();
}

void PView::Close()
{
    m_readAhead.Clear();
    m_entry = {};
    m_image.reset();
    m_listing.RemoveAll();
    SetImage({});
    Q_EMIT StatusChanged();
}

void PView::ListFolder()
{
    if (!m_entry)
        return;
    const QString folder = orv::GetParentPath(m_entry->GetPath());
    m_threads.QuitThread(m_lister, false);
    m_lister = m_threads.Start(u"Folder list"_s, [this, port = m_port, folder](orv::CThreadStore::CQuitThread& quit) {
        const CDirRefTable listing = ListFolderPictures(m_dataManager, folder, quit.GetStopToken());
        if (!quit.IsQuitRequested())
            port.Post([this, folder, listing] {
                if (m_entry && orv::GetParentPath(m_entry->GetPath()) == folder)
                    TakeListing(listing);
            });
    });
}

void PView::TakeListing(const CDirRefTable& listing)
{
    m_listing = listing;
    // A picture that has vanished stays on the screen; the next key goes on from its place.
    const int index = m_listing.Find(m_entry);
    m_index = index >= 0 ? index : std::clamp(m_index, 0, std::max(0, GetCount() - 1));
    m_isListed = true;
    if (const int steps = std::exchange(m_waitingSteps, 0))
        NavigateTo(std::clamp(m_index + steps, 0, std::max(0, GetCount() - 1)));
    if (GetPage().isComplete)
        ReadAhead();
    Q_EMIT StatusChanged();
}

bool PView::CanStep(int direction) const
{
    const int index = m_index + direction;
    return m_entry && (!m_isListed || (index >= 0 && index < GetCount()));
}

void PView::Step(int direction)
{
    if (m_isListed)
        NavigateTo(m_index + direction);
    else
        m_waitingSteps += direction;
}

void PView::NavigateTo(int index)
{
    m_direction = index < m_index ? -1 : 1;
    if (index < 0 || index >= GetCount() || (index == m_index && m_listing[index] == m_entry) || !ConfirmLeave())
        return;
    m_index = index;
    const DirEntryRefCountPtr& entry = m_listing[index];
    auto ready = m_readAhead.Take(entry);
    Show(entry, ready ? std::move(*ready) : CReadAhead::Picture{entry, orv::OpenImageShared(entry->GetPath()), {}});
}

void PView::Show(const DirEntryRefCountPtr& entry, CReadAhead::Picture ready)
{
    if (m_image && !IsTurned())
        m_readAhead.Keep({m_entry, m_image, GetPage()});
    m_turnedBy = 0;
    m_entry = entry;
    m_image = std::move(ready.image);
    SetImage(m_image, ready.page);
    m_threads.Start(u"File facts"_s, [this, port = m_port, entry](orv::CThreadStore::CQuitThread&) {
        if (entry->GetFileSize(LoadMode::CatalogOrFile))
            port.Post([this] { Q_EMIT StatusChanged(); });
    });
}

void PView::OnPageChanged()
{
    const orv::ViewPage& page = GetPage();
    const bool isEmpty = page.isComplete && !page.HasPixels() && m_entry;
    SetMessage(!isEmpty ? QString() : m_entry->Exists(true) ? Str(40116) : Str(146).arg(m_entry->GetDisplayName()));
    if (page.isComplete)
        ReadAhead();
    Q_EMIT StatusChanged();
}

// The next two in the direction of travel, and the one before, to which people go back.
void PView::ReadAhead()
{
    CDirRefTable wanted;
    for (const int index : {m_index + m_direction, m_index + 2 * m_direction, m_index - m_direction})
        wanted.Add(m_listing.GetAt(index));
    orv::PageOrder like;
    like.box = GetFitBox({});
    like.useRawPreview = m_settings.useEmbeddedPreview;
    like.colours = GetColorManager();
    m_readAhead.Want(wanted, like);
}

void PView::Reload()
{
    m_readAhead.Forget(m_entry);
    ImageView::Reload();
}

void PView::DeleteCurrentFile()
{
    if (!m_entry)
        return;
    m_threads.Start(u"Delete"_s, [this, port = m_port, entry = m_entry](orv::CThreadStore::CQuitThread&) {
        CFileOpRequest request(FileOpKind::Delete);
        request.AddEntry(entry);
        request.decide = [&](FileOpContext& context) {
            if (context.state != FileOpContext::State::NoTrash)
                return context.state == FileOpContext::State::Progress ? FileOpAnswer::Continue : FileOpAnswer::Cancel;
            bool forEver = false;
            port.Ask([&] {
                forEver = MirellMessageBox(this, Str(152).arg(entry->GetDisplayName()), MessageButtons::OkCancel,
                              MessageIcon::Question, {.action = Str(131)})
                    == MessageAnswer::Ok;
            });
            return forEver ? FileOpAnswer::Replace : FileOpAnswer::Cancel;
        };
        const FileOpResult result = request.Run();
        port.Post([this, entry, result, error = request.GetError()] {
            if (result == FileOpResult::Failed)
                MirellMessageBox(this, error, MessageButtons::Ok, MessageIcon::Warning, {.title = Str(131)});
            if (result != FileOpResult::Done)
                return;
            m_readAhead.Forget(entry);
            const int gone = m_listing.Find(entry);
            if (gone >= 0)
                m_listing.RemoveAt(gone);
            if (entry != m_entry)
                return TakeListing(m_listing);
            m_image.reset(); // nothing to keep
            if (m_listing.IsEmpty())
                return Close();
            m_entry = {};
            NavigateTo(std::clamp(m_direction < 0 ? gone - 1 : gone, 0, GetCount() - 1));
        });
    });
}

// ---- Turning

void PView::Rotate(int degrees)
{
    if (!GetPage().HasPixels() || GetPage().isAnimated)
        return;
    m_turnedBy = (m_turnedBy + degrees + 360) % 360;
    m_threads.Start(
        u"Turn"_s, [this, port = m_port, entry = m_entry, by = m_turnedBy](orv::CThreadStore::CQuitThread&) {
            // All pixels: the person may zoom in.
            const auto image = orv::OpenImageShared(entry->GetPath());
            if (!image->Decode({}) || (by && !image->RotatePage(by)))
                return;
            port.Post([this, entry, by, image] {
                if (entry != m_entry || by != m_turnedBy)
                    return;
                orv::ViewPage turned = GetPage(); // format and colours are the same
                turned.dib = image->GetDisplayDIB();
                turned.nativeSize = turned.dib->GetSize();
                turned.decoded = turned.dib->GetRect();
                turned.isComplete = true;
                SetImage(image, turned);
            });
        });
    Q_EMIT StatusChanged();
}

bool PView::ConfirmLeave()
{
    if (!IsTurned())
        return true;
    switch (MirellMessageBox(this, Str(155).arg(m_entry->GetDisplayName()), MessageButtons::YesNoCancel,
        MessageIcon::Question, {.action = Str(157), .title = Str(143)})) {
    case MessageAnswer::Yes:
        SaveTurn();
        return true;
    case MessageAnswer::No:
        m_turnedBy = 0;
        return true;
    default:
        return false;
    }
}

// On a worker: the next picture doesn't wait for it.
void PView::SaveTurn()
{
    m_threads.Start(
        u"Save"_s, [this, port = m_port, entry = m_entry, by = m_turnedBy](orv::CThreadStore::CQuitThread&) {
            const int error = orv::RotateImageFile(entry->GetPath(), by);
            port.Post([this, entry, error] {
                m_readAhead.Forget(entry);
                if (error)
                    MirellMessageBox(this, Str(158).arg(entry->GetDisplayName()), MessageButtons::Ok,
                        MessageIcon::Warning, {.title = Str(149)});
            });
        });
    m_turnedBy = 0;
}

void PView::SaveAs()
{
    orv::SaveAsParams params;
    params.owner = this;
    params.sourcePath = m_entry->GetPath();
    params.page = GetPage().page;
    params.turnDegrees = m_turnedBy;
    params.showKeepCatalogData = false;
    (void)orv::SaveImageAs(params); // it tells failures itself
}

// ---- How it is shown

void PView::StepPage(int direction)
{
    if (!GetPage().isAnimated)
        SetPage(GetPage().page + direction);
}

void PView::ZoomStep(int direction, std::optional<QPointF> fixed)
{
    const int percent = int(GetZoom() * 100 + 0.5);
    int next = direction > 0 ? s_zoomSteps[std::size(s_zoomSteps) - 1] : s_zoomSteps[0];
    for (const int step : s_zoomSteps)
        if (direction > 0 ? step > percent && step < next : step < percent && step > next)
            next = step;
    SetZoom(next / 100.0, fixed);
}
