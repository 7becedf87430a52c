#include "Products/Mirell/Properties/CPropsMainDlg.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Products/Mirell/Properties/CMultiValueRichEditCtrl.h"
#include "Products/Mirell/Properties/CPropsGroupContainer.h"
#include "Products/Mirell/Properties/CPropsMetadataView.h"

#include <QVBoxLayout>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

CPropsMainDlg::CPropsMainDlg(const CDataManager& dataManager, QWidget* parent)
    : CPropertyDialog(parent)
    , m_dataManager(dataManager)
    , m_fields(new CPropsGroupContainer(dataManager, u"Metadata"_s))
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_fields);
    connect(m_fields, &CPropsGroupContainer::Modified, this, &CPropertyDialog::Modified);
}

void CPropsMainDlg::SetView(const QString& name)
{
    m_view = name;
    m_isPrepared = false;
}

void CPropsMainDlg::Prepare()
{
    if (std::exchange(m_isPrepared, true))
        return;
    // What every view begins with: which picture this is.
    std::vector<METADATA_TAG> tags{
        MDSF_FILE_NAME, MDSF_IMAGE_DIMENSIONS, MDSF_FILE_SIZETEXT, MDSF_EXIF_DATETIMEORIGINAL};
    for (const METADATA_TAG tag : CPropsMetadataView::Load(m_view))
        if (std::find(tags.begin(), tags.end(), tag) == tags.end())
            tags.push_back(tag);
    m_fields->SetFields(tags);
    CompleteKnownValues();
}

void CPropsMainDlg::SetKnownKeywords(const QStringList& names)
{
    m_keywords = names;
    CompleteKnownValues();
}

void CPropsMainDlg::CompleteKnownValues()
{
    for (const METADATA_TAG tag : m_fields->GetFields())
        if (CMultiValueRichEditCtrl* edit = FindValuesEdit(*m_fields->FindRow(tag))) {
            QStringList known = m_keywords; // what one person calls a thing is the same in both places
            for (const CDBLookupListItemRec& item : m_dataManager.GetFieldDefinition(tag).GetLookupItems())
                known += item.VALUE;
            known.removeDuplicates();
            known.sort(Qt::CaseInsensitive);
            edit->SetKnownValues(known);
        }
}

void CPropsMainDlg::FocusField(METADATA_TAG tag)
{
    Prepare();
    m_fields->FocusField(tag);
}

bool CPropsMainDlg::IsApplicable(const CDirRefTable& selection) const
{
    return std::any_of(selection.begin(), selection.end(), [](const auto& entry) { return !entry->IsFolder(); });
}

std::vector<METADATA_TAG> CPropsMainDlg::GetTags()
{
    Prepare();
    return m_fields->GetFields();
}

void CPropsMainDlg::UpdateProperties(const CDirRefTable& selection, const MergedValueMap& values)
{
    m_fields->ShowValues(values);
    // With some of them protected the others can be changed; the message at the end names those that weren't.
    m_fields->SetLocked(
        std::all_of(selection.begin(), selection.end(), [](const auto& entry) { return entry->IsReadOnly(); }));
}

void CPropsMainDlg::ShowLoading()
{
    m_fields->ShowLoading();
}

std::vector<FieldEdit> CPropsMainDlg::GetEdits() const
{
    return m_fields->GetEdits();
}
