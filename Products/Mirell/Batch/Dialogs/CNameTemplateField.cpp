#include "Products/Mirell/Batch/Dialogs/CNameTemplateField.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/LetType.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ComboHistory.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QMenu>
#include <QSignalBlocker>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::Str;

CNameTemplateField::CNameTemplateField(const QString& history, std::function<int()> digits)
    : m_digits(std::move(digits))
    , m_list(new QComboBox)
    , m_insert(IconButton(u"plus-lg"_s, Str(162084, "Insert…")))
{
    constexpr int LongestTemplate = 260;
    const QString key = QString::fromUtf16(orv::ApplicationKeyPath);
    LetType(*m_list);
    m_list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    m_list->lineEdit()->setMaxLength(LongestTemplate);
    m_list->lineEdit()->setPlaceholderText(Str(162133, "* is the old name, ### a number"));
    orv::FillComboFromRegistryList(*m_list, key, history);
    m_list->setCurrentIndex(-1);
    setFocusProxy(m_list);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(8);
    row->addWidget(m_list, 1);
    row->addWidget(m_insert);

    connect(m_list->lineEdit(), &QLineEdit::textEdited, this, &CNameTemplateField::Edited);
    connect(m_list, &QComboBox::activated, this, [this] { Q_EMIT Edited(Get()); });
    connect(m_list->lineEdit(), &QLineEdit::editingFinished, this, [this, key, history] {
        const QSignalBlocker quiet(m_list);
        orv::SaveComboHistoryToRegistry(*m_list, Get(), key, history);
    });
    connect(m_insert, &QToolButton::clicked, this, &CNameTemplateField::ShowInsertMenu);
}

void CNameTemplateField::Set(const QString& text)
{
    if (Get() != text)
        m_list->setEditText(text);
}

QString CNameTemplateField::Get() const
{
    return m_list->currentText();
}

void CNameTemplateField::ShowInsertMenu()
{
    QMenu menu;
    const auto insert = [this](const QString& part) { m_list->lineEdit()->insert(part); };
    menu.addAction(Str(162134, "The old name"), [=] { insert(u"*"_s); });
    menu.addAction(Str(162135, "A number"), [=, this] { insert(QString(m_digits(), u'#')); });
    menu.addAction(Str(143137, "Insert a field…"), [=, this] {
        CMultiplePropertyPickerDialog picker(
            this, Str(122731, "Insert properties"), [](const FieldInfo& field) { return field.text != 0; });
        if (picker.exec() == QDialog::Accepted)
            insert(GetFieldPlaceholders(picker.GetFields()));
    });
    menu.exec(m_insert->mapToGlobal(QPoint(0, m_insert->height())));
}
