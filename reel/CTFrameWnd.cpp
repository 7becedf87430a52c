#include "reel/CTFrameWnd.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Programs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/UIControls/Wallpaper/SetDesktopWallpaper.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "reel/CFrameOptionsDlg.h"
#include "reel/CHideWnd.h"
#include "reel/CTButton.h"
#include "reel/FramePlacement.h"

#include <QApplication>
#include <QBitmap>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QPixmapCache>
#include <QTimer>
#include <QWindow>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr auto s_fadeTime = 300ms;
constexpr auto s_showTime = 2s; // of the buttons when the keyboard comes
constexpr auto s_transitionTime = 8s;
constexpr auto s_frameTime = 33ms; // of what moves
constexpr int s_fadesFrom = 95;    // percent: a frame that is fainter loses its buttons at once
constexpr int s_buttonMargin = 12;

// Without someone who mixes windows there is no see-through: what is faint is left out, all else is full.
QImage WithoutHalfTones(QImage image)
{
    image = std::move(image).convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y)
        for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(image.scanLine(y)), static_cast<size_t>(image.width())))
            pixel = qAlpha(pixel) < 128 ? 0 : pixel | 0xFF000000U;
    return std::move(image).convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

} // namespace

CTFrameWnd::CTFrameWnd(CHideWnd& owner)
    : QWidget(nullptr, Qt::Window | Qt::FramelessWindowHint)
    , m_owner(owner)
{
    setAttribute(Qt::WA_TranslucentBackground);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setFocusPolicy(Qt::StrongFocus);

    const QStringList tips{Str(117, "Previous picture"), Str(118, "Pause"), Str(119, "Play"), Str(120, "Next picture"),
        Str(121, "Close frame")};
    for (size_t i = 0; i < FrameButtonCount; ++i)
        m_buttons[i] = new CTButton(tips[static_cast<qsizetype>(i)], this);
    const auto onClick = [this](FrameButton button, auto action) {
        connect(m_buttons[static_cast<size_t>(button)], &CTButton::clicked, this, action);
    };
    onClick(FrameButton::Previous, &CTFrameWnd::ShowPrevious);
    onClick(FrameButton::Pause, [this] { SetPaused(true); });
    onClick(FrameButton::Play, [this] { SetPaused(false); });
    onClick(FrameButton::Next, &CTFrameWnd::ShowNext);
    onClick(FrameButton::Close, &CTFrameWnd::close);
    setFocus(); // else the first button would have it

    connect(&m_pictures, &CFramePictures::PictureChanged, this, &CTFrameWnd::OnPictureChanged);
    connect(&m_pictures, &CFramePictures::StateChanged, this, [this] {
        if (m_pictures.GetPicture().isNull()) {
            m_shown = {};
            m_transitionTimer.stop();
            RestartSlideTimer();
        }
        update();
    });
}

// ---- what people choose

void CTFrameWnd::SetSourceFolder(const FrameFolder& folder)
{
    if (folder != GetFolder())
        m_pictures.ShowFolder(folder);
}

void CTFrameWnd::SetTiming(const FrameTiming& timing)
{
    const bool isOtherTime = timing.time != m_timing.time;
    m_timing = timing;
    m_pictures.SetOrder(timing.order);
    if (isOtherTime || !m_slideTimer.isActive())
        RestartSlideTimer();
}

void CTFrameWnd::SetAppearance(const FrameAppearance& appearance)
{
    m_appearance = appearance;
    m_theme = m_owner.GetThemes().Find(appearance.theme);
    for (size_t i = 0; i < FrameButtonCount; ++i)
        m_buttons[i]->SetImages(m_theme->buttons[i]);
    if (!windowHandle())
        setWindowFlag(Qt::WindowStaysOnTopHint, appearance.isOnTop);
    else if (windowHandle()->flags().testFlag(Qt::WindowStaysOnTopHint) != appearance.isOnTop)
        windowHandle()->setFlag(
            Qt::WindowStaysOnTopHint, appearance.isOnTop); // the widget's own way would hide it first
    setFixedSize(GetFrameSize(appearance.size));
    LayOut();
    OnDisplayChange();
    SetButtons(Buttons::Hidden);
    update();
}

