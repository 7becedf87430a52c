#include "Products/Mirell/Properties/CPropsGroupContainer.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/CMultiValuePickerDialog.h"
#include "Products/Mirell/Properties/CMultiValueRichEditCtrl.h"
#include "Products/Mirell/Properties/CPropsFactsGroup.h"

#include <QContextMenuEvent>
#include <QGuiApplication>
#include <QMenu>
#include <QVBoxLayout>

#include <ranges>
#include <utility>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

orv::RegKey PageKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\PropertiesPane\\Metadata"_s};
}

const QString s_closesOthers = u"AutoCollapse"_s;

bool ClosesOthers()
{
    return PageKey().GetDWORD(s_closesOthers, 1) != 0;
}

} // namespace

CPropsGroupContainer::CPropsGroupContainer(CDataManager& dataManager, QWidget* parent)
    : CPropsColumn(parent)
    , m_dataManager(dataManager)
{
}

void CPropsGroupContainer::SetFields(const std::vector<METADATA_TAG>& tags, const QString& view)
{
    m_page = u"Metadata\\Views\\"_s + view;
    m_tags = tags;
    m_groups.clear();
    std::vector<CPropsGroup*> groups;
    for (const PropsGroupInfo& info : GetPropsGroups()) {
        std::vector<METADATA_TAG> rows;
        for (const METADATA_TAG tag : tags)
            if (GetPropsGroupOf(tag) == info.title)
                rows.push_back(tag);
        if (rows.empty())
            continue;
        m_groups.push_back(MakeGroup(info, rows));
        groups.push_back(m_groups.back().widget);
    }
    m_makerNote = new CPropsFactsGroup(Str(59133, "The camera's own notes"));
    m_makerNote->RememberOpen(m_page);
    m_makerNote->hide();
    groups.push_back(m_makerNote);
    SetGroups(groups);
    for (CPropsGroup* group : groups)
        connect(group, &CPropsGroup::OpenChanged, this, [this, group](bool isOpen) {
            if (isOpen)
                OnOpened(group);
        });
}

void CPropsGroupContainer::ShowMakerNote(const MakerNoteFacts& note)
{
    m_makerNote->SetTitle(note.maker);
    m_makerNote->Show(note.facts);
}

CPropsGroupContainer::Group CPropsGroupContainer::MakeGroup(
    const PropsGroupInfo& info, const std::vector<METADATA_TAG>& tags)
{
    Group group{new CPropsGroup(Str(info.title)), {}};
    group.widget->RememberOpen(m_page, info.startsOpen);
    for (const METADATA_TAG tag : tags) {
        CPropsControl* row = MakePropsControl(m_dataManager.GetFieldDefinition(tag), group.widget);
        group.widget->Body()->addWidget(row);
        group.rows.push_back(row);
        connect(row, &CPropsControl::Modified, this, [this, row] { OnRowModified(*row); });
        connect(row, &CPropsControl::ListRequested, this, [this, row] { ShowList(*row); });
        connect(row, &CPropsControl::SeparatorsFound, this, [this, tag] { Q_EMIT SeparatorsFound(tag); });
    }
    return group;
}

void CPropsGroupContainer::OnRowModified(const CPropsControl& row)
{
    CPropsControl* paired = FindRow(GetPairedField(row.GetTag()));
    if (paired && !std::exchange(m_isMirroring, true)) {
        FieldEdit edit = row.GetEdit();
        edit.tag = paired->GetTag();
        paired->TakeEdit(edit);
        m_isMirroring = false;
    }
    Q_EMIT Modified();
}

void CPropsGroupContainer::ShowValues(const MergedValueMap& values)
{
    const MergedValue none;
    m_withoutRow.clear();
    for (const Group& group : m_groups)
        for (CPropsControl* row : group.rows) {
            const auto found = values.find(row->GetTag());
            row->ShowValue(found == values.end() ? none : found->second);
        }
    HideEmptyRows(values);
}

void CPropsGroupContainer::HideEmptyRows(const MergedValueMap& values)
{
    for (const Group& group : m_groups) {
        bool hasRows = false;
        for (CPropsControl* row : group.rows) {
            const auto found = values.find(row->GetTag());
            const bool isShown = !row->IsFact() || (found != values.end() && !found->second.IsEmpty());
            row->setVisible(isShown);
            hasRows |= isShown;
        }
        group.widget->setVisible(hasRows);
    }
}

