#include "Common/ThemeLib/Controls/CChoiceWindowBtn.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QKeyEvent>
#include <QMenu>

using orv::Str;

namespace {

class CChoiceWindow : public QMenu {
public:
    using QMenu::QMenu;

protected:
    void mouseReleaseEvent(QMouseEvent* event) override
    {
        if (QAction* choice = actionAt(event->position().toPoint()))
            choice->toggle();
        else
            QMenu::mouseReleaseEvent(event);
    }
    void keyPressEvent(QKeyEvent* event) override
    {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            close();
        else if (event->key() != Qt::Key_Space)
            QMenu::keyPressEvent(event);
        else if (QAction* choice = activeAction())
            choice->toggle();
    }
};

} // namespace

CChoiceWindowBtn::CChoiceWindowBtn()
    : CChoiceButton([this] {
        m_choices->setMinimumWidth(width());
        m_choices->popup(mapToGlobal(rect().bottomLeft()));
        m_choices->setActiveAction(m_choices->actions().value(0));
    })
    , m_choices(new CChoiceWindow(this))
{
    setEnabled(false);
}

void CChoiceWindowBtn::AddChoice(const QString& text, bool isChecked)
{
    QAction* choice = m_choices->addAction(text);
    choice->setCheckable(true);
    choice->setChecked(isChecked);
    connect(choice, &QAction::toggled, this, &CChoiceWindowBtn::NameChoices);
    setEnabled(true);
    NameChoices();
}

bool CChoiceWindowBtn::GetChoiceCheck(int index) const
{
    return m_choices->actions().at(index)->isChecked();
}

void CChoiceWindowBtn::SetChoiceCheck(int index, bool isChecked)
{
    m_choices->actions().at(index)->setChecked(isChecked);
}

void CChoiceWindowBtn::NameChoices()
{
    QStringList names;
    for (const QAction* choice : m_choices->actions())
        if (choice->isChecked())
            names.append(choice->text());
    const QString all = names.join(u", ");
    SetSummary(names.isEmpty() ? Str(1211, "(enter a value)")
            : names.size() > 2 ? Str(123046, "%1 and %2 more").arg(names[0]).arg(names.size() - 1)
                               : all);
    setToolTip(all);
}