void CTFrameWnd::SetPaused(bool isPaused)
{
    m_isPaused = isPaused;
    if (m_buttonState != Buttons::Hidden)
        SetButtons(Buttons::Shown);
    RestartSlideTimer();
}

void CTFrameWnd::PreviewOpacity(std::optional<int> percent)
{
    m_previewedOpacity = percent;
    SetButtons(Buttons::Hidden);
}

// ---- pictures

void CTFrameWnd::RestartSlideTimer()
{
    m_slideTimer.stop();
    if (!m_isPaused && !m_transitionTimer.isActive())
        m_slideTimer.start(static_cast<int>(std::chrono::milliseconds(m_timing.time).count()), this);
}

void CTFrameWnd::OnPictureChanged(bool byItself)
{
    const bool isMoving = byItself && m_timing.transition != FrameTransition::None && !m_shown.now.isNull();
    m_shown = {.before = isMoving ? m_shown.now : QImage(),
        .now = m_pictures.GetPicture(),
        .transition = m_timing.transition,
        .step = -FramePictures::LastStep};
    m_transitionTimer.stop();
    if (isMoving) {
        m_slideTimer.stop();
        m_transition.start();
        m_transitionTimer.start(s_frameTime.count(), Qt::PreciseTimer, this);
    } else {
        RestartSlideTimer();
    }
    update();
}

void CTFrameWnd::FinishTransition()
{
    m_transitionTimer.stop();
    m_shown.before = {};
    RestartSlideTimer();
    update();
}

void CTFrameWnd::ShowNext()
{
    if (m_transitionTimer.isActive())
        FinishTransition(); // the next one is on its way already
    else if (!m_pictures.ShowNext())
        QApplication::beep();
}

void CTFrameWnd::ShowPrevious()
{
    if (m_transitionTimer.isActive())
        FinishTransition();
    if (!m_pictures.ShowPrevious())
        QApplication::beep();
}

void CTFrameWnd::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_slideTimer.timerId()) {
        m_pictures.GoOn();
    } else if (event->timerId() == m_transitionTimer.timerId()) {
        const double share
            = static_cast<double>(m_transition.elapsed()) / std::chrono::milliseconds(s_transitionTime).count();
        m_shown.step = (2 * share - 1) * FramePictures::LastStep;
        if (share >= 1)
            FinishTransition();
        update(GetContentRect(*m_theme, size()));
    } else if (event->timerId() == m_fadeTimer.timerId()) {
        const double share = static_cast<double>(m_fade.elapsed()) / s_fadeTime.count();
        for (CTButton* const button : m_buttons)
            button->SetOpacity(std::max(0.0, 1 - share));
        if (share >= 1)
            SetButtons(Buttons::Hidden);
    } else {
        QWidget::timerEvent(event);
    }
}

// ---- buttons

void CTFrameWnd::SetButtons(Buttons state)
{
    m_buttonState = state;
    m_fadeTimer.stop();
    if (state == Buttons::Fading) {
        m_fade.start();
        m_fadeTimer.start(s_frameTime.count(), this);
    }
    if (QWidget* const focused = focusWidget(); state == Buttons::Hidden && focused && focused != this) {
        focused->clearFocus(); // hiding it would pass the keyboard on to the next button, and bring all back
        setFocus();
    }
    for (size_t i = 0; i < FrameButtonCount; ++i) {
        const bool isOther = i == static_cast<size_t>(m_isPaused ? FrameButton::Pause : FrameButton::Play);
        if (state != Buttons::Fading)
            m_buttons[i]->SetOpacity(1);
        m_buttons[i]->setVisible(state != Buttons::Hidden && !isOther);
    }
    update();
}

