#include "Products/Mirell/GeoTag/CGeoTagMapBar.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/GeoTag/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QToolButton>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using orv::Str;

CGeoTagMapBar::CGeoTagMapBar(IBrowser& browser)
    : m_browser(browser)
    , m_map(new CGeoTagMap(browser))
{
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(MakeButtons());
    column->addWidget(m_unsaved = MakeUnsavedLine());
    column->addWidget(m_map, 1);
    setFocusProxy(m_map);
    m_settles.setSingleShot(true);
    m_settles.setInterval(500ms);
    connect(&m_settles, &QTimer::timeout, this, [this] { OnListingChanged(Fit::No); });
    connect(&m_map->Controller(), &CGeoTagController::Changed, this, &CGeoTagMapBar::ShowUnsaved);
    ShowUnsaved();
    browser.Attach(this);
}

CGeoTagMapBar::~CGeoTagMapBar()
{
    m_browser.Detach(this);
}

QWidget* CGeoTagMapBar::MakeButtons()
{
    auto* const bar = new QWidget;
    auto* const row = new QHBoxLayout(bar);
    row->setContentsMargins(8, 4, 8, 4);
    row->setSpacing(2);
    CommandActions& actions = m_browser.GetFrameWnd()->Actions();
    for (const int command : {Cmd::ShowOnMap, Cmd::PlaceAtMapCentre, Cmd::NameThisPlace}) {
        QToolButton* const button = IconButton({}, {});
        button->setDefaultAction(actions.Get(command));
        button->setAccessibleName(CommandName(command));
        row->addWidget(button);
    }
    row->addStretch();
    const auto add = [&](const QString& icon, const QString& tip, const std::function<void(QPointF)>& run) {
        QToolButton* const button = IconButton(icon, tip);
        connect(button, &QToolButton::clicked, this, [this, run] { run(QRectF(m_map->rect()).center()); });
        row->addWidget(button);
        return button;
    };
    add(u"dash-lg"_s, Str(168340, "Show more of the world"), [this](QPointF at) { m_map->Script().ZoomMapOut(at); });
    add(u"plus-lg"_s, Str(168341, "Look closer"), [this](QPointF at) { m_map->Script().ZoomMapIn(at); });
    QToolButton* const more = IconButton(u"three-dots"_s, Str(168342, "More about the map"));
    QMenu* const menu = actions.MakeMenu(u"OnMap"_s, more);
    connect(
        more, &QToolButton::clicked, menu, [more, menu] { menu->popup(more->mapToGlobal(more->rect().bottomLeft())); });
    row->addWidget(more);
    return bar;
}

QWidget* CGeoTagMapBar::MakeUnsavedLine()
{
    auto* const line = new QWidget;
    auto* const row = new QHBoxLayout(line);
    row->setContentsMargins(Look::PaneMargin, 2, 8, 6);
    row->addWidget(m_unsavedText = Note({}), 1);
    QPushButton *const discard = PushButton(Str(168343, "Put back")), *const save = PushButton(Str(168304, "Save"));
    connect(discard, &QPushButton::clicked, this, [this] { m_map->Controller().DiscardMoves(); });
    connect(save, &QPushButton::clicked, this, [this] { m_map->Controller().CommitLocations(); });
    row->addWidget(discard);
    row->addWidget(save);
    return line;
}

void CGeoTagMapBar::ShowUnsaved()
{
    const int count = m_map->Controller().CountMoved();
    m_unsavedText->setText(count == 1 ? Str(168344, "One picture has a new place")
                                      : Str(168345, "%1 pictures have a new place").arg(QLocale().toString(count)));
    m_unsaved->setVisible(count > 0);
    m_browser.GetFrameWnd()->Actions().ScheduleUpdate();
}

void CGeoTagMapBar::OnListingChanged(Fit fit)
{
    if (isVisible())
        m_map->Controller().ShowEntries(fit);
    else if (m_pending != Fit::Yes)
        m_pending = fit;
}

bool CGeoTagMapBar::MayClose()
{
    using Unsaved = CGeoTagController::Unsaved;
    const Unsaved unsaved = m_map->Controller().ConfirmUnsavedMoves();
    if (unsaved == Unsaved::Refused)
        m_map->Controller().DiscardMoves();
    return unsaved != Unsaved::Kept;
}

void CGeoTagMapBar::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    if (const auto pending = std::exchange(m_pending, std::nullopt))
        m_map->Controller().ShowEntries(*pending);
    else
        m_map->Controller().OnFileSelectionChanged(); // perhaps it has
}

void CGeoTagMapBar::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (notification && notification->code == orv::Notification::DirEntriesChanged && !m_settles.isActive())
        m_settles.start(); // not anew each time: a scan never pauses
}
