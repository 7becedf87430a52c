#include "Products/Mirell/Trees/CCategoryCreateDlg.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QRadioButton>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

QString DefaultName(CatalogKind kind)
{
    return Str(kind == CatalogKind::Keyword ? TextId(22615, "New keyword") : TextId(124007, "New category"));
}

} // namespace

CCategoryCreateDlg::CCategoryCreateDlg(
    QWidget* owner, CatalogKind kind, CatalogBranches branches, const CatalogTreeItem& parent)
    : CItemNameDlg(
        owner, DefaultName(kind), Str(124010, "Create"), std::move(branches), {kind, 0, DefaultName(kind)}, parent.id)
{
    if (parent.id == 0)
        return;
    const QString name = fontMetrics().elidedText(parent.name, Qt::ElideMiddle, 240).replace(u'&', u"&&"_s);
    auto* below = new QRadioButton(Str(124008, "In “%1”").arg(name));
    m_atTop = new QRadioButton(Str(124006, "At the top"));
    for (QRadioButton* button : {below, m_atTop})
        button->setAccessibleName(button->text());
    Form().AddRow(Str(124014, "Place"), below);
    Form().AddRow({}, m_atTop);
    below->setChecked(true);
}

int64_t CCategoryCreateDlg::GetParentId() const
{
    return m_atTop && m_atTop->isChecked() ? 0 : CItemNameDlg::GetParentId();
}
