#include "Products/Mirell/Properties/CPropsFactsGroup.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CPropsTextEdit.h"
#include "Products/Mirell/Properties/CPropsControl.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;
using orv::Str;

void CPropsFactsGroup::Show(const PropsFacts& facts)
{
    setVisible(!facts.empty());
    const bool hasRows = std::ranges::equal(m_rows, facts, {}, &Row::name, &PropsFact::name);
    if (!hasRows) {
        for (const Row& row : m_rows)
            row.widget->deleteLater();
        m_rows.clear();
        for (const PropsFact& fact : facts) {
            m_rows.push_back(MakeRow(fact));
            Body()->insertWidget(int(m_rows.size()) - 1, m_rows.back().widget);
        }
    }
    for (size_t i = 0; i < facts.size(); ++i)
        m_rows[i].text->SetTextQuietly(facts[i].text);
}

CPropsFactsGroup::Row CPropsFactsGroup::MakeRow(const PropsFact& fact)
{
    Row row{fact.name, new QWidget, new CPropsTextEdit};
    row.text->setReadOnly(true);
    row.text->setFocusPolicy(Qt::ClickFocus); // to copy it
    LayOutPropsRow(row.widget, fact.name, {}, row.text);
    if (fact.isFolder) {
        QToolButton* go = IconButton(u"folder"_s, Str(2064, "Open the folder of this file").section(u'\n', 0, 0), 24);
        row.widget->layout()->addWidget(go);
        row.widget->layout()->setAlignment(go, Qt::AlignTop);
        connect(go, &QToolButton::clicked, this, &CPropsFactsGroup::FolderRequested);
    }
    return row;
}

void CPropsFactsGroup::SetText(const QString& name, const QString& text)
{
    for (const Row& row : m_rows)
        if (row.name == name)
            row.text->SetTextQuietly(text);
}

void CPropsFactsGroup::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu;
    menu.addAction(Str(268222, "Copy &all"), this, [this] {
        QString text;
        for (const Row& row : m_rows)
            text += row.name + u'\t' + row.text->toPlainText() + u'\n';
        orv::CopyTextToClipboard(text);
    });
    menu.exec(event->globalPos());
}
