#include "Products/Mirell/Properties/CMetadataPropsPickerDlg.h"

#include "Common/UIControls/Presets/CPresetControl.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/CPropsMetadataView.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalBlocker>
#include <QToolButton>
#include <QTreeWidget>
#include <QTreeWidgetItemIterator>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr QChar WithNotes = u'+', WithoutNotes = u'-';

// A view's values on their way through the list of views: "+491 511 515".
QString ToText(const CPropsMetadataView& view)
{
    QStringList numbers;
    for (const METADATA_TAG tag : view.fields)
        numbers += QString::number(tag);
    numbers.sort(); // the order is always that of the page
    return (view.showsMakerNotes ? WithNotes : WithoutNotes) + numbers.join(u' ');
}

CPropsMetadataView FromText(const QString& text)
{
    CPropsMetadataView view{.fields = {}, .showsMakerNotes = text.startsWith(WithNotes)};
    for (const QString& number : text.mid(1).split(u' ', Qt::SkipEmptyParts))
        view.fields.push_back(number.toInt());
    return view;
}

class CViewStore final : public IPresetStore {
public:
    [[nodiscard]] QStringList GetNames() const override { return CPropsMetadataView::GetOwnViewNames(); }
    [[nodiscard]] QString Load(const QString& name) const override
    {
        return GetNames().contains(name, Qt::CaseInsensitive) ? ToText(CPropsMetadataView::Load(name)) : QString();
    }
    bool Save(const QString& name, const QString& values) override { return FromText(values).Save(name); }
    bool Remove(const QString& name) override { return CPropsMetadataView::Remove(name); }
    [[nodiscard]] bool IsReserved(const QString& name) const override
    {
        return CPropsMetadataView::IsReservedName(name);
    }
};

} // namespace

CMetadataPropsPickerDlg::CMetadataPropsPickerDlg(QWidget* owner)
    : CMultiplePropertyPickerDialog(owner, Str(59130, "Views of the metadata"),
        [](const FieldInfo& field) { return CPropsMetadataView::CanShow(field.tag); })
    , m_notes(new QCheckBox(Str(59131, "Show the camera's own notes")))
{
    for (QTreeWidgetItemIterator item(m_tree); *item; ++item)
        if ((*item)->childCount() > 0) // one click for the whole group
            (*item)->setFlags((*item)->flags() | Qt::ItemIsUserCheckable | Qt::ItemIsAutoTristate);
    m_views = new CPresetControl(std::make_unique<CViewStore>(),
        {[this] { return Read(); }, [this](const QString& values) { return Show(values); }},
        {.hasLastUsed = false, .asksAboutChanges = true});
    Body()->insertWidget(0, m_views);
    Body()->addWidget(m_notes);
    QWidget* const last = m_views->findChildren<QToolButton*>().last();
    setTabOrder(last, m_filter);
    setTabOrder(m_filter, m_tree);
    connect(m_notes, &QCheckBox::toggled, this, [this] { OnFieldsChanged(); });
    GetActionButton().setText(Str(59132, "Use"));
    m_views->SelectDefault();
    m_views->SelectPreset(CPropsMetadataView::GetCurrentViewName());
}

void CMetadataPropsPickerDlg::ChooseView(QWidget* owner)
{
    CMetadataPropsPickerDlg dialog(owner);
    if (dialog.exec() == Accepted && !dialog.GetViewName().isEmpty())
        CPropsMetadataView::SetCurrentViewName(dialog.GetViewName());
}

QString CMetadataPropsPickerDlg::Read() const
{
    return ToText({GetFields(), m_notes->isChecked()});
}

bool CMetadataPropsPickerDlg::Show(const QString& values)
{
    const CPropsMetadataView view
        = values.isEmpty() ? CPropsMetadataView::Load(Str(344, "Standard")) : FromText(values);
    {
        const QSignalBlocker quietTree(m_tree), quietNotes(m_notes);
        SetFields(view.fields);
        m_notes->setChecked(view.showsMakerNotes);
    }
    m_tree->viewport()->update();
    CMultiplePropertyPickerDialog::OnFieldsChanged();
    return true;
}

void CMetadataPropsPickerDlg::OnFieldsChanged()
{
    CMultiplePropertyPickerDialog::OnFieldsChanged();
    if (m_views)
        m_views->RefreshModifiedMark();
}

QString CMetadataPropsPickerDlg::GetViewName() const
{
    return m_views->GetPresetName();
}

void CMetadataPropsPickerDlg::accept()
{
    if (m_views->LetGoOfChanges())
        CMultiplePropertyPickerDialog::accept();
}
