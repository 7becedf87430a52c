#include "Products/Mirell/Player/CPlugInView.h"

#include "Common/Platform/Programs.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QKeyEvent>
#include <QPainter>
#include <QPointer>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int BarRestsMs = 2000;
constexpr double SeekStep = 5, VolumeStep = 0.1; // of a key

const RegKey& Settings()
{
    static const RegKey s_key(RegRoot::User, uR"(Software\Orv Systems\Mirell Hemlar 2022\PlugIns\ID_Media2)"_s);
    return s_key;
}

QString Describe(PlayFailure reason, const QString& name)
{
    switch (reason) {
    case PlayFailure::NoPlayer:
        return Str(168010, "“%1” can't be played: the player isn't installed (package libmpv2).").arg(name);
    case PlayFailure::Unreadable:
        return Str(168011, "“%1” can't be played: the file is damaged or can't be read.").arg(name);
    case PlayFailure::NoCodec:
        return Str(168012, "“%1” can't be played: nothing here knows how it is encoded.").arg(name);
    case PlayFailure::Crashed:
        break;
    }
    return Str(168013, "“%1” can't be played on: the player has stopped.").arg(name);
}

} // namespace

CPlugInView::CPlugInView(COptions& options, PlayerPlace place, QWidget* parent)
    : QWidget(parent)
    , m_options(options)
    , m_place(place)
    , m_bar(new CPlayerBar(place, this))
    , m_volume(std::min(Settings().GetDWORD(u"Volume"_s, 100), 100U) / 100.0)
    , m_isMuted(Settings().GetDWORD(u"Mute"_s, 0) != 0)
{
    setAccessibleName(Str(168009, "Video"));
    setMouseTracking(true);
    parent->installEventFilter(this);
    connect(m_bar, &CPlayerBar::PlayClicked, this, [this] { SetPlaying(!IsPlaying()); });
    connect(m_bar, &CPlayerBar::Sought, this, [this](double seconds) {
        if (m_playback)
            m_playback->Seek(seconds);
    });
    connect(m_bar, &CPlayerBar::MuteClicked, this, [this] { SetVolume(m_volume, !m_isMuted); });
    connect(m_bar, &CPlayerBar::VolumeChanged, this, [this](double volume) { SetVolume(volume, false); });
    connect(m_bar, &CPlayerBar::FullScreenClicked, this, &CPlugInView::FullScreenRequested);
    connect(m_bar, &CPlayerBar::OpenClicked, this, [this] {
        OpenWithUserProgram(m_entry->GetPath(), [bar = QPointer(m_bar), name = m_entry->GetDisplayName()] {
            if (bar)
                bar->ShowProblem(Str(168014, "The desktop has no program for “%1”.").arg(name));
        });
    });
    m_bar->ShowVolume(m_volume, m_isMuted);
    hide();
}

CPlugInView::~CPlugInView() = default;

bool CPlugInView::CanShow(const DirEntryRefCountPtr& entry) const
{
    return entry && entry->IsMedia()
        && (m_place == PlayerPlace::Window || m_options.Get<CBrowserOptions>()->previewMedia);
}

void CPlugInView::ShowEntry(const DirEntryRefCountPtr& entry)
{
    if (entry == m_entry)
        return;
    Close();
    m_entry = entry;
    setGeometry(parentWidget()->rect());
    Open();
    m_playback->SetPlaying(Settings().GetDWORD(u"MDEAutoPlay"_s, 1) != 0);
    show();
    ShowBar();
}

void CPlugInView::Open()
{
    m_playback.reset(new CPlayback(m_entry->GetPath()));
    connect(m_playback.get(), &CPlayback::Opened, this, &CPlugInView::Layout);
    connect(m_playback.get(), &CPlayback::Moved, this, &CPlugInView::OnMoved);
    connect(m_playback.get(), &CPlayback::Ended, this, &CPlugInView::ShowBar);
    connect(m_playback.get(), &CPlayback::Failed, this, &CPlugInView::OnFailed);
    connect(m_playback.get(), &CPlayback::FrameCame, this, [this](const QImage& frame) {
        m_frame = frame;
        setAttribute(Qt::WA_OpaquePaintEvent); // what lies below isn't painted for each frame
        update();
    });
    m_playback->SetMuted(m_isMuted);
    m_playback->SetVolume(m_volume);
    m_bar->Show(*m_playback);
}

void CPlugInView::Close()
{
    m_playback.reset();
    m_awake.reset();
    m_frame = {};
    m_entry = {};
    setAttribute(Qt::WA_OpaquePaintEvent, false);
    m_barRests.stop();
    hide();
}

void CPlugInView::SetPlaying(bool on)
{
    if (!m_entry)
        return;
    if (!m_playback)
        Open();
    m_playback->SetPlaying(on);
    ShowBar();
}

void CPlugInView::OnMoved()
{
    m_bar->Show(*m_playback);
    if (const bool isWatched = IsPlaying() && !m_entry->IsAudio(); isWatched != bool(m_awake))
        m_awake = isWatched ? std::make_unique<CStayAwake>(m_entry->GetDisplayName(), nullptr) : nullptr;
    Q_EMIT Changed();
}

