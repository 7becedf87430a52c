#include "Products/Mirell/Manage/CSetCaptionDlg.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>

using orv::Str;

CSetCaptionDlg::CSetCaptionDlg(QWidget* owner, const QString& name, const QString& caption, int selected)
    : CMirellDialog(owner, Str(121101), 520)
    , m_caption(new QLineEdit(caption))
{
    auto* file = new QLabel(fontMetrics().elidedText(name, Qt::ElideMiddle, 380));
    file->setTextFormat(Qt::PlainText);
    auto* page = new CFormPage(80);
    page->AddRow(Str(120010), file);
    page->AddRow(Str(121101), m_caption);
    if (selected > 1)
        m_all = page->AddCheck(Str(121102).arg(QLocale().toString(selected)));
    Body()->addWidget(page);
    SetAction(Str(121103));
    m_caption->selectAll();
    m_caption->setFocus();
}

QString CSetCaptionDlg::GetCaption() const
{
    return m_caption->text();
}

bool CSetCaptionDlg::AppliesToAll() const
{
    return m_all && m_all->isChecked();
}
