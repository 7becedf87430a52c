#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CHeaderFooterDialog.h"

#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QDateEdit>
#include <QHBoxLayout>
#include <QLineEdit>

using namespace orv;

CHeaderFooterDialog::CHeaderFooterDialog(QWidget* owner, const QString& title, const album::CHeaderFooterInfo& info)
    : CMirellDialog(owner, title, 460)
    , m_text(new QLineEdit(info.text))
    , m_author(new QLineEdit(info.author))
    , m_email(new QLineEdit(info.email))
    , m_hasDate(new QCheckBox(Str(266252, "Show it")))
    , m_date(new QDateEdit)
{
    const QDateTime date = ToQDateTime(info.date).toUTC(); // the day as it was chosen, in whatever zone
    m_hasDate->setChecked(date.isValid());
    m_date->setDate(date.isValid() ? date.date() : QDate::currentDate());
    m_date->setCalendarPopup(true);
    m_date->setMinimumWidth(150);
    m_date->setEnabled(date.isValid());
    connect(m_hasDate, &QCheckBox::toggled, m_date, &QWidget::setEnabled);
    auto* const day = new QWidget;
    auto* const row = new QHBoxLayout(day);
    row->setContentsMargins({});
    row->addWidget(m_date);
    row->addWidget(m_hasDate);
    row->addStretch();
    auto* const form = new CFormPage(90);
    form->AddRow(Str(266253, "Text"), m_text);
    form->AddRow(Str(266254, "Author"), m_author);
    form->AddRow(Str(266255, "E-mail"), m_email);
    form->AddRow(Str(266256, "Date"), day);
    Body()->addWidget(form);
    SetAction(Str(17420, "OK"));
}

album::CHeaderFooterInfo CHeaderFooterDialog::GetInfo() const
{
    album::CHeaderFooterInfo info{.text = m_text->text(), .author = m_author->text(), .email = m_email->text()};
    if (m_hasDate->isChecked())
        info.date = ToFileTime(QDateTime(m_date->date(), {12, 0}, Qt::UTC));
    info.UpdateIncluded();
    return info;
}
