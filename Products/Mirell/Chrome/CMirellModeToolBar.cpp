#include "Products/Mirell/Chrome/CMirellModeToolBar.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Chrome/Commands.h"

#include <QAction>
#include <QToolButton>

namespace {

struct Mode {
    AppMode mode;
    int command;
    bool withText; // the modes of daily work carry their names
    const char* logName;
};

constexpr Mode s_modes[] = {
    {AppMode::Manage, Cmd::ManageMode, true, "Manage"},
    {AppMode::Media, Cmd::MediaMode, true, "Media"},
    {AppMode::View, Cmd::ViewMode, true, "View"},
    {AppMode::Develop, Cmd::DevelopMode, true, "Develop"},
    {AppMode::Edit, Cmd::EditMode, true, "Edit"},
    {AppMode::People, Cmd::PeopleMode, false, "People"},
    {AppMode::Online, Cmd::OnlineMode, false, "Online"},
    {AppMode::Dashboard, Cmd::DashboardMode, false, "Statistics"},
};

// Follows its action also where the action isn't shown: a button by itself would stay as an empty place.
class CModeButton : public QToolButton {
public:
    CModeButton(QAction* action, bool withText)
    {
        setDefaultAction(action);
        setAccessibleName(action->toolTip());
        setIconSize({16, 16});
        setToolButtonStyle(withText ? Qt::ToolButtonTextBesideIcon : Qt::ToolButtonIconOnly);
        setFixedHeight(Look::ControlHeight);
        setFocusPolicy(Qt::TabFocus);
        setVisible(action->isVisible());
        connect(action, &QAction::changed, this, [this, action] { setVisible(action->isVisible()); });
    }
};

} // namespace

int ModeCommand(AppMode mode)
{
    const auto* found
        = std::find_if(std::begin(s_modes), std::end(s_modes), [=](auto& row) { return row.mode == mode; });
    return found == std::end(s_modes) ? 0 : found->command;
}

AppMode ModeOfCommand(int command)
{
    const auto* found
        = std::find_if(std::begin(s_modes), std::end(s_modes), [=](auto& row) { return row.command == command; });
    return found == std::end(s_modes) ? AppMode::None : found->mode;
}

QString ModeSwitchTimingLine(int command)
{
    const auto* found = std::ranges::find(s_modes, command, &Mode::command);
    return found == std::end(s_modes)
        ? QString()
        : QStringLiteral("%1 Mode General:\ttotal_time:\t<total>\n").arg(QLatin1String(found->logName));
}

CMirellModeToolBar::CMirellModeToolBar(CommandActions& actions, QWidget* parent)
    : QWidget(parent)
{
    setAccessibleName(orv::Str(29217, "Modes"));
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(2);
    for (const Mode& mode : s_modes)
        row->addWidget(new CModeButton(actions.Get(mode.command), mode.withText));
}

void CMirellModeToolBar::SetActiveMode(AppMode mode)
{
    m_activeMode = mode;
}
