#include "Products/Mirell/Controls/CSetCaptionDlg.h"

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>

using orv::Str;

constexpr QLatin1StringView s_left("SetCaptionDlgLeft"), s_top("SetCaptionDlgTop");

CSetCaptionDlg::CSetCaptionDlg(QWidget* owner, const QString& name, const QString& caption, int selected)
    : CMirellDialog(owner, Str(121101, "Caption"), 520)
    , m_file(new QLabel)
    , m_caption(new QLineEdit(caption))
{
    m_file->setTextFormat(Qt::PlainText);
    SetName(name);
    auto* page = new CFormPage(80);
    page->AddRow(Str(120010, "File"), m_file);
    page->AddRow(Str(121101, "Caption"), m_caption);
    if (selected > 1)
        m_all = page->AddCheck(Str(121102, "Give it to all %1 selected files").arg(QLocale().toString(selected)));
    Body()->addWidget(page);
    SetAction(Str(121103, "Set caption"));
    m_caption->selectAll();
    m_caption->setFocus();

    // Whoever moved it off the picture needn't do that for each one. The place is that of the inside: with the
    // frame's, which isn't known before the window is shown, it would creep up by its title each time.
    const orv::RegKey key(orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath));
    const QPoint place(static_cast<int>(key.GetDWORD(s_left, INT_MAX)), static_cast<int>(key.GetDWORD(s_top, INT_MAX)));
    if (owner->frameGeometry().contains(place))
        setGeometry({place, size()});
    connect(this, &QDialog::finished, this, [this, key] {
        key.SetDWORD(s_left, static_cast<uint32_t>(geometry().x()));
        key.SetDWORD(s_top, static_cast<uint32_t>(geometry().y()));
    });
}

QString CSetCaptionDlg::GetCaption() const
{
    return m_caption->text();
}

bool CSetCaptionDlg::HasCaption() const
{
    return m_isRead || m_caption->isModified();
}

bool CSetCaptionDlg::AppliesToAll() const
{
    return m_all && m_all->isChecked();
}

void CSetCaptionDlg::ShowNext(const QString& name)
{
    SetName(name);
    m_caption->clear();
    m_caption->setModified(false);
    m_caption->setFocus();
    m_isRead = false;
    if (m_all) {
        QSizePolicy policy = m_all->sizePolicy();
        policy.setRetainSizeWhenHidden(true); // nothing moves
        m_all->setSizePolicy(policy);
        m_all->hide();
    }
}

void CSetCaptionDlg::OfferPresent(const QString& caption)
{
    if (m_caption->isModified())
        return;
    m_caption->setText(caption);
    m_caption->selectAll();
    m_isRead = true;
}

void CSetCaptionDlg::accept()
{
    if (!m_goOn || !m_goOn())
        CMirellDialog::accept();
}

void CSetCaptionDlg::SetName(const QString& name)
{
    m_file->setText(fontMetrics().elidedText(name, Qt::ElideMiddle, 380));
}
