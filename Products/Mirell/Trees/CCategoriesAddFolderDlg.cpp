#include "Products/Mirell/Trees/CCategoriesAddFolderDlg.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QButtonGroup>
#include <QLabel>
#include <QRadioButton>
#include <QVBoxLayout>

using orv::Str;

CCategoriesAddFolderDlg::CCategoriesAddFolderDlg(QWidget* owner, const QString& category)
    : CMirellDialog(owner, Str(1498), 460)
    , m_choices(new QButtonGroup(this))
{
    QLabel* question = Heading(Str(124040).arg(category));
    question->setWordWrap(true);
    Body()->addWidget(question);
    for (const auto& [choice, text] : {std::pair(FolderChoice::Files, 124041), {FolderChoice::ItemTree, 124042},
             {FolderChoice::ItemForAll, 124043}}) {
        auto* button = new QRadioButton(Str(text));
        m_choices->addButton(button, static_cast<int>(choice));
        Body()->addWidget(button);
    }
    m_choices->buttons().last()->setChecked(true);
    m_choices->checkedButton()->setFocus();
    SetAction(Str(124044));
}

FolderChoice CCategoriesAddFolderDlg::GetChoice() const
{
    return static_cast<FolderChoice>(m_choices->checkedId());
}
