// CD3DSlideShow as a window: the whole screen, drawing, keys and mouse.
#include "Common/Platform/CStayAwake.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SlideShow/Engine/CD3DSlideShow.h"
#include "Products/Mirell/SlideShow/Engine/CSlideshowControlWnd.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScreen>

using namespace orv;

namespace {

constexpr int PointerRestsMs = 1000;
constexpr int NoteMs = 8000;

} // namespace

void CD3DSlideShow::ShowFullScreen(QScreen* screen)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowFlag(Qt::Window); // of its own, in front of its owner
    setWindowModality(Qt::WindowModal);
    setWindowTitle(Str(122730, "Slide show"));
    setFocusPolicy(Qt::StrongFocus);
    setGeometry(screen->geometry());
    if (!m_settings.endsAtInput) {
        m_bar = new CSlideshowControlWnd(*this);
        connect(new CStayAwake(windowTitle(), this), &CStayAwake::GoesToSleep, this, &CD3DSlideShow::End);
        connect(&m_sound, &CSlideSound::StaysSilent, this, &CD3DSlideShow::ShowNote, Qt::SingleShotConnection);
    }
    showFullScreen();
    activateWindow();
    setFocus();
    m_pointerTimer.start(PointerRestsMs, this);
    if (m_bar && !m_settings.autoHide)
        m_bar->ShowBar();
}

void CD3DSlideShow::ShowNote(const QString& text)
{
    m_note = (m_note + u'\n' + text).trimmed();
    m_noteTimer.start(NoteMs, this);
    update();
}

void CD3DSlideShow::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_frameTimer.timerId())
        Advance();
    else if (event->timerId() == m_displayTimer.timerId())
        OnTimeOver();
    else if (event->timerId() == m_pointerTimer.timerId()) {
        m_pointerTimer.stop();
        if (!m_bar || (m_isPlaying && !m_bar->underMouse()))
            setCursor(Qt::BlankCursor);
    } else if (event->timerId() == m_noteTimer.timerId()) {
        m_noteTimer.stop();
        m_note.clear();
        update();
    } else
        QWidget::timerEvent(event);
}

// ---- Drawing

void CD3DSlideShow::DrawScene(QPainter& painter) const
{
    if (m_from.isNull())
        return m_page.Draw(painter, m_moved, m_arrived);
    if (!m_pageMoves)
        return DrawSlideTransition(painter, m_transition, m_from, m_to, m_arrived, m_settings.look.background);
    m_page.Draw(painter, m_moved, m_arrived);
    if (m_page.GetStyle() != SlideStyle::Collage || m_page.HasRestarted()) {
        painter.setOpacity(1 - m_arrived);
        painter.drawImage(0, 0, m_from);
    }
}

QImage CD3DSlideShow::GrabScene() const
{
    QImage scene(m_page.GetSize().expandedTo({1, 1}), QImage::Format_RGB32);
    QPainter painter(&scene);
    DrawScene(painter);
    return scene;
}

void CD3DSlideShow::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    painter.scale(1 / devicePixelRatioF(), 1 / devicePixelRatioF());
    DrawScene(painter);
    const QRectF screen({}, ScreenPixels());
    DrawSlideText(painter, {}, m_note, Qt::AlignBottom, screen, int(screen.height()));
}

void CD3DSlideShow::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    if (m_page.GetSize() != ScreenPixels()) {
        const int position = GetAimedPosition();
        ClearPage();
        if (position >= 0) // this slide again, in the new size
            GoTo(position, +1);
    }
    if (m_bar)
        m_bar->Place();
}

// ---- Keys and mouse

bool CD3DSlideShow::EndAtInput()
{
    if (m_settings.endsAtInput)
        End();
    return m_settings.endsAtInput;
}

void CD3DSlideShow::keyPressEvent(QKeyEvent* event)
{
    if (EndAtInput())
        return;
    switch (event->key()) {
    case Qt::Key_Escape:
        return End();
    case Qt::Key_Backspace:
    case Qt::Key_PageUp:
    case Qt::Key_Left:
        return Previous();
    case Qt::Key_Space:
    case Qt::Key_PageDown:
    case Qt::Key_Right:
        return Next();
    case Qt::Key_P:
    case Qt::Key_Pause:
        return TogglePlaying();
    default:
        if (!m_bar || !m_bar->TakeKey(event->key()))
            QWidget::keyPressEvent(event);
    }
}

void CD3DSlideShow::mouseReleaseEvent(QMouseEvent* event)
{
    if (EndAtInput() || !m_bar)
        return;
    if (event->button() == Qt::LeftButton)
        Next();
    else if (event->button() == Qt::RightButton)
        Previous();
    else if (event->button() == Qt::MiddleButton)
        TogglePlaying();
}

void CD3DSlideShow::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint before = std::exchange(m_pointer, event->globalPosition().toPoint());
    if (before == m_pointer || (before != QPoint(-1, -1) && EndAtInput()) || !m_bar)
        return;
    unsetCursor();
    m_pointerTimer.start(PointerRestsMs, this);
    if (before != QPoint(-1, -1)) // the pointer that was there already asks for nothing
        m_bar->ShowBar();
}

void CD3DSlideShow::wheelEvent(QWheelEvent* event)
{
    if (EndAtInput())
        return;
    m_wheel += event->angleDelta().y();
    if (std::abs(m_wheel) >= QWheelEvent::DefaultDeltasPerStep)
        std::exchange(m_wheel, 0) < 0 ? Next() : Previous();
}

void CD3DSlideShow::closeEvent(QCloseEvent* event)
{
    QWidget::closeEvent(event);
    m_phase = Phase::Over;
    m_sound.End();
    m_frameTimer.stop();
    m_displayTimer.stop();
    m_threads.QuitAll(false);
    Q_EMIT Ended();
}