void CPropsGroupContainer::ShowLoading()
{
    for (const Group& group : m_groups)
        for (CPropsControl* row : group.rows)
            row->ShowLoading();
}

void CPropsGroupContainer::SetLocked(bool locked)
{
    for (const Group& group : m_groups)
        for (CPropsControl* row : group.rows)
            row->SetLocked(locked && !IsCatalogField(row->GetTag()));
}

std::vector<FieldEdit> CPropsGroupContainer::GetEdits() const
{
    std::vector<FieldEdit> edits = m_withoutRow;
    for (const Group& group : m_groups)
        for (const CPropsControl* row : group.rows)
            if (row->IsModified()) {
                FieldEdit edit = row->GetEdit();
                edits.push_back(edit);
                if (const METADATA_TAG paired = GetPairedField(edit.tag); paired >= 0 && !FindRow(paired)) {
                    edit.tag = paired;
                    edits.push_back(std::move(edit));
                }
            }
    return edits;
}

CPropsControl* CPropsGroupContainer::FindRow(METADATA_TAG tag) const
{
    for (const Group& group : m_groups)
        for (CPropsControl* row : group.rows)
            if (row->GetTag() == tag)
                return row;
    return nullptr;
}

void CPropsGroupContainer::FocusField(METADATA_TAG tag)
{
    for (const Group& group : m_groups)
        for (CPropsControl* row : group.rows)
            if (row->GetTag() == tag) {
                group.widget->SetOpen(true);
                row->setFocus(Qt::ShortcutFocusReason);
                ensureWidgetVisible(row);
                return;
            }
}

void CPropsGroupContainer::TakeEdits(const std::vector<FieldEdit>& edits)
{
    for (const FieldEdit& edit : edits) {
        std::erase_if(m_withoutRow, [&](const FieldEdit& other) { return other.tag == edit.tag; });
        CPropsControl* row = FindRow(edit.tag);
        if (row && !row->IsFact())
            row->TakeEdit(edit);
        else
            m_withoutRow.push_back(edit);
    }
    Q_EMIT Modified();
}

void CPropsGroupContainer::ShowList(CPropsControl& row)
{
    CMultiValueRichEditCtrl& edit = *FindValuesEdit(row);
    CMultiValuePickerDialog dialog(window(), m_dataManager, row.GetTag(), edit.GetValues(), edit.GetPartial());
    if (dialog.exec() == QDialog::Accepted)
        edit.ChangeValues(dialog.GetValues(), dialog.GetPartial());
    row.setFocus();
}

std::vector<CPropsGroup*> CPropsGroupContainer::FindGroups() const
{
    std::vector<CPropsGroup*> groups;
    for (const Group& group : m_groups)
        if (group.widget->isVisibleTo(widget()))
            groups.push_back(group.widget);
    if (m_makerNote && m_makerNote->isVisibleTo(widget()))
        groups.push_back(m_makerNote);
    return groups;
}

void CPropsGroupContainer::OnOpened(const CPropsGroup* group)
{
    const bool isShift = QGuiApplication::keyboardModifiers() & Qt::ShiftModifier;
    if (ClosesOthers() != isShift)
        MakeRoomFor(group);
}

void CPropsGroupContainer::MakeRoomFor(const CPropsGroup* group)
{
    for (CPropsGroup* other : FindGroups() | std::views::reverse)
        if (other != group && other->IsOpen() && widget()->sizeHint().height() > viewport()->height()) {
            other->SetOpen(false);
            Q_EMIT other->OpenChanged(false); // so that it is remembered
        }
}

void CPropsGroupContainer::SetAllOpen(bool isOpen)
{
    for (CPropsGroup* group : FindGroups())
        if (group->IsOpen() != isOpen) {
            const QSignalBlocker quiet(this);
            group->SetOpen(isOpen);
            Q_EMIT group->OpenChanged(isOpen);
        }
}

void CPropsGroupContainer::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu;
    menu.addAction(Str(22189, "&Open all groups"), this, [this] {
        PageKey().SetDWORD(s_closesOthers, 0);
        SetAllOpen(true);
    });
    menu.addAction(Str(22190, "&Close all groups"), this, [this] { SetAllOpen(false); });
    QAction* closes = menu.addAction(Str(22191, "Close other groups &automatically"), this, [this](bool isOn) {
        PageKey().SetDWORD(s_closesOthers, isOn);
        if (isOn)
            MakeRoomFor(nullptr);
    });
    closes->setCheckable(true);
    closes->setChecked(ClosesOthers());
    menu.exec(event->globalPos());
}
