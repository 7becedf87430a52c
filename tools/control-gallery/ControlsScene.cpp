#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/CChip.h"
#include "Common/ThemeLib/Controls/CChoiceWindowBtn.h"
#include "Common/ThemeLib/Controls/CMirellMultiToggleButton.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Controls/CMirellStaticCustomWordWrap.h"
#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/ThemeLib/List/CMirellListCtrl.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Products/Mirell/Controls/CRatingCtrl.h"
#include "tools/control-gallery/Scenes.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>
#include <QTabWidget>
#include <QToolButton>
#include <QTreeWidget>

using namespace Qt::StringLiterals;

namespace {

template<typename Widget>
Widget* Disabled(Widget* widget)
{
    widget->setEnabled(false);
    return widget;
}

template<typename Button>
Button* Checked(Button* button)
{
    button->setCheckable(true);
    button->setChecked(true);
    return button;
}

QComboBox* Choice(const QStringList& items)
{
    auto* box = new QComboBox;
    box->addItems(items);
    box->setAccessibleName(items.first());
    return box;
}

QWidget* Row(std::initializer_list<QWidget*> widgets, int spacing = 8)
{
    auto* whole = new QWidget;
    auto* row = new QHBoxLayout(whole);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(spacing);
    for (QWidget* widget : widgets)
        row->addWidget(widget);
    row->addStretch();
    return whole;
}

QVBoxLayout* Column(std::initializer_list<QWidget*> widgets)
{
    auto* column = new QVBoxLayout;
    column->setSpacing(Look::RowGap);
    for (QWidget* widget : widgets)
        column->addWidget(widget);
    column->addStretch();
    return column;
}

QLineEdit* Field(const QString& text, const QString& prompt = {})
{
    auto* edit = new QLineEdit(text);
    edit->setPlaceholderText(prompt);
    edit->setAccessibleName(text.isEmpty() ? prompt : text);
    return edit;
}

QTreeWidget* Tree()
{
    auto* tree = new QTreeWidget;
    tree->setProperty(StyleMark::Framed, true);
    tree->setAccessibleName(u"Folders"_s);
    tree->setHeaderLabels({u"Name"_s, u"Files"_s});
    const auto add = [](auto* parent, const QString& icon, const QStringList& texts, Qt::CheckState state) {
        auto* item = new QTreeWidgetItem(parent, texts);
        item->setIcon(0, ThemeIcon(icon, CheckedIcon::Plain));
        item->setCheckState(0, state);
        item->setTextAlignment(1, Qt::AlignRight | Qt::AlignVCenter);
        item->setExpanded(true);
        return item;
    };
    auto* pictures = add(tree, u"folder2-open"_s, {u"Pictures"_s, u"3,719"_s}, Qt::PartiallyChecked);
    tree->setCurrentItem(add(pictures, u"folder"_s, {u"Selected"_s, u"811"_s}, Qt::Checked));
    add(pictures, u"folder"_s, {u"Garden"_s, u"1,406"_s}, Qt::Unchecked);
    auto* away = add(tree, u"hdd"_s, {u"Archive, disabled"_s, u"640"_s}, Qt::Unchecked);
    away->setDisabled(true);
    pictures->setExpanded(true);
    tree->header()->resizeSection(0, 220);
    tree->setFixedHeight(150);
    return tree;
}

QSlider* Slider(Qt::Orientation orientation, int value)
{
    auto* slider = new QSlider(orientation);
    slider->setValue(value);
    slider->setAccessibleName(u"Size"_s);
    orientation == Qt::Horizontal ? slider->setMinimumWidth(150) : slider->setFixedHeight(80);
    return slider;
}

QProgressBar* Progress(int value, int maximum)
{
    auto* progress = new QProgressBar;
    progress->setRange(0, maximum);
    progress->setValue(value);
    progress->setTextVisible(false);
    progress->setFixedHeight(12);
    return progress;
}

QWidget* Files()
{
    auto* files = new CMirellListCtrl({u"Name"_s, u"Size"_s});
    files->setProperty(StyleMark::Framed, true);
    files->setAccessibleName(u"Files"_s);
    files->SetFadesTicked(true);
    for (const QString& name : {u"ticked.jpg"_s, u"marked.jpg"_s, u"plain.jpg"_s})
        (new QTreeWidgetItem(files, {name, u"4 MB"_s}))
            ->setCheckState(0, name == u"ticked.jpg" ? Qt::Checked : Qt::Unchecked);
    files->MarkRow(1, true);
    files->setFixedHeight(104);
    return files;
}

QWidget* Path()
{
    auto* path = new CMirellStaticCustomWordWrap;
    path->SetBreakCharacters(u"/"_s);
    path->setText(u"/home/ann/Pictures/2026/Summer holidays/Lake Garda/Selected"_s);
    return path;
}

QLayout* Panel()
{
    auto* panel = new QVBoxLayout;
    panel->setSpacing(0);
    auto* group = new CPropsGroup(u"Adjustment group"_s, CPropsGroup::Style::Panel);
    group->AddTool(u"arrow-return-left"_s, u"Reset"_s);
    group->AddTool(u"three-dots"_s, u"Presets"_s);
    group->AddSwitch(u"Use this group"_s);
    group->SetChanged(true);
    for (const QString& caption : {u"Exposure"_s, u"Contrast"_s}) {
        auto* row = new CMirellSpinControlAndSlider(caption, {.least = -100});
        row->SetValue(caption == u"Exposure" ? 35 : -24);
        group->Body()->addWidget(row);
    }
    auto* closed = new CPropsGroup(u"Closed group"_s, CPropsGroup::Style::Panel);
    closed->AddSwitch(u"Use this group"_s)->setChecked(false);
    closed->SetOpen(false);

    auto* chips = new CChipList;
    chips->SetItems({{u"Mountain"_s}, {u"4 to 5 stars"_s}});
    auto* rating = new CRatingCtrl;
    rating->SetRating(3);
    rating->SetLabel(2);
    auto* choices = new CChoiceWindowBtn;
    choices->setAccessibleName(u"Look in"_s);
    for (const QString& choice : {u"Captions"_s, u"Keywords"_s, u"Notes"_s})
        choices->AddChoice(choice, choice != u"Notes");

    panel->addWidget(group);
    panel->addWidget(closed);
    for (QWidget* widget : std::initializer_list<QWidget*>{chips, rating, choices, Files(), Path()}) {
        panel->addSpacing(Look::RowGap);
        panel->addWidget(widget);
    }
    return panel;
}

} // namespace