// The still picture is there again.
void CPlugInView::OnFailed(PlayFailure reason)
{
    m_playback.reset();
    m_awake.reset();
    m_frame = {};
    setAttribute(Qt::WA_OpaquePaintEvent, false);
    m_bar->ShowProblem(Describe(reason, m_entry->GetDisplayName()));
    update();
    Q_EMIT Changed();
}

// ---- The picture

void CPlugInView::SetScale(FilmScale scale)
{
    m_scale = scale;
    Layout();
    update();
}

QSize CPlugInView::GetShownSize() const
{
    const QSize film = m_playback ? m_playback->GetPictureSize() : QSize();
    switch (m_scale) {
    case FilmScale::Half:
        return film / 2;
    case FilmScale::Actual:
        return film;
    case FilmScale::Double:
        return film * 2;
    case FilmScale::Fit:
        break;
    }
    return film.scaled(size() * devicePixelRatioF(), Qt::KeepAspectRatio);
}

void CPlugInView::Layout()
{
    m_bar->Place();
    if (!m_playback || m_playback->GetPictureSize().isEmpty())
        return;
    // What reaches beyond the window is only enlarged when it is painted.
    const QSize shown = GetShownSize(), room = size() * devicePixelRatioF();
    const bool isWhole = shown.width() <= room.width() && shown.height() <= room.height();
    m_playback->SetFrameSize((isWhole ? shown : shown.boundedTo(m_playback->GetPictureSize())).expandedTo({1, 1}));
}

void CPlugInView::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    const bool isSound = m_entry && m_entry->IsAudio();
    if (!m_frame.isNull() || isSound)
        painter.fillRect(rect(), m_place == PlayerPlace::Window ? Look::Canvas() : Look::Pane());
    if (!m_frame.isNull()) {
        const QSizeF shown = QSizeF(GetShownSize()) / devicePixelRatioF();
        const QRectF place(QPointF((width() - shown.width()) / 2, (height() - shown.height()) / 2), shown);
        painter.setRenderHint(QPainter::SmoothPixmapTransform, GetShownSize() != m_frame.size());
        painter.drawImage(place.toAlignedRect().size() == shown ? QRectF(place.toAlignedRect()) : place, m_frame);
    } else if (isSound) {
        const int side = std::min({96, width() / 3, height() / 3});
        const QRect icon(rect().center() - QPoint(side / 2, side), QSize(side, side));
        TintedIcon(u"file-earmark-music"_s, Look::Dim()).paint(&painter, icon);
        painter.setPen(Look::Text());
        const QRect text(Look::PaneMargin, icon.bottom() + Look::RowGap, width() - 2 * Look::PaneMargin, height() / 4);
        painter.drawText(text, Qt::AlignHCenter | Qt::TextWordWrap, m_entry->GetDisplayName());
    }
}

bool CPlugInView::eventFilter(QObject* /*object*/, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        setGeometry(parentWidget()->rect());
    return false;
}

void CPlugInView::resizeEvent(QResizeEvent* /*event*/)
{
    Layout();
}

// ---- The bar

void CPlugInView::ShowBar()
{
    m_bar->Place();
    m_bar->show();
    m_barRests.start(BarRestsMs, this);
}

void CPlugInView::mouseMoveEvent(QMouseEvent* event)
{
    ShowBar();
    event->ignore();
}

void CPlugInView::timerEvent(QTimerEvent* /*event*/)
{
    if (IsPlaying() && m_bar->underMouse())
        return;
    m_barRests.stop();
    if (IsPlaying() && !m_entry->IsAudio())
        m_bar->hide();
}

void CPlugInView::SetVolume(double volume, bool isMuted)
{
    m_volume = std::clamp(volume, 0.0, 1.0);
    m_isMuted = isMuted;
    Settings().SetDWORD(u"Volume"_s, uint32_t(std::lround(m_volume * 100)));
    Settings().SetDWORD(u"Mute"_s, isMuted);
    if (m_playback) {
        m_playback->SetVolume(m_volume);
        m_playback->SetMuted(isMuted);
    }
    m_bar->ShowVolume(m_volume, isMuted);
}

bool CPlugInView::TakeKey(const QKeyEvent& event, bool isTest)
{
    if (!m_entry)
        return false;
    const auto take = [&](auto action) {
        if (!isTest) {
            action();
            ShowBar();
        }
        return true;
    };
    const auto seek = [&](double way) {
        return take([&] {
            if (m_playback)
                m_playback->Seek(m_playback->GetPosition() + way);
        });
    };
    switch (int(event.key()) | int(event.modifiers() & ~Qt::KeypadModifier)) {
    case Qt::Key_Space:
    case Qt::Key_MediaPlay:
    case Qt::Key_MediaPause:
    case Qt::Key_MediaTogglePlayPause:
        return take([&] { SetPlaying(!IsPlaying()); });
    case Qt::Key_M:
        return take([&] { SetVolume(m_volume, !m_isMuted); });
    case int(Qt::Key_Left) | int(Qt::SHIFT):
        return seek(-SeekStep);
    case int(Qt::Key_Right) | int(Qt::SHIFT):
        return seek(SeekStep);
    case int(Qt::Key_Up) | int(Qt::SHIFT):
        return take([&] { SetVolume(m_volume + VolumeStep, false); });
    case int(Qt::Key_Down) | int(Qt::SHIFT):
        return take([&] { SetVolume(m_volume - VolumeStep, m_isMuted); });
    default:
        return false;
    }
}
