#include "Products/Mirell/Properties/CPropsFoldingColumn.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QContextMenuEvent>
#include <QGuiApplication>
#include <QMenu>

#include <ranges>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

const QString s_closesOthers = u"AutoCollapse"_s;

orv::RegKey PageKey(const QString& page)
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\PropertiesPane\\"_s + page};
}

} // namespace

CPropsFoldingColumn::CPropsFoldingColumn(const QString& page, QWidget* parent)
    : CPropsColumn(parent)
    , m_pageName(page)
{
}

void CPropsFoldingColumn::ShowGroups(const std::vector<CPropsGroup*>& groups)
{
    SetGroups(m_shownGroups = groups);
    for (CPropsGroup* const group : groups)
        connect(group, &CPropsGroup::OpenChanged, this, [this, group](bool isOpen) {
            const bool isShift = QGuiApplication::keyboardModifiers() & Qt::ShiftModifier;
            if (isOpen && ClosesOthers() != isShift)
                MakeRoomFor(group);
        });
}

bool CPropsFoldingColumn::ClosesOthers() const
{
    return PageKey(m_pageName).GetDWORD(s_closesOthers, 1) != 0;
}

void CPropsFoldingColumn::SetClosesOthers(bool closes) const
{
    PageKey(m_pageName).SetDWORD(s_closesOthers, closes);
}

std::vector<CPropsGroup*> CPropsFoldingColumn::FindGroups() const
{
    std::vector<CPropsGroup*> shown;
    std::ranges::copy_if(m_shownGroups, std::back_inserter(shown),
        [this](const CPropsGroup* group) { return group->isVisibleTo(widget()); });
    return shown;
}

void CPropsFoldingColumn::MakeRoomFor(const CPropsGroup* group)
{
    for (CPropsGroup* const other : FindGroups() | std::views::reverse)
        if (other != group && other->IsOpen() && widget()->sizeHint().height() > viewport()->height()) {
            other->SetOpen(false);
            Q_EMIT other->OpenChanged(false); // so that it is remembered
        }
}

void CPropsFoldingColumn::SetAllOpen(bool isOpen)
{
    for (CPropsGroup* const group : FindGroups())
        if (group->IsOpen() != isOpen) {
            const QSignalBlocker quiet(this);
            group->SetOpen(isOpen);
            Q_EMIT group->OpenChanged(isOpen);
        }
}

void CPropsFoldingColumn::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu;
    menu.addAction(Str(22189, "&Open all groups"), this, [this] {
        SetClosesOthers(false);
        SetAllOpen(true);
    });
    menu.addAction(Str(22190, "&Close all groups"), this, [this] { SetAllOpen(false); });
    QAction* const closes = menu.addAction(Str(22191, "Close other groups &automatically"), this, [this](bool isOn) {
        SetClosesOthers(isOn);
        if (isOn)
            MakeRoomFor(nullptr);
    });
    closes->setCheckable(true);
    closes->setChecked(ClosesOthers());
    menu.exec(event->globalPos());
}
