#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CMirellLabel.h"
#include "Common/ThemeLib/Controls/CTypingAhead.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Threads/WindowsThread.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QTimer>
#include <QVBoxLayout>

static bool s_isWaiting = false;

class CMirellGenericProgress::Dialog
    : public CMirellDialog
    , public ILongWork {
public:
    Dialog(CMirellGenericProgress& progress, QWidget* owner, bool hasSecondBar)
        : CMirellDialog(owner, {}, 420)
        , m_progress(progress)
        , m_hasSecondBar(hasSecondBar)
        , m_texts{new QLabel, new CMirellLabel}
        , m_bars{new QProgressBar, new QProgressBar}
        , m_percent(new QLabel)
        , m_cancel(PushButton({}))
    {
        setModal(true);
        m_texts[0]->setWordWrap(true);
        m_texts[1]->setProperty(StyleMark::Quiet, true);
        m_percent->setProperty(StyleMark::Quiet, true);
        auto* first = new QHBoxLayout;
        first->addWidget(m_texts[0], 1);
        first->addWidget(m_percent, 0, Qt::AlignBottom);
        Body()->addLayout(first);
        for (QWidget* part : std::initializer_list<QWidget*>{m_bars[0], m_texts[1], m_bars[1]})
            Body()->addWidget(part);
        SetButtons({nullptr, m_cancel});
        connect(m_cancel, &QPushButton::clicked, this, &Dialog::reject);
        // Who answers questions quickly presses Enter once too often: that mustn't stop the work.
        m_cancel->setAutoDefault(false);
        setFocusPolicy(Qt::StrongFocus);
        setFocus();
    }

    void Take(const State& state)
    {
        constexpr int steps = 1000;
        setWindowTitle(state.title);
        for (size_t line = 0; line < 2; ++line) {
            const auto [position, total] = state.bars[line];
            const double share = total > 0 ? std::clamp(double(position) / double(total), 0., 1.) : 0;
            m_texts[line]->setText(state.texts[line]);
            m_bars[line]->setAccessibleName(state.texts[line].isEmpty() ? state.title : state.texts[line]);
            m_bars[line]->setTextVisible(false);
            m_bars[line]->setRange(0, total > 0 ? steps : 0);
            m_bars[line]->setValue(qRound(share * steps));
            m_bars[line]->setVisible(state.showsBar && (line == 0 || m_hasSecondBar));
            if (line == 0)
                m_percent->setText(
                    total > 0 && state.showsBar ? orv::Str(17375, "%1%").arg(qRound(share * 100)) : QString());
        }
        if (!state.texts[1].isEmpty() || m_hasSecondBar || !isVisible()) // once there, it stays: nothing jumps
            m_texts[1]->setVisible(!state.texts[1].isEmpty() || m_hasSecondBar);
        m_cancel->setText(state.cancelText.isEmpty() ? orv::Str(17421, "Cancel") : state.cancelText);
        m_cancel->setEnabled(!m_progress.IsCancelled());
        m_cancel->parentWidget()->setVisible(state.showsCancel);
        if (isVisible() || !IsAnybodyAsking())
            setVisible(state.isShown.value_or(false));
        else if (!m_progress.m_isAsking && !std::exchange(m_looksAgain, true)) // once, however much progress comes
            QTimer::singleShot(200, this, [this] {
                m_looksAgain = false;
                m_progress.Refresh();
            });
    }

    // It doesn't appear over a question of its work, nor over one that came from elsewhere since it began: nobody could
    // answer that any more, and we wait for the answer, too.
    [[nodiscard]] bool IsAnybodyAsking() const
    {
        const QWidget* const open = QApplication::activeModalWidget();
        return m_progress.m_isAsking || (open && open != m_openBefore && open != this);
    }

    // Not what only looks at something: that can't say how far it is. What isn't seen yet may still end in time.
    [[nodiscard]] QString GetWorkInHand() const override
    {
        const std::lock_guard guard(m_progress.m_lock);
        const State& state = m_progress.m_state;
        const bool isSeen = m_progress.m_isAsking || (isVisible() && state.bars[0].total > 0);
        return isSeen && state.showsCancel && !state.isNoted && !m_progress.IsCancelled() ? state.title : QString();
    }

    void keyPressEvent(QKeyEvent* event) override
    {
        const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (isEnter && m_cancel->hasFocus())
            m_cancel->click();
        else if (!isEnter)
            CMirellDialog::keyPressEvent(event);
    }

    // Cancel, Escape and the window's cross ask the work to stop; the window stays until it has.
    void reject() override
    {
        if (!m_cancel->isVisibleTo(this))
            return;
        m_progress.Cancel();
        CTypingAhead::Forget();
    }

    void setVisible(bool isVisible) override
    {
        if (isVisible && isHidden() && m_letsType) {
            const QPointer<Dialog> self = this;
            if (std::exchange(m_isBeginning, true))
                return;
            const bool isTyping = CTypingAhead::Begin(parentWidget(), *this);
            if (!self) // its owner has gone meanwhile
                return;
            m_isBeginning = false;
            setModal(!isTyping);
            setWindowFlag(Qt::WindowDoesNotAcceptFocus, isTyping);
        }
        CMirellDialog::setVisible(isVisible);
    }

    bool m_letsType = false;

private:
    CMirellGenericProgress& m_progress;
    const QPointer<QWidget> m_openBefore = QApplication::activeModalWidget();
    bool m_hasSecondBar, m_looksAgain = false, m_isBeginning = false;
    std::array<QLabel*, 2> m_texts;
    std::array<QProgressBar*, 2> m_bars;
    QLabel* m_percent;
    QPushButton* m_cancel;
};

