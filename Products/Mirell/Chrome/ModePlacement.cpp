#include "Products/Mirell/Chrome/ModePlacement.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"

#include <QDockWidget>
#include <QMainWindow>
#include <QTimer>
#include <QWindow>

#include <algorithm>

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
    explicit CPaneSizes(QMainWindow& frame)
        : QObject(&frame)
        , m_frame(frame)
        , m_size(frame.size())
        , m_layout(frame.saveState())
        , m_hidden(GetHidden())
    {
        frame.installEventFilter(this);
    }
    bool eventFilter(QObject* /*watched*/, QEvent* event) override
    {
        if (event->type() == QEvent::Show)
            QTimer::singleShot(1s, this, &QObject::deleteLater);
        if (event->type() == QEvent::Resize && (m_frame.isHidden() || m_frame.size() == m_size)
            && GetHidden() == m_hidden)
            RestoreLayout();
        return false;
    }

private:
    // While a window isn't seen, Qt would keep the layout of a maximised one, and put it in place once more when that
    // appears. It may be working on the panes just then, and crash.
    void RestoreLayout()
    {
        const Qt::WindowStates state = m_frame.windowState();
        if (!m_frame.isVisible())
            m_frame.overrideWindowState(Qt::WindowNoState);
        m_frame.restoreState(m_layout);
        m_frame.overrideWindowState(state);
    }

    [[nodiscard]] QList<QDockWidget*> GetHidden() const
    {
        QList<QDockWidget*> panes = m_frame.findChildren<QDockWidget*>();
        panes.removeIf([](const QDockWidget* pane) { return !pane->isHidden(); });
        return panes;
    }

    QMainWindow& m_frame;
    const QSize m_size;
    const QByteArray m_layout;
    const QList<QDockWidget*> m_hidden;
};

// Of panes that float together. With each layout that is restored Qt makes them another window, and leaves the old one
// there, empty.
bool HasGroupWindow(const QMainWindow& frame)
{
    return std::ranges::any_of(frame.findChildren<QWidget*>(Qt::FindDirectChildrenOnly), [](const QWidget* child) {
        return child->inherits("QDockWidgetGroupWindow") && child->findChild<QDockWidget*>();
    });
}

} // namespace

void TakePlaceOf(QWidget& frame, const QWidget& other)
{
    const QRect place = other.normalGeometry().isValid() ? other.normalGeometry() : other.geometry();
    const Qt::WindowStates state = other.windowState() & Qt::WindowMaximized;
    frame.setWindowState(Qt::WindowNoState);
    frame.setGeometry(place);
    if (QWindow* window = frame.windowHandle()) // also when it stood there before: else the desktop chooses anew
        window->setGeometry(place);
    frame.setWindowState(state);
}

void HideFrame(QMainWindow& frame)
{
    if (frame.isMaximized() && !HasGroupWindow(frame))
        new CPaneSizes(frame);
    frame.hide();
}

void SaveWindowPlacement(const QByteArray& geometry)
{
    SettingsKey().SetBinary(s_placement, geometry);
}

void RestoreModeWindowPlacement(QWidget& frame)
{
    const auto placement = SettingsKey().QueryValue(s_placement);
    const bool isKnown = placement && frame.restoreGeometry(*placement);
    frame.setWindowState(isKnown ? frame.windowState() & Qt::WindowMaximized : Qt::WindowMaximized);
}
