#include "Products/Mirell/BatchTools/Metadata/CFieldRow.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Model/MetadataFieldTree.h"
#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/BatchTools/Metadata/CStoredTextEditorDialog.h"
#include "Products/Mirell/Controls/CDBDateTimeCtrl.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QEvent>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QMenu>
#include <QRegularExpressionValidator>
#include <QSignalBlocker>
#include <QStackedWidget>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int MostStars = 5;
constexpr qsizetype LongestLabel = 30;

QString LabelOf(const QString& text)
{
    QString label = text.size() <= LongestLabel ? text : text.left(LongestLabel) + u"..."_s;
    return label.replace(u'&', u"&&"_s);
}

void AddGroup(
    QMenu& menu, const MetadataFieldTree::MetadataFieldTreeNode& group, const std::function<void(METADATA_TAG)>& chosen)
{
    for (const FieldInfo* field : group.fields)
        menu.addAction(Str(field->text), &menu, [chosen, tag = field->tag] { chosen(tag); });
    for (const auto& child : group.children)
        AddGroup(*menu.addMenu(child.name), child, chosen);
}

} // namespace

CFieldRow::CFieldRow(CItem& item, const CMetadataFieldDefn& definition)
    : m_item(item)
    , m_states(new QStackedWidget)
    , m_source(new QLineEdit)
    , m_more(IconButton(u"three-dots"_s, Str(260010, "What else could stand here")))
{
    const QString name = definition.GetDisplayName();
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(Look::Step);
    row->addWidget(m_states, 1);
    m_states->setFixedHeight(Look::ControlHeight);
    m_states->addWidget(item.field->kind == SetField::Kind::Choice ? MakeChoice(definition)
            : item.field->kind == SetField::Kind::Date             ? MakeDate()
                                                                   : MakeText());
    m_states->addWidget(m_source);
    row->addWidget(m_more); // after them, also for Tab
    m_source->setReadOnly(true);
    m_more->setAccessibleName(u"%1: %2"_s.arg(name, m_more->toolTip()));
    for (QWidget* control : std::initializer_list<QWidget*>{m_text, m_choice, m_isDated, m_date, m_source})
        if (control) {
            control->setAccessibleName(name);
            control->installEventFilter(this);
        }
    setFocusProxy(m_text ? static_cast<QWidget*>(m_text) : m_choice ? static_cast<QWidget*>(m_choice) : m_isDated);
    connect(m_more, &QToolButton::clicked, this, &CFieldRow::ShowMenu);
    ShowItem();
}

QWidget* CFieldRow::MakeText()
{
    m_text = new QLineEdit;
    if (m_item.field->kind == SetField::Kind::Number) // "*" or a number
        m_text->setValidator(new QRegularExpressionValidator(QRegularExpression(uR"(\*|[0-9.]*)"_s), m_text));
    connect(m_text, &QLineEdit::textChanged, this, [this](const QString& text) {
        m_item.text = text;
        Q_EMIT Changed();
    });
    return m_text;
}

QWidget* CFieldRow::MakeChoice(const CMetadataFieldDefn& definition)
{
    m_choice = new QComboBox;
    if (m_item.field->tag == MDSF_DB_RATING) {
        for (int stars = 0; stars <= MostStars; ++stars)
            m_choice->addItem(stars == 0 ? Str(18248, "Not rated") : QString(stars, u'★'), stars);
    } else {
        for (const CDBLookupListItemRec& value : definition.GetLookupItems())
            m_choice->addItem(value.VALUE, m_choice->count());
    }
    m_choice->addItem(Str(4224, "(leave as it is)"), int(CItem::LeaveAsIs));
    m_choice->addItem(Str(4048, "(clear the field)"), int(CItem::Clear));
    connect(m_choice, &QComboBox::currentIndexChanged, this, [this] {
        m_item.choice = m_choice->currentData().toInt();
        Q_EMIT Changed();
    });
    return m_choice;
}

