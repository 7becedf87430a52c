#include "Products/Mirell/Chrome/CMirellModeToolBar.h"

#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Chrome/Commands.h"

#include <QAction>
#include <QStyleOptionToolButton>
#include <QToolButton>

#include <set>

using namespace Qt::StringLiterals;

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

orv::RegKey LookKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\ModeButtons"_s};
}

const Mode& RowOf(AppMode mode)
{
    return *std::ranges::find(s_modes, mode, &Mode::mode);
}

// Follows its action also where the action isn't shown: a button by itself would stay as an empty place.
class CModeButton : public QToolButton {
public:
    CModeButton(QAction* action, AppMode mode)
        : m_mode(mode)
    {
        s_all.insert(this);
        setDefaultAction(action);
        setAccessibleName(action->toolTip());
        setIconSize({16, 16});
        setFixedHeight(Look::ControlHeight);
        setFocusPolicy(Qt::TabFocus);
        ApplyLook();
        connect(action, &QAction::changed, this, &CModeButton::ApplyLook);
    }
    ~CModeButton() override { s_all.erase(this); }

    void ApplyLook()
    {
        const ModeButtonLook look = GetModeButtonLook(m_mode);
        const bool lacksRoom = look == ModeButtonLook::IconAndName
            && (m_room == Room::Icons || (m_room == Room::ActiveName && !defaultAction()->isChecked()));
        setToolButtonStyle(look == ModeButtonLook::Name     ? Qt::ToolButtonTextOnly
                : look == ModeButtonLook::Icon || lacksRoom ? Qt::ToolButtonIconOnly
                                                            : Qt::ToolButtonTextBesideIcon);
        setVisible(defaultAction()->isVisible() && look != ModeButtonLook::Hidden);
    }

    enum class Room { Names, ActiveName, Icons };
    void SetRoom(Room room)
    {
        if (std::exchange(m_room, room) != room)
            ApplyLook();
    }

    [[nodiscard]] int GetWidth(Room room) const
    {
        if (isHidden())
            return 0;
        if (GetModeButtonLook(m_mode) != ModeButtonLook::IconAndName)
            return sizeHint().width();
        QStyleOptionToolButton option;
        initStyleOption(&option);
        const bool hasName = room == Room::Names || (room == Room::ActiveName && defaultAction()->isChecked());
        option.toolButtonStyle = hasName ? Qt::ToolButtonTextBesideIcon : Qt::ToolButtonIconOnly;
        return style()->sizeFromContents(QStyle::CT_ToolButton, &option, {}, this).width();
    }

    static inline std::set<CModeButton*> s_all;

private:
    AppMode m_mode;
    Room m_room = Room::Names;
};

} // namespace

std::vector<AppMode> GetModes()
{
    std::vector<AppMode> modes;
    std::ranges::transform(s_modes, std::back_inserter(modes), &Mode::mode);
    return modes;
}

ModeButtonLook GetUsualModeButtonLook(AppMode mode)
{
    return RowOf(mode).withText ? ModeButtonLook::IconAndName : ModeButtonLook::Icon;
}

ModeButtonLook GetModeButtonLook(AppMode mode)
{
    const ModeButtonLook usual = GetUsualModeButtonLook(mode);
    const auto stored = LookKey().GetDWORD(QString::fromLatin1(RowOf(mode).logName), uint32_t(usual));
    const bool isKnown = stored < uint32_t(ModeButtonLook::Hidden)
        || (stored == uint32_t(ModeButtonLook::Hidden) && mode != AppMode::Manage); // the way back stays
    return isKnown ? ModeButtonLook(stored) : usual;
}

void SetModeButtonLook(AppMode mode, ModeButtonLook look)
{
    LookKey().SetDWORD(QString::fromLatin1(RowOf(mode).logName), uint32_t(look));
    for (CModeButton* button : CModeButton::s_all)
        button->ApplyLook();
}

int ModeCommand(AppMode mode)
{
    const auto* found
        = std::find_if(std::begin(s_modes), std::end(s_modes), [=](auto& row) { return row.mode == mode; });
    return found == std::end(s_modes) ? 0 : found->command;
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
        row->addWidget(new CModeButton(actions.Get(mode.command), mode.mode));
}

bool CMirellModeToolBar::FitInto(int width)
{
    using Room = CModeButton::Room;
    std::vector<CModeButton*> buttons;
    for (int i = 0; i < layout()->count(); ++i)
        buttons.push_back(static_cast<CModeButton*>(layout()->itemAt(i)->widget()));
    const auto fits = [&](Room room) {
        int wanted = 0;
        for (const CModeButton* const button : buttons)
            wanted += button->GetWidth(room) + layout()->spacing();
        return wanted <= width;
    };
    const Room room = fits(Room::Names) ? Room::Names : fits(Room::ActiveName) ? Room::ActiveName : Room::Icons;
    for (CModeButton* button : buttons)
        button->SetRoom(room);
    return room != Room::Icons;
}