QWidget* MakeControlsScene()
{
    auto* window = new QWidget;
    window->setWindowTitle(u"Controls"_s);
    auto* columns = new QHBoxLayout(window);
    columns->setContentsMargins(20, 20, 20, 20);
    columns->setSpacing(36);

    auto* partly = new QCheckBox(u"Partly"_s);
    partly->setCheckState(Qt::PartiallyChecked);
    auto* number = new CMirellIntegerEdit(0, 99, 24);
    number->setAccessibleName(u"Count"_s);
    auto* editable = Choice({u"Editable choice"_s});
    editable->setEditable(true);
    auto* search = Field({}, u"Search this folder"_s);
    search->addAction(ThemeIcon(u"search"_s), QLineEdit::LeadingPosition);
    auto* menuButton = TextButton(u"funnel"_s, u"Filter"_s);
    auto* menu = new QMenu(menuButton);
    menu->addAction(ThemeIcon(u"star"_s), u"&Rated"_s)->setShortcut(Qt::CTRL | Qt::Key_R);
    QAction* tagged = menu->addAction(u"&Tagged"_s);
    tagged->setCheckable(true);
    tagged->setChecked(true);
    menu->addSeparator();
    menu->addAction(u"&Disabled"_s)->setEnabled(false);
    menu->addMenu(u"&More"_s)->addAction(u"&Item"_s);
    menuButton->setMenu(menu);
    menuButton->setPopupMode(QToolButton::InstantPopup);

    auto* focused = Field(u"With the keyboard"_s);
    columns->addLayout(
        Column({Heading(u"Buttons"_s),
            Row({PushButton(u"Export"_s, ButtonKind::Default), PushButton(u"Cancel"_s),
                Checked(PushButton(u"Chosen"_s)), Disabled(PushButton(u"Disabled"_s))}),
            Row({IconButton(u"tag"_s, u"Tag"_s), Checked(IconButton(u"grid"_s, u"Thumbnails"_s)),
                    Disabled(IconButton(u"printer"_s, u"Print"_s)), menuButton,
                    Checked(TextButton(u"eye"_s, u"Switched on"_s))},
                4),
            Heading(u"Fields"_s), focused, Field({}, u"What belongs in here"_s), search, Disabled(Field(u"Disabled"_s)),
            Row({Choice({u"A choice"_s, u"Another"_s}), number, Disabled(Choice({u"Disabled"_s})), editable}),
            Heading(u"Choices"_s),
            Row({Checked(new QCheckBox(u"Ticked"_s)), new QCheckBox(u"Empty"_s), partly,
                    Disabled(new QCheckBox(u"Disabled"_s)), Disabled(Checked(new QCheckBox(u"Both"_s)))},
                18),
            Row({Checked(new QRadioButton(u"Chosen"_s)), new QRadioButton(u"Other"_s),
                    Disabled(new QRadioButton(u"Disabled"_s))},
                18),
            Row({new CMirellMultiToggleButton({{.text = u"Chosen"_s, .icon = u"grid"_s}, {.text = u"Other"_s},
                     {.icon = u"tag"_s, .tip = u"Tag"_s}}),
                Disabled(new CMirellMultiToggleButton({{.text = u"Disabled"_s}, {.text = u"Other"_s}}))})}),
        1);

    auto* tabs = new QTabWidget;
    tabs->addTab(Note(u"What the first tab says, in as many words as it needs to fill a second line of the page."_s),
        u"Folders"_s);
    tabs->addTab(new QWidget, u"Catalog"_s);
    tabs->setFixedHeight(110);
    auto* group = new QGroupBox(u"Group"_s);
    (new QVBoxLayout(group))->addWidget(new QCheckBox(u"With a box inside"_s));
    columns->addLayout(
        Column({Heading(u"Lists"_s), Tree(), Heading(u"Sliders and progress"_s),
            Row({Slider(Qt::Horizontal, 40), Disabled(Slider(Qt::Horizontal, 60)), Slider(Qt::Vertical, 30)}, 16),
            Progress(42, 100), Progress(0, 0), Heading(u"Pages"_s), tabs, group}),
        1);

    auto* empty = new QVBoxLayout;
    empty->addLayout(Panel());
    empty->addWidget(EmptyState(u"images"_s, u"No pictures here yet"_s,
        u"Import from a camera, or drop files into this folder."_s, PushButton(u"Import…"_s)));
    columns->addLayout(empty, 1);

    focused->setFocus();
    window->resize(1240, 620);
    return window;
}
