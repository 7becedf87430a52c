#include "Products/Mirell/Properties/CPropsGroupContainer.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/CMultiValuePickerDialog.h"
#include "Products/Mirell/Properties/CMultiValueRichEditCtrl.h"
#include "Products/Mirell/Properties/CPropsFactsGroup.h"

#include <QVBoxLayout>

#include <utility>

using namespace Qt::StringLiterals;
using orv::Str;

CPropsGroupContainer::CPropsGroupContainer(CDataManager& dataManager, QWidget* parent)
    : CPropsFoldingColumn(u"Metadata"_s, parent)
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
    ShowGroups(groups);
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
    const METADATA_TAG pairedTag = row.GetEdit().standsAlone ? -1 : GetPairedField(row.GetTag());
    std::erase_if(m_withoutRow, [&](const FieldEdit& edit) { return edit.tag == pairedTag; });
    CPropsControl* paired = FindRow(pairedTag);
    if (!m_isMirroring)
        m_mirrored.erase(row.GetTag());
    if (paired && !std::exchange(m_isMirroring, true)) {
        m_mirrored.insert(pairedTag);
        FieldEdit edit = row.GetEdit();
        edit.tag = paired->GetTag();
        paired->TakeEdit(edit);
        m_isMirroring = false;
    }
    Q_EMIT Modified();
}

void CPropsGroupContainer::ShowValues(const MergedValueMap& values, Typed typed)
{
    const MergedValue none;
    const auto pictures = typed == Typed::Forgotten ? CPropsControl::Pictures::Others : CPropsControl::Pictures::Same;
    if (typed != Typed::Stays) {
        m_withoutRow.clear();
        m_mirrored.clear();
    }
    for (const Group& group : m_groups)
        for (CPropsControl* row : group.rows)
            if (typed != Typed::Stays || !row->IsModified()) {
                const auto found = values.find(row->GetTag());
                row->ShowValue(found == values.end() ? none : found->second, pictures);
            }
    HideEmptyRows(values);
}

void CPropsGroupContainer::HideEmptyRows(const MergedValueMap& values)
{
    for (const Group& group : m_groups) {
        bool hasRows = false;
        for (CPropsControl* row : group.rows) {
            const auto found = values.find(row->GetTag());
            // The size may be unknown for a moment, while a picture is read again: the fields below it stay where they
            // are.
            const bool isShown = !row->IsFact() || row->GetTag() == MDSF_IMAGE_DIMENSIONS
                || (found != values.end() && !found->second.IsEmpty());
            row->setVisible(isShown);
            hasRows |= isShown;
        }
        group.widget->setVisible(hasRows);
    }
}

void CPropsGroupContainer::ShowLoading(int pictures)
{
    m_withoutRow.clear();
    m_mirrored.clear();
    for (const Group& group : m_groups)
        for (CPropsControl* row : group.rows)
            row->ShowLoading(pictures);
}

void CPropsGroupContainer::GoOn()
{
    m_withoutRow.clear();
    m_mirrored.clear();
    for (const Group& group : m_groups)
        for (CPropsControl* row : group.rows)
            row->GoOn();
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
                edits.push_back(row->GetEdit());
                edits.back().isOfPair = m_mirrored.contains(row->GetTag());
            }
    AddPairedFields(edits);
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
    const QStringList known = edit.GetValues();
    CMultiValuePickerDialog dialog(window(), m_dataManager, row.GetTag(), known, edit.GetPartial());
    if (dialog.exec() == QDialog::Accepted) {
        if (edit.GetValues() == known) {
            edit.ChangeValues(dialog.GetValues(), dialog.GetPartial());
        } else { // those of the pictures came meanwhile: nobody saw them in the list, so they stay
            FieldEdit chosen{.tag = row.GetTag(), .added = dialog.GetValues()};
            chosen.added.removeIf([&](const QString& value) { return known.contains(value); });
            row.TakeEdit(chosen);
        }
    }
    row.setFocus();
}
