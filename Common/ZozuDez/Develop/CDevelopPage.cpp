#include "Common/ZozuDez/Develop/CDevelopPage.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ZozuDez/Develop/CDevelopGroup.h"
#include "Common/ZozuDez/Develop/DevelopScope.h"

#include <QContextMenuEvent>
#include <QFrame>
#include <QMenu>
#include <QPushButton>
#include <QStackedWidget>
#include <QTabBar>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

const QString s_oneGroupValue = u"AutoCollapse"_s;

bool OpensOneGroupAtATime()
{
    return GetDevelopKey().GetDWORD(s_oneGroupValue, 0);
}

} // namespace

CDevelopPage::CDevelopPage(CDevelopPreview& preview, QWidget* parent)
    : QWidget(parent)
    , m_preview(preview)
    , m_pFetchButtons(new QHBoxLayout)
    , m_pTabs(new QTabBar(this))
    , m_pColumns(new QStackedWidget(this))
{
    m_pTabs->setAccessibleName(Str(150184, "Develop settings"));
    m_pTabs->setUsesScrollButtons(false);
    for (const DevelopTab tab : AllDevelopTabs) {
        m_pTabs->addTab(GetTabTitle(tab));
        m_pColumns->addWidget(new CPropsColumn);
    }
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addWidget(m_pTabs);
    all->addLayout(MakeMenus());
    all->addWidget(Divider());
    all->addWidget(m_pColumns, 1);
    all->addWidget(Divider());
    all->addLayout(MakeButtons());

    const auto enable = [this] { m_pColumns->setEnabled(m_preview.Session().IsOpen()); };
    connect(&preview.Session(), &CDevelopSession::Opened, this, enable);
    enable();
    connect(m_pTabs, &QTabBar::currentChanged, this, &CDevelopPage::ShowTab);
    connect(&preview.Session(), &CDevelopSession::Settled, this, &CDevelopPage::MarkTabs);
    ShowTab();
    MarkTabs();
}

QLayout* CDevelopPage::MakeMenus()
{
    QToolButton* presets = TextButton(u"bookmark-star"_s, Str(150185, "Presets"));
    connect(presets, &QToolButton::clicked, this, [this, presets] { ShowScopeMenu(m_preview, {}, presets); });
    QToolButton* more = IconButton(u"three-dots"_s, Str(150186, "More for this tab"));
    connect(more, &QToolButton::clicked, this, [this, more] {
        const DevelopTab tab = GetTab();
        ShowScopeMenu(m_preview,
            {GetTabTitle(tab), CORVPreset::PresetTypes(CORVPreset::PRESET_DEVELOP_TAB_TUNE + int(tab)),
                GetTabGroups(tab)},
            more);
    });
    auto* row = new QHBoxLayout;
    row->setContentsMargins(Look::Step * 2, Look::Step, Look::Step * 2, Look::Step);
    row->addLayout(m_pFetchButtons);
    row->addStretch();
    row->addWidget(presets);
    row->addWidget(more);
    return row;
}

QLayout* CDevelopPage::MakeButtons()
{
    QPushButton *reset = PushButton(Str(150009, "Reset")), *cancel = PushButton(Str(150187, "Cancel")),
                *save = PushButton(Str(150014, "Save"), ButtonKind::Default);
    connect(reset, &QPushButton::clicked, this, [this] { ResetScope(m_preview.Session(), {}); });
    connect(cancel, &QPushButton::clicked, this, &CDevelopPage::CancelClicked);
    connect(save, &QPushButton::clicked, this, &CDevelopPage::SaveClicked);
    auto* row = new QHBoxLayout;
    row->setContentsMargins(Look::PaneMargin, Look::RowGap, Look::PaneMargin, Look::RowGap);
    row->setSpacing(Look::Step * 2);
    row->addWidget(reset);
    row->addStretch();
    row->addWidget(cancel);
    row->addWidget(save);
    return row;
}

DevelopTab CDevelopPage::GetTab() const
{
    return DevelopTab(m_pTabs->currentIndex());
}

void CDevelopPage::SelectTab(DevelopTab tab)
{
    m_pTabs->setCurrentIndex(int(tab));
}

