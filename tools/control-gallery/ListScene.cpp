#include "Common/ThemeLib/List/GroupingListView.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "tools/control-gallery/Scenes.h"

#include <QAction>
#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

class SampleList : public GroupingListView {
public:
    SampleList()
    {
        setAccessibleName(u"Pictures"_s);
        SetMode(ListMode::Grid, {110, 92});
        SetGroups({6, 9, 4});
        SetExpanded(2, false);
        SetSelection({2, 3, 4}, 3);
    }

    QString GetRowText(int row) const override
    {
        const QStringList groups{u"January"_s, u"February"_s, u"March"_s};
        const ListLayout::Position place = Layout().Locate(row);
        return place.IsHeader() ? groups.value(place.group) : u"DSC_%1.NEF"_s.arg(412 + place.item, 4, 10, QChar(u'0'));
    }

protected:
    void DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state) override
    {
        const QRect cell = rect.adjusted(3, 3, -3, -3);
        if (state.selected)
            Look::Box(painter, cell, Look::Select(), state.focused ? Look::Accent() : QColor());
        const QRect picture = cell.adjusted(6, 6, -6, -24);
        painter.fillRect(picture, QColor::fromHsv(row * 37 % 360, 90, 150));
        painter.setFont(Look::Small());
        painter.setPen(state.selected ? Look::SelectText() : Look::Dim());
        painter.drawText(picture.adjusted(0, picture.height() + 2, 0, 20), Qt::AlignVCenter, GetRowText(row));
    }
};

// As it opens, but standing in the window.
QMenu* SampleMenu()
{
    auto* menu = new QMenu;
    menu->setWindowFlags(Qt::Widget);
    menu->addAction(ThemeIcon(u"arrow-left"_s), u"&Back"_s)->setShortcut(Qt::ALT | Qt::Key_Left);
    menu->setActiveAction(menu->addAction(ThemeIcon(u"arrow-clockwise"_s), u"&Under the pointer"_s));
    menu->addAction(u"Disabled"_s)->setEnabled(false);
    menu->addSeparator();
    for (const bool on : {true, false}) {
        QAction* choice = menu->addAction(on ? u"Switched on"_s : u"Switched off"_s);
        choice->setCheckable(true);
        choice->setChecked(on);
    }
    menu->addMenu(u"&More"_s)->addAction(u"Below"_s);
    return menu;
}

} // namespace

QWidget* MakeListScene()
{
    auto* window = new QWidget;
    auto* columns = new QHBoxLayout(window);
    columns->setContentsMargins({});
    columns->addWidget(new SampleList, 1);

    auto* side = new QVBoxLayout;
    side->setContentsMargins(0, Look::DialogMargin, Look::DialogMargin, Look::DialogMargin);
    side->addWidget(Heading(u"Menu"_s));
    side->addWidget(SampleMenu());
    side->addStretch();
    columns->addLayout(side);
    window->resize(860, 520);
    return window;
}