// Going on in the middle below, the cross at the upper right.
void CTFrameWnd::PlaceButtons()
{
    const QRect content = GetContentRect(*m_theme, size());
    const auto at = [this](FrameButton button) { return m_buttons[static_cast<size_t>(button)]; };
    CTButton *const previous = at(FrameButton::Previous), *const pause = at(FrameButton::Pause),
                    *const next = at(FrameButton::Next), *const close = at(FrameButton::Close);
    const int width = previous->width() + pause->width() + next->width();
    const QPoint first(content.center().x() - width / 2, content.bottom() - s_buttonMargin - previous->height());
    previous->move(first);
    pause->move(first + QPoint(previous->width(), 0));
    at(FrameButton::Play)->move(pause->pos());
    next->move(pause->pos() + QPoint(pause->width(), 0));
    close->move(content.right() - s_buttonMargin - close->width(), content.top() + s_buttonMargin);
}

bool CTFrameWnd::focusNextPrevChild(bool next)
{
    SetButtons(Buttons::Shown);
    return QWidget::focusNextPrevChild(next);
}

void CTFrameWnd::changeEvent(QEvent* event)
{
    QWidget::changeEvent(event);
    if (event->type() != QEvent::ActivationChange || underMouse())
        return;
    SetButtons(isActiveWindow() ? Buttons::Shown : Buttons::Hidden);
    if (isActiveWindow())
        QTimer::singleShot(s_showTime, this, [this] { // unless they are used
            if (!underMouse() && !qobject_cast<CTButton*>(focusWidget()) && m_buttonState == Buttons::Shown)
                SetButtons(Buttons::Fading);
        });
}

// ---- drawing

double CTFrameWnd::GetOpacity() const
{
    if (!m_owner.HasCompositor())
        return 1;
    const int percent = m_previewedOpacity ? *m_previewedOpacity : underMouse() ? 100 : m_appearance.opacity;
    return percent / 100.0;
}

// All frames of a size and theme share it.
QPixmap CTFrameWnd::GetDecoration() const
{
    const qreal ratio = devicePixelRatioF();
    const QString key = u"frame/%1/%2/%3/%4"_s.arg(m_theme->name).arg(width()).arg(ratio).arg(m_owner.HasCompositor());
    QPixmap decoration;
    if (!QPixmapCache::find(key, &decoration)) {
        const QImage image = DrawDecoration(*m_theme, size(), ratio);
        decoration = QPixmap::fromImage(m_owner.HasCompositor() ? image : WithoutHalfTones(image));
        decoration.setDevicePixelRatio(ratio);
        QPixmapCache::insert(key, decoration);
    }
    return decoration;
}

QString CTFrameWnd::GetEmptyText() const
{
    const QString name = orv::ToDisplayName(orv::GetFileNamePart(GetFolder().path));
    switch (m_pictures.GetState()) {
    case CFramePictures::State::Empty:
        return Str(860201, "There are no pictures in “%1”.").arg(name);
    case CFramePictures::State::FolderIsGone:
        return Str(860202, "The folder “%1” isn't there.").arg(name);
    case CFramePictures::State::NoneCanBeRead:
        return Str(860203, "No picture in “%1” can be read.").arg(name);
    default:
        return {};
    }
}

