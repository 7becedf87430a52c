#include "Products/Mirell/Trees/CCategoriesAddFolderDlg.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QButtonGroup>
#include <QLabel>
#include <QRadioButton>
#include <QVBoxLayout>

using orv::Str;
using orv::TextId;

CCategoriesAddFolderDlg::CCategoriesAddFolderDlg(QWidget* owner, const QString& category)
    : CMirellDialog(owner, Str(1498, "Categories"), 460)
    , m_choices(new QButtonGroup(this))
{
    QLabel* question = Heading(Str(124040, "There are folders among what gets").arg(category));
    question->setWordWrap(true);
    Body()->addWidget(question);
    for (const auto& [choice, text] :
        {std::pair(FolderChoice::Files, TextId(124041, "Give it to the files in these folders")),
            {FolderChoice::ItemTree, TextId(124042, "Make a category in it for each folder")},
            {FolderChoice::ItemForAll, TextId(124043, "Make one category in it for each folder")}}) {
        auto* button = new QRadioButton(Str(text));
        m_choices->addButton(button, static_cast<int>(choice));
        Body()->addWidget(button);
    }
    m_choices->buttons().last()->setChecked(true);
    m_choices->checkedButton()->setFocus();
    SetAction(Str(124044, "Assign"));
}

FolderChoice CCategoriesAddFolderDlg::GetChoice() const
{
    return static_cast<FolderChoice>(m_choices->checkedId());
}
