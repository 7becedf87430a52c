#include "Products/Mirell/AssignmentSets/CSetDialog.h"

#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/Presets/ToolPresets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Trees/CItemNameDlg.h"

#include <QGridLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QSignalBlocker>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int FieldWidth = 110;

} // namespace

CSetDialog::CSetDialog(QWidget* owner, const SetKind& kind, const QString& name)
    : CMirellDialog(owner, Str(kind.title), 620)
    , m_kind(kind.kind)
    , m_set(kind.makeSet())
    , m_typed(kind.makeSet())
    , m_columns(new CMirellIntegerEdit(1, AssignmentSet::MostColumns))
    , m_rows(new CMirellIntegerEdit(1, AssignmentSet::MostRows))
{
    const auto read
        = [this] { return QString::fromUtf8(QJsonDocument(m_set->ToJson()).toJson(QJsonDocument::Compact)); };
    const auto apply = [this, make = kind.makeSet](const QString& text) {
        if (text.isEmpty())
            *m_set = *make();
        else if (!Succeeded(m_set->FromJson(QJsonDocument::fromJson(text.toUtf8()).object())))
            return false;
        TakeSet();
        return true;
    };
    auto* content = new QWidget;
    m_grid = new QGridLayout(content);
    m_grid->setContentsMargins(0, 0, 0, 0);
    m_grid->setAlignment(Qt::AlignTop);
    m_presets = new CPresetControl(MakeToolPresetStore(kind.presets), {read, apply});
    Body()->addWidget(m_presets);
    auto* form = new CFormPage;
    form->AddRow(Str(228300, "Columns"), m_columns, 80);
    form->AddRow(Str(228301, "Rows"), m_rows, 80);
    form->AddNote(Str(228302, "“Animals|Cats” means Cats below Animals. An empty field leaves a gap."));
    Body()->addWidget(form);
    auto* scroll = new QScrollArea;
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setMinimumHeight(180);
    scroll->setWidget(content);
    Body()->addWidget(scroll, 1);
    SetAction(Str(228303, "Use"));

    m_presets->SelectDefault();
    m_presets->SelectPreset(name);
    for (CMirellIntegerEdit* const box : {m_columns, m_rows})
        connect(box, &CMirellIntegerEdit::valueChanged, this, &CSetDialog::OnResized);
}

void CSetDialog::TakeSet()
{
    *m_typed = *m_set;
    m_typed->Resize(AssignmentSet::MostColumns, AssignmentSet::MostRows);
    ShowSet();
}

void CSetDialog::ShowSet()
{
    const QSignalBlocker quietColumns(m_columns), quietRows(m_rows);
    m_columns->setValue(m_set->columns);
    m_rows->setValue(m_set->rows);
    for (QLineEdit* const field : std::exchange(m_fields, {}))
        delete field;
    for (int i = 0; i < m_set->columns * m_set->rows; ++i) {
        auto* field = new QLineEdit(m_set->names.value(i));
        field->setMinimumWidth(Look::ForText(FieldWidth));
        field->setAccessibleName(
            Str(228304, "Row %1, column %2").arg(i / m_set->columns + 1).arg(i % m_set->columns + 1));
        connect(field, &QLineEdit::textChanged, this, [this, i](const QString& text) {
            m_set->names[i] = text.trimmed();
            m_typed->names[static_cast<qsizetype>(i / m_set->columns) * AssignmentSet::MostColumns + i % m_set->columns]
                = text.trimmed();
            m_presets->RefreshModifiedMark();
        });
        m_grid->addWidget(field, i / m_set->columns, i % m_set->columns);
        m_fields.push_back(field);
    }
}

void CSetDialog::OnResized()
{
    *m_set = *m_typed;
    m_set->Resize(m_columns->value(), m_rows->value());
    ShowSet();
    m_presets->RefreshModifiedMark();
}

bool CSetDialog::CheckNames()
{
    for (QLineEdit* const field : m_fields)
        for (const QString& name : field->text().split(u'|', Qt::SkipEmptyParts))
            if (!name.trimmed().isEmpty() && !CheckItemName(this, m_kind, name.trimmed(), {})) {
                field->setFocus();
                return false;
            }
    return true;
}

void CSetDialog::accept()
{
    if (!CheckNames())
        return;
    if (m_presets->IsModified() || GetName().isEmpty())
        m_presets->Save(); // asks for the name
    if (!m_presets->IsModified() && !GetName().isEmpty())
        CMirellDialog::accept();
}

QString CSetDialog::GetName() const
{
    return m_presets->GetPresetName();
}
