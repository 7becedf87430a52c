#include "tray/MobileSync/Windows/CMobileSyncAlert.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QGuiApplication>
#include <QLabel>
#include <QPainter>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QTimerEvent>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

void CMobileSyncAlert::Show(const QString& text, const QString& action, std::function<void()> run)
{
    static QPointer<CMobileSyncAlert> s_shown;
    // A phone ends its transfer right after a failure: what has come doesn't hide what hasn't.
    const bool isProblem = action.isEmpty();
    const QString problem = isProblem ? text : s_shown ? s_shown->m_problem : QString();
    delete s_shown;
    s_shown = new CMobileSyncAlert(
        isProblem || problem.isEmpty() ? text : problem + u"\n\n"_s + text, action, std::move(run));
    s_shown->m_problem = problem;
    s_shown->show();
}

CMobileSyncAlert::CMobileSyncAlert(const QString& text, const QString& action, std::function<void()> run)
    : QWidget(nullptr, Qt::Tool | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint)
    , m_run(std::move(run))
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setWindowTitle(Str(291030, "Pictures from a phone"));

    auto* const label = new QLabel(text);
    label->setTextFormat(Qt::PlainText); // it may hold a stranger's words
    label->setWordWrap(true);
    QToolButton* const close = IconButton(u"x-lg"_s, Str(291041, "Close"), 24, 12);
    connect(close, &QToolButton::clicked, this, &QWidget::close);
    auto* const head = new QHBoxLayout;
    head->setSpacing(Look::PaneMargin);
    head->addWidget(IconPicture(u"phone"_s, 24), 0, Qt::AlignTop);
    head->addWidget(label, 1);
    head->addWidget(close, 0, Qt::AlignTop);

    auto* const all = new QVBoxLayout(this);
    all->setContentsMargins(Look::PaneMargin, Look::PaneMargin, Look::PaneMargin, Look::PaneMargin);
    all->setSpacing(Look::PaneMargin);
    all->addLayout(head);
    if (!action.isEmpty()) {
        QPushButton* const button = PushButton(action);
        connect(button, &QPushButton::clicked, this, &CMobileSyncAlert::Run);
        all->addWidget(button, 0, Qt::AlignRight);
    }
    constexpr int width = 360;
    setFixedSize(width, all->totalHeightForWidth(width));
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    move(screen.bottomRight() - QPoint(width, height()) - QPoint(Look::GroupGap, Look::GroupGap));
    m_life.start(20'000, this);
}

void CMobileSyncAlert::Run()
{
    const std::function<void()> run = std::exchange(m_run, {});
    close();
    if (run)
        run();
}

void CMobileSyncAlert::mouseReleaseEvent(QMouseEvent*)
{
    Run();
}

void CMobileSyncAlert::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_life.timerId())
        return QWidget::timerEvent(event);
    if (underMouse()) // somebody is reading it
        return;
    close();
}

void CMobileSyncAlert::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    Look::Box(painter, rect(), Look::Pane(), Look::Line(), 0);
}
