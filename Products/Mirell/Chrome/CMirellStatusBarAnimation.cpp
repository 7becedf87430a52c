#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"
#include "Common/ThemeLib/Controls/CMirellLabel.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QMouseEvent>
#include <QPointer>
#include <QProgressBar>
#include <QTimerEvent>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

constexpr int FirstPlace = 1; // behind the facts; the others are right of it

// Stands in a closing window until the event is through: the person has agreed to stop its works.
const QString s_markOfAgreement = u"Works may be stopped"_s;

} // namespace

CMirellStatusBarAnimation::CMirellStatusBarAnimation(CMirellStatusBar* bar, std::function<void()> cancel)
    : QWidget(bar)
    , m_text(new CMirellLabel({}, Qt::ElideRight))
    , m_bar(new QProgressBar)
{
    m_bar->setTextVisible(false);
    m_bar->setFixedSize(120, 12);
    m_text->setProperty(StyleMark::Quiet, true);

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 12, 0);
    row->setSpacing(8);
    row->addWidget(m_text);
    row->addWidget(m_bar);
    if (cancel) {
        m_cancel = IconButton(u"x"_s, orv::Str(17421, "Cancel"), 20, 12);
        connect(m_cancel, &QToolButton::clicked, this, [this] { m_isCancelled = true; });
        connect(m_cancel, &QToolButton::clicked, this, std::move(cancel));
        row->addWidget(m_cancel);
    }
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred);
    bar->insertPermanentWidget(FirstPlace, this);
    hide();
}

void CMirellStatusBarAnimation::SetClicked(std::function<void()> clicked)
{
    m_clicked = std::move(clicked);
    setCursor(Qt::PointingHandCursor);
}

void CMirellStatusBarAnimation::mousePressEvent(QMouseEvent* event)
{
    if (m_clicked && event->button() == Qt::LeftButton)
        m_clicked();
    else
        QWidget::mousePressEvent(event);
}

void CMirellStatusBarAnimation::SetContextMenu(std::function<void(const QPoint&)> open)
{
    m_openMenu = std::move(open);
}

void CMirellStatusBarAnimation::contextMenuEvent(QContextMenuEvent* event)
{
    if (m_openMenu)
        m_openMenu(event->globalPos());
    else
        QWidget::contextMenuEvent(event);
}

void CMirellStatusBarAnimation::ShowText(const QString& text)
{
    m_text->setText(text);
    m_bar->setAccessibleName(text);
    if (m_cancel)
        m_cancel->setAccessibleDescription(text); // several may be there
}

void CMirellStatusBarAnimation::showEvent(QShowEvent* event)
{
    if (m_provideText)
        ShowText(m_provideText());
    QWidget::showEvent(event);
}

void CMirellStatusBarAnimation::SetProgress(const QString& what, int done, int total)
{
    if (m_isOver)
        return;
    if (!m_provideText)
        ShowText(what);
    else if (isVisible())
        ShowText(m_provideText());
    m_bar->setRange(0, total);
    m_bar->setValue(done);
    if (!IsAtWork())
        m_appear.start(500, this);
}

void CMirellStatusBarAnimation::Stop()
{
    m_appear.stop();
    if (!isHidden()) {
        hide();
        KeepPlaces();
    }
}

void CMirellStatusBarAnimation::AskBeforeClosing(const QString& work, std::function<void()> stop)
{
    m_unfinishedWork = work;
    m_stop = std::move(stop);
    // Not with each progress: amid another one's question, that would be asked twice by Qt.
    qApp->installEventFilter(this);
}

void CMirellStatusBarAnimation::End()
{
    m_isOver = true;
    Stop();
    if (!sizePolicy().retainSizeWhenHidden())
        deleteLater();
}

// Whose work has ended leaves a gap as long as there are others left of it.
void CMirellStatusBarAnimation::KeepPlaces()
{
    const auto all = parentWidget()->findChildren<CMirellStatusBarAnimation*>(Qt::FindDirectChildrenOnly);
    for (CMirellStatusBarAnimation* const one : all) {
        QSizePolicy policy = one->sizePolicy();
        policy.setRetainSizeWhenHidden((one == this || policy.retainSizeWhenHidden())
            && std::ranges::any_of(
                all, [one](const auto* other) { return !other->isHidden() && other->x() < one->x(); }));
        one->setSizePolicy(policy);
        if (one->m_isOver && !policy.retainSizeWhenHidden())
            one->deleteLater();
    }
}

