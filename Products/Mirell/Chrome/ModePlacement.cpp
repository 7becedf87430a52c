#include "Products/Mirell/Chrome/ModePlacement.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"

#include <QDockWidget>
#include <QPointer>
#include <QScreen>
#include <QTimer>
#include <QWindow>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto s_placement = "ModeWndPos"_L1;

orv::RegKey SettingsKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

// The desktop gives a hidden window the size that it has when it isn't maximised. Qt squeezes the panes into that, and
// stretches them when the window comes back: with each change of the mode some would grow.
class CPaneSizes : public QObject {
public:
    CPaneSizes(CModeFrameWnd& frame, QSize size)
        : QObject(&frame)
        , m_frame(frame)
        , m_size(size)
        , m_layout(frame.SaveLayout())
        , m_hidden(GetHidden())
    {
        const QString name = u"PaneSizes"_s;
        delete frame.findChild<QObject*>(name, Qt::FindDirectChildrenOnly); // of an earlier layout
        setObjectName(name);
        frame.installEventFilter(this);
    }
    bool eventFilter(QObject* /*watched*/, QEvent* event) override
    {
        if (event->type() == QEvent::Show)
            QTimer::singleShot(1s, this, &QObject::deleteLater);
        if (event->type() == QEvent::Resize && (m_frame.isHidden() || m_size.isEmpty() || m_frame.size() == m_size)
            && GetHidden() == m_hidden)
            RestoreLayout();
        return false;
    }

private:
    void RestoreLayout()
    {
        const Qt::WindowStates state = m_frame.windowState();
        m_frame.overrideWindowState(Qt::WindowNoState); // this keeps the sizes already
        m_frame.LoadLayout(m_layout);
        m_frame.overrideWindowState(state);
    }

    [[nodiscard]] QList<QDockWidget*> GetHidden() const
    {
        QList<QDockWidget*> panes = m_frame.findChildren<QDockWidget*>();
        panes.removeIf([](const QDockWidget* pane) { return !pane->isHidden(); });
        return panes;
    }

    CModeFrameWnd& m_frame;
    const QSize m_size; // empty: whatever the desktop gives it
    const QByteArray m_layout;
    const QList<QDockWidget*> m_hidden;
};

// The desktop maximises a window some time after it is shown. Until then its size isn't the one to come back to.
class CMaximising : public QObject {
public:
    explicit CMaximising(QWidget& frame)
        : QObject(&frame)
        , m_frame(frame)
    {
        s_last = this;
        frame.installEventFilter(this);
    }
    static bool IsWaiting() { return s_last; }
    static void GiveUp() { delete s_last; }

    bool eventFilter(QObject* /*watched*/, QEvent* event) override
    {
        const bool isAnswer = event->type() == QEvent::WindowStateChange || event->type() == QEvent::Resize;
        if (isAnswer && m_frame.isVisible() && m_frame.isMaximized())
            deleteLater();
        return false;
    }

private:
    inline static QPointer<CMaximising> s_last;
    QWidget& m_frame;
};

} // namespace

void TakePlaceOf(QWidget& frame, const QWidget& other)
{
    const QRect place = other.normalGeometry().isValid() ? other.normalGeometry() : other.geometry();
    const Qt::WindowStates state = other.windowState() & Qt::WindowMaximized;
    CMaximising::GiveUp(); // the person has chosen a size by now
    frame.setWindowState(Qt::WindowNoState);
    frame.setGeometry(place);
    if (QWindow* window = frame.windowHandle()) // also when it stood there before: else the desktop chooses anew
        window->setGeometry(place);
    frame.setWindowState(state);
}

void KeepPaneSizes(CModeFrameWnd& frame)
{
    new CPaneSizes(frame, {});
}

void HideFrame(CModeFrameWnd& frame)
{
    if (frame.isMaximized())
        new CPaneSizes(frame, frame.size());
    frame.hide();
}

void SaveWindowPlacement(const QByteArray& geometry)
{
    if (!CMaximising::IsWaiting())
        SettingsKey().SetBinary(s_placement, geometry);
}

void RestoreModeWindowPlacement(QWidget& frame)
{
    const auto placement = SettingsKey().QueryValue(s_placement);
    const bool isKnown = placement && frame.restoreGeometry(*placement);
    if (!isKnown) // else the buttons in its corner would lie beyond the edge of a small screen
        frame.resize(frame.size().boundedTo(frame.screen()->availableSize()));
    frame.setWindowState(isKnown ? frame.windowState() & Qt::WindowMaximized : Qt::WindowMaximized);
    if (frame.isMaximized())
        new CMaximising(frame);
}