void CTFrameWnd::paintEvent(QPaintEvent* event)
{
    const QRect content = GetContentRect(*m_theme, size());
    const auto draw = [&](QPainter& painter) {
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        painter.drawPixmap(0, 0, GetDecoration());
        if (!m_shown.now.isNull())
            return DrawPictures(painter, *m_theme, content, m_shown);
        painter.setPen(QColor(0x777777)); // can be read on any ground
        painter.drawText(content.adjusted(8, 8, -8, -8), Qt::AlignCenter | Qt::TextWordWrap, GetEmptyText());
    };
    QPainter window(this);
    const double opacity = GetOpacity();
    if (opacity >= 1)
        return draw(window);
    // Layers that were each see-through would show through each other.
    const qreal ratio = devicePixelRatioF();
    QImage whole(event->rect().size() * ratio, QImage::Format_ARGB32_Premultiplied);
    whole.setDevicePixelRatio(ratio);
    whole.fill(Qt::transparent);
    QPainter painter(&whole);
    painter.translate(-event->rect().topLeft());
    draw(painter);
    painter.end();
    window.setOpacity(opacity);
    window.drawImage(event->rect().topLeft(), whole);
}

void CTFrameWnd::UpdateMask()
{
    if (m_owner.HasCompositor())
        clearMask();
    else
        setMask(QBitmap::fromImage(GetDecoration().toImage().scaled(size()).createAlphaMask()));
}

void CTFrameWnd::OnCompositorChange()
{
    UpdateMask();
    update();
}

// ---- where it lies

void CTFrameWnd::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    LayOut();
}

void CTFrameWnd::LayOut()
{
    PlaceButtons();
    m_pictures.SetArea((QSizeF(GetContentRect(*m_theme, size()).size()) * devicePixelRatioF()).toSize());
    UpdateMask();
}

void CTFrameWnd::OnDisplayChange()
{
    if (pos() != m_fittedPlace)
        m_place = pos(); // it was moved since
    m_fittedPlace = FitRectToMonitors({m_place, size()}, m_owner.GetMonitors());
    move(m_fittedPlace);
}

void CTFrameWnd::BringToTop()
{
    raise();
    if (windowHandle())
        windowHandle()->raise();
}

void CTFrameWnd::enterEvent(QEnterEvent* event)
{
    QWidget::enterEvent(event);
    SetButtons(Buttons::Shown);
}

void CTFrameWnd::leaveEvent(QEvent* event)
{
    QWidget::leaveEvent(event);
    if (m_isHeld || QApplication::activePopupWidget())
        return;
    if (const QPoint place = SnapToMonitorEdges({pos(), size()}, m_owner.GetMonitors()); place != pos()) {
        move(place);
        Q_EMIT Dropped();
    }
    SetButtons(m_appearance.opacity >= s_fadesFrom ? Buttons::Fading : Buttons::Hidden);
}

void CTFrameWnd::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return;
    BringToTop();
    m_grip = event->position().toPoint();
    m_isHeld = QGuiApplication::platformName() != u"wayland" || !windowHandle()->startSystemMove();
    m_hasMoved = false;
}

void CTFrameWnd::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint way = event->position().toPoint() - m_grip;
    if (!m_isHeld || (!m_hasMoved && way.manhattanLength() < QApplication::startDragDistance()))
        return;
    m_hasMoved = true;
    move(event->globalPosition().toPoint() - m_grip);
}

void CTFrameWnd::mouseReleaseEvent(QMouseEvent* /*event*/)
{
    m_isHeld = false;
    if (std::exchange(m_hasMoved, false))
        Q_EMIT Dropped();
}

// ---- commands

void CTFrameWnd::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        ViewCurrentPicture();
}

void CTFrameWnd::keyPressEvent(QKeyEvent* event)
{
    if (event->isAutoRepeat() && m_pictures.IsLoading())
        return; // each picture that a held key passes is seen
    switch (event->key()) {
    case Qt::Key_Right:
    case Qt::Key_Down:
    case Qt::Key_PageDown:
        return ShowNext();
    case Qt::Key_Left:
    case Qt::Key_Up:
    case Qt::Key_PageUp:
        return ShowPrevious();
    case Qt::Key_Space:
        return SetPaused(!m_isPaused);
    case Qt::Key_Return:
    case Qt::Key_Enter:
        return ViewCurrentPicture();
    case Qt::Key_Tab: // with Ctrl: alone it goes to the buttons
        return m_owner.ActivateBeside(this, 1);
    case Qt::Key_Backtab:
        return m_owner.ActivateBeside(this, -1);
    default:
        QWidget::keyPressEvent(event);
    }
}