const CMirellStatusBarAnimation* CMirellStatusBarAnimation::FindAtWork(
    const std::function<bool(const CMirellStatusBarAnimation&)>& suits)
{
    for (const QWidget* const window : QApplication::topLevelWidgets())
        for (const auto* const work : window->findChildren<CMirellStatusBarAnimation*>())
            if (work->IsAtWork() && suits(*work))
                return work;
    return nullptr;
}

QString CMirellStatusBarAnimation::FindUnfinishedWork()
{
    const auto* const work = FindAtWork([](const auto& each) { return !each.m_unfinishedWork.isEmpty(); });
    return work ? work->m_unfinishedWork : QString();
}

QString CMirellStatusBarAnimation::FindWorkThatHoldsEnd()
{
    const auto* const work = FindAtWork([](const auto& each) { return each.m_holdsEnd; });
    return work ? work->m_unfinishedWork : QString();
}

QString CMirellStatusBarAnimation::GetWorkInHand() const
{
    return IsAtWork() && !m_holdsEnd && !m_isNoted && !m_isCancelled ? m_unfinishedWork : QString();
}

void CMirellStatusBarAnimation::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_appear.timerId())
        return QWidget::timerEvent(event);
    m_appear.stop();
    if (!sizePolicy().retainSizeWhenHidden()) { // else its place is still free
        auto* const bar = static_cast<QStatusBar*>(parentWidget());
        setParent(nullptr); // QStatusBar::removeWidget would also hide its neighbour
        bar->insertPermanentWidget(FirstPlace, this);
    }
    show();
}

// Who believes that a card has been copied may wipe it next. The first filter asks for all works: clicks and dialogs
// amid a question change the order of Qt's filters, and the event would pass some by and come to others twice.
bool CMirellStatusBarAnimation::eventFilter(QObject* window, QEvent* event)
{
    if (event->type() != QEvent::Close || !IsAtWork())
        return false;
    const QPointer closing = qobject_cast<CModeFrameWnd*>(window); // any mode takes its whole group along
    const auto* const own = qobject_cast<CModeFrameWnd*>(QWidget::window());
    if (!closing || !own || closing->GetGroup() != own->GetGroup()
        || closing->findChild<QObject*>(s_markOfAgreement, Qt::FindDirectChildrenOnly))
        return false;
    QStringList agreed; // stars on three pictures are three works of one name
    QList<const QObject*> asked;
    const auto findNext = [&]() -> CMirellStatusBarAnimation* {
        for (const QWidget* const each : QApplication::topLevelWidgets())
            if (const auto* const frame = qobject_cast<const CModeFrameWnd*>(each);
                frame && closing && frame->GetGroup() == closing->GetGroup())
                for (auto* const work : frame->findChildren<CMirellStatusBarAnimation*>())
                    if (work->IsAtWork() && !work->m_unfinishedWork.isEmpty() && !asked.contains(work)
                        && (work->m_stop || !agreed.contains(work->m_unfinishedWork)))
                        return work;
        return nullptr;
    };
    while (const QPointer work = findNext()) { // it may end meanwhile, and its object with it
        const QString name = work->m_unfinishedWork;
        if (work->isHidden()) // a moment later it has ended, or is seen
            CMirellGenericProgress(closing, name, 1000).WaitUntil([&] { return !work || !work->m_appear.isActive(); });
        if (!work || work->isHidden())
            continue;
        const auto stop = work->m_stop;
        if (MirellMessageBox(closing, orv::Str(120156, "%1: this isn't finished yet.").arg(name),
                MessageButtons::OkCancel, MessageIcon::Warning,
                {.action = orv::Str(120157, "Stop and close"), .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok) {
            event->ignore();
            return true;
        }
        agreed << name;
        asked << work;
        if (stop && work) {
            work->Stop(); // or the next window of the group would ask again
            stop();
        }
    }
    if (closing && !agreed.isEmpty()) {
        auto* const mark = new QObject(closing);
        mark->setObjectName(s_markOfAgreement);
        mark->deleteLater();
    }
    return false;
}
