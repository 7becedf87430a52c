#include "Products/Mirell/Properties/CPropsGroupContainer.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QVBoxLayout>

#include <utility>

CPropsGroupContainer::CPropsGroupContainer(const CDataManager& dataManager, QString page, QWidget* parent)
    : CPropsColumn(parent)
    , m_dataManager(dataManager)
    , m_page(std::move(page))
{
}

void CPropsGroupContainer::SetFields(const std::vector<METADATA_TAG>& tags)
{
    if (tags == m_tags)
        return;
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
    SetGroups(groups);
}

CPropsGroupContainer::Group CPropsGroupContainer::MakeGroup(
    const PropsGroupInfo& info, const std::vector<METADATA_TAG>& tags)
{
    Group group{new CPropsGroup(orv::Str(info.title)), {}};
    group.widget->RememberOpen(m_page, info.startsOpen);
    for (const METADATA_TAG tag : tags) {
        CPropsControl* row = MakePropsControl(m_dataManager.GetFieldDefinition(tag), group.widget);
        group.widget->Body()->addWidget(row);
        group.rows.push_back(row);
        connect(row, &CPropsControl::Modified, this, [this, row] { OnRowModified(*row); });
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
    std::vector<FieldEdit> edits;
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