CMirellGenericProgress::CMirellGenericProgress(QWidget* owner, const QString& title, int showDelayMs, bool hasSecondBar)
    : m_dialog(new Dialog(*this, owner, hasSecondBar))
    , m_port(m_dialog)
    , m_state{title}
{
    QTimer::singleShot(
        showDelayMs, m_dialog, [this] { Change([](State& state) { state.isShown = state.isShown.value_or(true); }); });
    // The owner may go first, at the end of a session.
    QObject::connect(m_dialog, &QObject::destroyed, [this] {
        m_isCancelled = true;
        m_port.Close();
    });
}

CMirellGenericProgress::~CMirellGenericProgress()
{
    delete m_dialog;
}

void CMirellGenericProgress::Change(const std::function<void(State&)>& change)
{
    std::unique_lock guard(m_lock);
    change(m_state);
    if (std::exchange(m_isRefreshPosted, true))
        return;
    guard.unlock();
    m_port.Post([this] { Refresh(); });
}

void CMirellGenericProgress::Refresh()
{
    std::unique_lock guard(m_lock);
    const State state = m_state;
    m_isRefreshPosted = false;
    guard.unlock();
    m_dialog->Take(state);
}

void CMirellGenericProgress::LetTypingGoOn()
{
    m_dialog->m_letsType = true;
}

void CMirellGenericProgress::SetNoted()
{
    std::unique_lock guard(m_lock);
    m_state.isNoted = true;
    guard.unlock();
    m_port.Ask([] { s_keepWorkInHand(); }); // else the next start has people do again what it finishes itself
}

void CMirellGenericProgress::SetTitle(const QString& title)
{
    Change([&](State& state) { state.title = title; });
}

void CMirellGenericProgress::SetText(const QString& text, int line)
{
    Change([&](State& state) { state.texts[line != 0] = text; });
}

void CMirellGenericProgress::SetCancelText(const QString& text)
{
    Change([&](State& state) { state.cancelText = text; });
}

void CMirellGenericProgress::ShowCancelButton(bool shows)
{
    Change([&](State& state) { state.showsCancel = shows; });
}

void CMirellGenericProgress::ShowProgressBar(bool shows)
{
    Change([&](State& state) { state.showsBar = shows; });
}

void CMirellGenericProgress::Show()
{
    Change([](State& state) { state.isShown = true; });
}

void CMirellGenericProgress::Hide()
{
    Change([](State& state) { state.isShown = false; });
}

void CMirellGenericProgress::SetPos(qint64 done, qint64 total, int line)
{
    Change([&](State& state) {
        const auto [start, end, whole] = m_subRange;
        const double share = total > 0 ? double(done) / double(total) : 0;
        state.bars[line != 0]
            = line == 0 && whole > 0 ? Progress{start + qRound64((end - start) * share), whole} : Progress{done, total};
    });
}

IProgressWindow::Progress CMirellGenericProgress::GetProgress() const
{
    const std::lock_guard guard(m_lock);
    return m_state.bars[0];
}

void CMirellGenericProgress::SetSubRange(int start, int end, int total)
{
    const std::lock_guard guard(m_lock);
    m_subRange = {start, end, total};
}

void CMirellGenericProgress::Cancel()
{
    Change([this](State&) { m_isCancelled = true; });
}

bool CMirellGenericProgress::TakeCancelled()
{
    bool wasCancelled = false;
    Change([&](State&) { wasCancelled = m_isCancelled.exchange(false); });
    return wasCancelled;
}

void CMirellGenericProgress::RunOnUIThread(const std::function<void(QWidget*)>& call)
{
    m_port.Ask([&] {
        m_isAsking = true;
        call(m_dialog);
        m_isAsking = false;
        Change([](State&) {});
    });
}

// Until the dialog guards the other windows, clicks and keys wait.
void CMirellGenericProgress::Pump(QEventLoop::ProcessEventsFlags flags)
{
    const QScopedValueRollback waiting(s_isWaiting, true);
    QCoreApplication::processEvents(
        flags.setFlag(QEventLoop::ExcludeUserInputEvents, !m_dialog || !m_dialog->isVisible()));
}

bool CMirellGenericProgress::ContinueWork()
{
    if (orv::IsWindowsThread() && (!m_sincePump.isValid() || m_sincePump.hasExpired(15))) {
        Pump({});
        m_sincePump.start();
    }
    return !IsCancelled();
}

// In a loop of its own: events alone would delete the context menu from which the command came, amid its click.
void CMirellGenericProgress::WaitUntil(const std::function<bool()>& isDone)
{
    const QScopedValueRollback waiting(s_isWaiting, true); // also for what the loop does besides
    const auto wait = [&] {
        while (!isDone())
            Pump(QEventLoop::WaitForMoreEvents);
    };
    QEventLoop loop;
    const auto begin = [&] {
        wait();
        loop.quit();
    };
    QMetaObject::invokeMethod(&loop, begin, Qt::QueuedConnection);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
    wait(); // a program that is ending begins no loops any more
}

bool CMirellGenericProgress::IsAnyWaiting()
{
    return s_isWaiting;
}

std::unique_ptr<IProgressWindow> CreateProgressWindow(QWidget* owner, const QString& title, int showDelayMs)
{
    return std::make_unique<CMirellGenericProgress>(owner, title, showDelayMs);
}
