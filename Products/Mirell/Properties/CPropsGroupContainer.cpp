#include "Products/Mirell/Properties/CPropsGroupContainer.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/CPropsGroup.h"
#include "Products/Mirell/Properties/CPropsMetadataView.h"

#include <QVBoxLayout>

#include <utility>

using namespace Qt::StringLiterals;

namespace {

orv::RegKey StateKey(const QString& name)
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\PropertiesPane\\"_s + name};
}

} // namespace

CPropsGroupContainer::CPropsGroupContainer(const CDataManager& dataManager, QString stateKey, QWidget* parent)
    : QScrollArea(parent)
    , m_dataManager(dataManager)
    , m_stateKey(std::move(stateKey))
{
    setFrameShape(QFrame::NoFrame);
    setWidgetResizable(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::NoFocus);
}

void CPropsGroupContainer::SetFields(const std::vector<METADATA_TAG>& tags)
{
    if (tags == m_tags)
        return;
    m_tags = tags;
    m_groups.clear();
    auto* content = new QWidget;
    m_layout = new QVBoxLayout(content);
    m_layout->setContentsMargins(0, 0, 0, 0);
    m_layout->setSpacing(0);
    for (const auto& [title, startsOpen] : GetPropsGroups()) {
        std::vector<METADATA_TAG> rows;
        for (const METADATA_TAG tag : tags)
            if (GetPropsGroupOf(tag) == title)
                rows.push_back(tag);
        if (!rows.empty())
            AddGroup(title, startsOpen, rows);
    }
    m_layout->addStretch();
    setWidget(content); // the old rows go
}

void CPropsGroupContainer::AddGroup(int title, bool startsOpen, const std::vector<METADATA_TAG>& tags)
{
    Group group{new CPropsGroup(orv::Str(title)), {}};
    for (const METADATA_TAG tag : tags) {
        CPropsControl* row = MakePropsControl(m_dataManager.GetFieldDefinition(tag), group.widget);
        group.widget->Body()->addWidget(row);
        group.rows.push_back(row);
        connect(row, &CPropsControl::Modified, this, [this, row] { OnRowModified(*row); });
    }
    const QString name = group.widget->GetTitle();
    group.widget->SetOpen(StateKey(m_stateKey).GetDWORD(name, startsOpen));
    connect(group.widget, &CPropsGroup::OpenChanged, this,
        [this, name](bool open) { StateKey(m_stateKey).SetDWORD(name, open); });
    m_layout->addWidget(group.widget);
    m_groups.push_back(std::move(group));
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