void CDevelopPage::ShowTab()
{
    m_preview.EndTool();
    m_pColumns->setCurrentIndex(m_pTabs->currentIndex());
    auto* column = static_cast<CPropsColumn*>(m_pColumns->currentWidget());
    if (column->widget())
        return;
    std::vector<CPropsGroup*> groups;
    for (const DevelopGroupInfo& info : GetDevelopGroups())
        if (info.tab == GetTab()) {
            auto* group = new CDevelopGroup(info, m_preview);
            groups.push_back(group);
            connect(group, &CPropsGroup::OpenChanged, this, [this, group](bool isOpen) {
                if (isOpen && OpensOneGroupAtATime())
                    for (CDevelopGroup* other : m_pColumns->currentWidget()->findChildren<CDevelopGroup*>())
                        if (other != group)
                            other->Unfold(false);
            });
            if (info.icon)
                AddFetchButton(*group, info);
        }
    column->SetGroups(groups);
}

// Those with a changed group have its dot, so that nobody has to look through all four.
void CDevelopPage::MarkTabs()
{
    for (const DevelopTab tab : AllDevelopTabs) {
        const bool isChanged = std::ranges::any_of(GetDevelopGroups(), [&](const DevelopGroupInfo& group) {
            return group.tab == tab && GetGroupState(group, m_preview.Session()).isChanged;
        });
        const QString title = GetTabTitle(tab);
        m_pTabs->setTabText(int(tab), isChanged ? title + u" •"_s : title);
        m_pTabs->setAccessibleTabName(int(tab), title);
        m_pTabs->setTabToolTip(int(tab), isChanged ? Str(115082, "%1, changed").arg(title) : QString());
    }
}

void CDevelopPage::AddFetchButton(CDevelopGroup& group, const DevelopGroupInfo& info)
{
    QToolButton* button = IconButton(QString::fromLatin1(info.icon), group.GetTitle());
    button->setCheckable(true);
    m_pFetchButtons->addWidget(button);
    connect(m_pTabs, &QTabBar::currentChanged, button,
        [button, &info](int tab) { button->setVisible(tab == int(info.tab)); });
    connect(&group, &CDevelopGroup::ToolToggled, button, &QToolButton::setChecked);
    connect(button, &QToolButton::clicked, &group, [this, &group, button](bool isDown) {
        for (CDevelopGroup* other : m_pColumns->currentWidget()->findChildren<CDevelopGroup*>())
            if (other != &group && other->IsFetched())
                other->Fetch(false);
        group.Fetch(isDown && m_preview.Session().IsOpen());
        button->setChecked(group.IsFetched());
        static_cast<CPropsColumn*>(m_pColumns->currentWidget())->ensureVisible(0, 0);
    });
}

void CDevelopPage::UnfoldGroups(bool open)
{
    for (CDevelopGroup* group : m_pColumns->currentWidget()->findChildren<CDevelopGroup*>())
        group->Unfold(open);
}

CDevelopGroup* CDevelopPage::GetGroup(int index) const
{
    QList<CDevelopGroup*> groups = m_pColumns->currentWidget()->findChildren<CDevelopGroup*>();
    groups.removeIf([](const CDevelopGroup* group) { return group->isHidden(); });
    return groups.value(index);
}

void CDevelopPage::OpenGroup(int index)
{
    CDevelopGroup* const group = GetGroup(index);
    if (!group)
        return;
    group->Unfold(true);
    group->findChild<CPropsGroupTitle*>()->setFocus(Qt::ShortcutFocusReason); // which brings it into view
}

void CDevelopPage::SwitchGroup(int index)
{
    if (CDevelopGroup* const group = GetGroup(index))
        group->Switch();
}

QAbstractButton* CDevelopPage::FindButton(const QString& name) const
{
    auto* const button = m_pColumns->currentWidget()->findChild<QAbstractButton*>(name);
    return button && button->isVisible() && button->isEnabled() ? button : nullptr;
}

void CDevelopPage::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu(this);
    menu.addAction(Str(150188, "Open all groups"), [this] {
        GetDevelopKey().SetDWORD(s_oneGroupValue, 0);
        UnfoldGroups(true);
    });
    menu.addAction(Str(150189, "Close all groups"), [this] { UnfoldGroups(false); });
    QAction* one = menu.addAction(
        Str(301120, "One open at a time"), [](bool isOn) { GetDevelopKey().SetDWORD(s_oneGroupValue, isOn); });
    one->setCheckable(true);
    one->setChecked(OpensOneGroupAtATime());
    menu.exec(event->globalPos());
}

} // namespace orv
