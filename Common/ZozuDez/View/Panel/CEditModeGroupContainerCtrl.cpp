#include "Common/ZozuDez/View/Panel/CEditModeGroupContainerCtrl.h"

#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"

#include <QGridLayout>
#include <QToolButton>

namespace orv {

namespace {

constexpr int LongName = 100; // in pixels: two that are longer wouldn't fit into the pane as it comes

} // namespace

CEditModeGroupContainerCtrl::CEditModeGroupContainerCtrl(const QString& listName, QWidget* parent)
    : QScrollArea(parent)
    , m_listName(listName)
{
    setFrameShape(QFrame::NoFrame);
    setWidgetResizable(true);
    setFocusPolicy(Qt::NoFocus);
    auto* content = new QWidget;
    m_pColumn = new QVBoxLayout(content);
    m_pColumn->setContentsMargins(0, 0, 0, 0);
    m_pColumn->setSpacing(0);
    m_pColumn->addStretch();
    setWidget(content);
}

CPropsGroup* CEditModeGroupContainerCtrl::AddGroup(const QString& title, bool startsOpen)
{
    auto* group = new CPropsGroup(title, CPropsGroup::Style::Panel);
    AddGroup(group, startsOpen);
    return group;
}

void CEditModeGroupContainerCtrl::AddGroup(CPropsGroup* group, bool startsOpen)
{
    const QString key = QStringLiteral(R"(Edit\GroupExpandStates\)") + m_listName, title = group->GetTitle();
    group->SetOpen(EditSettingsKey(key).GetDWORD(title, startsOpen));
    connect(group, &CPropsGroup::OpenChanged, this,
        [key, title](bool open) { EditSettingsKey(key).SetDWORD(title, open); });
    m_pColumn->insertWidget(m_pColumn->count() - 1, group);
    m_groups.push_back(group);
}

CPropsGroup* CEditModeGroupContainerCtrl::AddItems(const QString& title, std::vector<Item> items)
{
    CPropsGroup* group = AddGroup(title);
    auto* cells = new QGridLayout;
    group->Body()->addLayout(cells);
    cells->setSpacing(0);
    cells->setColumnStretch(0, 1);
    cells->setColumnStretch(1, 1);
    int place = 0;
    const auto isShort = [this](const Item& item) { return fontMetrics().horizontalAdvance(item.text) <= LongName; };
    std::ranges::stable_partition(items, isShort);
    for (const Item& item : items) {
        QToolButton* button = TextButton(item.icon, item.text);
        const int columns = isShort(item) ? 1 : 2;
        button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        button->installEventFilter(this);
        connect(button, &QToolButton::clicked, this, [this, id = item.id] { Q_EMIT ItemClicked(id); });
        place += columns == 2 ? place % 2 : 0;
        cells->addWidget(button, place / 2, place % 2, 1, columns);
        place += columns;
        m_items.emplace_back(item.id, button);
    }
    return group;
}

void CEditModeGroupContainerCtrl::ShowIcons(bool show)
{
    for (const auto& [id, button] : m_items)
        button->setToolButtonStyle(show ? Qt::ToolButtonTextBesideIcon : Qt::ToolButtonTextOnly);
}

void CEditModeGroupContainerCtrl::EnableItem(int id, bool enabled)
{
    for (const auto& [itemId, button] : m_items)
        if (itemId == id)
            button->setEnabled(enabled);
}

bool CEditModeGroupContainerCtrl::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Enter || event->type() == QEvent::Leave)
        for (const auto& [id, button] : m_items)
            if (button == watched)
                Q_EMIT ItemHovered(event->type() == QEvent::Enter ? id : 0);
    return QScrollArea::eventFilter(watched, event);
}

} // namespace orv
