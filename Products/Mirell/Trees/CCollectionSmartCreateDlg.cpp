#include "Products/Mirell/Trees/CCollectionSmartCreateDlg.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Search/CSearchAdvancedDlg.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

using orv::Str;

CCollectionSmartCreateDlg::CCollectionSmartCreateDlg(
    QWidget* owner, CDataManager& dataManager, const QString& title, const QString& action)
    : CMirellDialog(owner, title, 560)
    , m_dataManager(dataManager)
    , m_name(new QLineEdit)
    , m_rules(new CSearchAdvancedDlg(dataManager, this))
{
    m_name->setAccessibleName(Str(124009));
    Body()->addWidget(Heading(Str(124009)));
    Body()->addWidget(m_name);
    Body()->addWidget(Heading(Str(126001)));
    Body()->addWidget(m_rules);
    m_action = SetAction(action);
    connect(m_name, &QLineEdit::textChanged, this, &CCollectionSmartCreateDlg::CheckInput);
    connect(m_rules, &CSearchAdvancedDlg::Changed, this, &CCollectionSmartCreateDlg::CheckInput);
    CheckInput();
}

void CCollectionSmartCreateDlg::Show(const QString& name, const std::vector<CSearchProperty>& rules)
{
    m_name->setText(name);
    m_name->selectAll();
    m_name->setFocus();
    m_rules->SetRules(rules);
    CheckInput();
}

void CCollectionSmartCreateDlg::CheckInput()
{
    m_action->setEnabled(!GetName().isEmpty() && !GetRules().empty());
}

QString CCollectionSmartCreateDlg::GetName() const
{
    return m_name->text().trimmed();
}

std::vector<CDBQueryPhraseRec> CCollectionSmartCreateDlg::GetRules() const
{
    std::vector<CDBQueryPhraseRec> phrases;
    for (const CSearchProperty& rule : m_rules->GetRules())
        if (auto phrase = rule.HasValue() ? rule.BuildPhrase(*m_dataManager.GetMetadataHandler()) : std::nullopt)
            phrases.push_back(std::move(*phrase));
    return phrases;
}
