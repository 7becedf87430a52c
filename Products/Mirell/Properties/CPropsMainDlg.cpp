#include "Products/Mirell/Properties/CPropsMainDlg.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Products/Mirell/Chrome/SmallWork.h"
#include "Products/Mirell/Properties/CMultiValueRichEditCtrl.h"
#include "Products/Mirell/Properties/CPropsGroupContainer.h"
#include "Products/Mirell/Properties/CPropsMetadataView.h"
#include "Products/Mirell/Properties/PropsFacts.h"

#include <QVBoxLayout>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

CPropsMainDlg::CPropsMainDlg(CDataManager& dataManager, QWidget* parent)
    : CPropertyDialog(parent)
    , m_dataManager(dataManager)
    , m_fields(new CPropsGroupContainer(dataManager))
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_fields);
    connect(m_fields, &CPropsGroupContainer::Modified, this, &CPropertyDialog::Modified);
    connect(m_fields, &CPropsGroupContainer::SeparatorsFound, this, &CPropsMainDlg::SeparatorsFound);
}

CPropsMainDlg::~CPropsMainDlg()
{
    m_port.Close();
    LeaveSmallWork(m_threads);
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
    const CPropsMetadataView view = CPropsMetadataView::Load(m_view);
    m_showsMakerNotes = view.showsMakerNotes;
    for (const METADATA_TAG tag : view.fields)
        if (std::find(tags.begin(), tags.end(), tag) == tags.end())
            tags.push_back(tag);
    m_fields->SetFields(tags, m_view);
    CompleteKnownValues();
}

void CPropsMainDlg::SetKnownKeywords(const QStringList& names)
{
    m_keywords = names;
    CompleteKnownValues();
}

void CPropsMainDlg::FillIn(const std::vector<FieldEdit>& edits)
{
    m_fields->TakeEdits(edits);
}

void CPropsMainDlg::CompleteKnownValues()
{
    for (const METADATA_TAG tag : m_fields->GetFields())
        if (CMultiValueRichEditCtrl* edit = FindValuesEdit(*m_fields->FindRow(tag))) {
            QStringList known = m_keywords; // what one person calls a thing is the same in both places
            for (const CDBLookupListItemRec& item : m_dataManager.GetFieldDefinition(tag).GetLookupItems())
                known += item.VALUE;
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

void CPropsMainDlg::UpdateProperties(const CDirRefTable& selection, const MergedValueMap& values, Typed typed)
{
    m_fields->ShowValues(values, typed);
    ReadMakerNote(selection);
    // With some of them protected the others can be changed; the message at the end names those that weren't.
    m_fields->SetLocked(
        std::all_of(selection.begin(), selection.end(), [](const auto& entry) { return entry->IsReadOnly(); }));
}

// Apart from the rest: another process decodes it, and nobody waits for it to type a title.
void CPropsMainDlg::ReadMakerNote(const CDirRefTable& selection)
{
    m_threads.QuitAll(false);
    const int run = ++m_run;
    if (!m_showsMakerNotes || selection.GetCount() != 1 || !selection[0]->IsImage())
        return m_fields->ShowMakerNote({});
    m_threads.Start(u"Maker note"_s, [this, port = m_port, picture = selection[0], run](auto& quit) {
        if (quit.IsQuitRequested())
            return;
        port.Post([this, run, note = DescribeMakerNote(*picture)] {
            if (run == m_run)
                m_fields->ShowMakerNote(note);
        });
    });
}

void CPropsMainDlg::ShowLoading(int pictures)
{
    m_fields->ShowLoading(pictures);
}

std::vector<FieldEdit> CPropsMainDlg::GetEdits() const
{
    return m_fields->GetEdits();
}

void CPropsMainDlg::GoOn()
{
    m_fields->GoOn();
}