void CTFrameWnd::contextMenuEvent(QContextMenuEvent* event)
{
    m_owner.FollowTheme();
    m_slideTimer.stop(); // people choose for the picture that they see
    QMenu menu;
    QHash<const QAction*, std::function<void()>> commands;
    const auto add = [&](const QString& text, std::function<void()> run) {
        QAction* const action = menu.addAction(text);
        commands.insert(action, std::move(run));
        return action;
    };
    add(Str(32778, "Next"), [this] { ShowNext(); });
    add(m_isPaused ? Str(108, "Play") : Str(107, "Pause"), [this] { SetPaused(!m_isPaused); });
    add(Str(32780, "Previous"), [this] { ShowPrevious(); });
    menu.addSeparator();
    const QString path = m_pictures.GetPath();
    const QList<QAction*> onPicture{add(Str(32793, "View"), [this] { ViewCurrentPicture(); }),
        add(Str(32794, "Browse in MirellDesk"), [this] { BrowseCurrentPicture(); }),
        add(Str(32783, "Set as wallpaper"), [this] { SetDesktopWallpaper(this, {.path = m_pictures.GetPath()}); })};
    menu.addSeparator();
    add(Str(32784, "New frame"), [this] { m_owner.CreateFrame(); })->setEnabled(m_owner.HasRoom());
    add(Str(32785, "Options…"), [this] { ShowOptions(); });
    add(Str(32788, "About"), [this] { m_owner.ShowAbout(this); });
    menu.addSeparator();
    add(Str(32786, "Close frame"), [this] { close(); });
    add(Str(32787, "Quit"), [this] { m_owner.Destroy(); });

    // The disk may be slow: the menu doesn't wait for it.
    const auto enable = [onPicture](bool isOn) {
        for (QAction* const action : onPicture)
            action->setEnabled(isOn);
    };
    enable(!path.isEmpty());
    orv::UiPort port(&menu);
    m_looks.Start(u"Is the picture there"_s, [port, path, enable](orv::CThreadStore::CQuitThread&) {
        if (!path.isEmpty() && !orv::FileExists(path))
            port.Post([enable] { enable(false); });
    });
    const bool isByKey = event->reason() == QContextMenuEvent::Keyboard;
    const QAction* const chosen = menu.exec(isByKey ? mapToGlobal(rect().center()) : event->globalPos());
    port.Close();
    RestartSlideTimer();
    if (!underMouse())
        SetButtons(Buttons::Hidden);
    if (const auto run = commands.value(chosen))
        run(); // last: the frame may go with it
}

void CTFrameWnd::ViewCurrentPicture()
{
    const QString& path = m_pictures.GetPath();
    if (path.isEmpty())
        QApplication::beep();
    else if (!orv::StartProgram(u"MirellGlance"_s, {path}))
        MirellMessageBox(this, Str(860204, "%1 can't be started. Install MirellDesk again.").arg(u"MirellGlance"_s));
}

void CTFrameWnd::BrowseCurrentPicture()
{
    if (!orv::StartProgram(u"MirellDesk"_s, {u"--select-images"_s, m_pictures.GetPath()}))
        MirellMessageBox(this, Str(860204, "%1 can't be started. Install MirellDesk again.").arg(u"MirellDesk"_s));
}

void CTFrameWnd::ShowOptions()
{
    SetButtons(Buttons::Hidden);
    CFrameOptionsDlg(*this, m_owner).exec();
    SetButtons(underMouse() ? Buttons::Shown : Buttons::Hidden);
}

void CTFrameWnd::closeEvent(QCloseEvent* event)
{
    event->accept();
    m_owner.OnFrameClosed(this);
}
