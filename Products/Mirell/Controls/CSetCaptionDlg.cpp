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
    , m_caption(new QLineEdit(caption))
{
    auto* file = new QLabel(fontMetrics().elidedText(name, Qt::ElideMiddle, 380));
    file->setTextFormat(Qt::PlainText);
    auto* page = new CFormPage(80);
    page->AddRow(Str(120010, "File"), file);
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

bool CSetCaptionDlg::AppliesToAll() const
{
    return m_all && m_all->isChecked();
}