QWidget* CFieldRow::MakeDate()
{
    auto* line = new QWidget;
    auto* row = new QHBoxLayout(line);
    row->setContentsMargins({});
    m_isDated = new QCheckBox;
    m_date = new CDBDateTimeCtrl;
    m_date->ShowAsField();
    m_date->ShowSeconds();
    row->addWidget(m_isDated);
    row->addWidget(m_date, 1);
    connect(m_isDated, &QCheckBox::toggled, this, [this](bool isOn) {
        m_date->setEnabled(isOn);
        m_item.isDated = isOn;
        Q_EMIT Changed();
    });
    connect(m_date, &CDBDateTimeCtrl::TimeChanged, this, [this] {
        m_item.date = m_date->GetTime();
        Q_EMIT Changed();
    });
    return line;
}

void CFieldRow::ShowItem()
{
    const QSignalBlocker quiet(this);
    if (m_text)
        m_text->setText(m_item.text);
    if (m_choice) {
        const int known = m_choice->findData(m_item.choice); // another catalog may have had more values
        m_choice->setCurrentIndex(known >= 0 ? known : m_choice->findData(int(CItem::LeaveAsIs)));
    }
    if (m_date) {
        m_date->SetTime(m_item.date);
        m_isDated->setChecked(m_item.isDated);
        m_date->setEnabled(m_item.isDated);
    }
    const bool isTaken = m_item.source >= 0;
    if (isTaken)
        m_source->setText(u"%1: %2"_s.arg(Str(4219, "Taken from"), Str(GetFieldInfo(m_item.source).text)));
    m_states->setCurrentIndex(isTaken);
}

void CFieldRow::SetSource(METADATA_TAG source)
{
    m_item.source = source;
    ShowItem();
    source >= 0 ? m_source->setFocus() : setFocus();
    Q_EMIT Changed();
}

void CFieldRow::ShowMenu()
{
    Q_EMIT Focused();
    QMenu menu(this);
    m_item.field->kind == SetField::Kind::Choice || m_item.field->kind == SetField::Kind::Date
            || m_item.field->kind == SetField::Kind::Number
        ? FillSourceMenu(menu)
        : FillTextMenu(menu);
    menu.exec(m_more->mapToGlobal(QPoint(m_more->width(), m_more->height() / 2)));
}

void CFieldRow::FillTextMenu(QMenu& menu)
{
    const auto insert = [this](const QString& text) {
        m_text->insert(text);
        m_text->setFocus();
    };
    const auto addTexts = [&](const QString& title, const QStringList& texts, const auto& use) {
        QMenu* const part = menu.addMenu(title);
        for (const QString& text : texts)
            part->addAction(LabelOf(text), this, [=] { use(text); });
        part->setEnabled(!texts.isEmpty());
    };
    addTexts(Str(260011, "Recently used"), m_item.recent, insert);
    addTexts(Str(260012, "Stored texts"), m_item.stored, insert);
    if (m_item.field->kind == SetField::Kind::List)
        addTexts(Str(260013, "Values of the catalog"), m_catalogValues, [this](const QString& value) {
            m_text->setText(m_text->text().isEmpty() ? value : m_text->text() + u", "_s + value);
        });
    menu.addSeparator();
    menu.addAction(Str(260014, "Insert properties…"), this, [this, insert] {
        CMultiplePropertyPickerDialog picker(
            window(), Str(1376, "Insert properties"), [](const FieldInfo&) { return true; });
        if (picker.exec() == QDialog::Accepted)
            insert(GetFieldPlaceholders(picker.GetFields()));
    });
    menu.addAction(Str(260015, "Change the stored texts…"), this, [this] {
        CStoredTextEditorDialog editor(window(), m_item.stored, CBatchSetMetadata::MostStoredTexts);
        editor.exec();
        m_item.stored = editor.GetTexts();
    });
}

void CFieldRow::FillSourceMenu(QMenu& menu)
{
    const MetadataFieldTree fields(
        [this](const FieldInfo& field) { return field.tag != m_item.source && m_item.field->TakesFrom(field); });
    AddGroup(*menu.addMenu(Str(260016, "Take it from another field")), fields.GetRoot(),
        [this](METADATA_TAG source) { SetSource(source); });
    menu.addAction(Str(260017, "Type it here"), this, [this] { SetSource(-1); })->setEnabled(m_item.source >= 0);
}

bool CFieldRow::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::FocusIn)
        Q_EMIT Focused();
    return QWidget::eventFilter(watched, event);
}
