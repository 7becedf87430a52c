#include "Common/ZozuDez/View/Private/ButtonChoice.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"

#include <QMenu>
#include <QToolBar>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QList<QAction*> GetChoices(const QToolBar& bar)
{
    QList<QAction*> choices = bar.actions();
    choices.removeIf([](const QAction* action) { return action->objectName().isEmpty(); });
    return choices;
}

// None at the ends, and none beside another.
void PlaceLines(const QToolBar& bar)
{
    QAction* line = nullptr;
    for (bool hasButton = false; QAction * action : bar.actions())
        if (action->isSeparator()) {
            action->setVisible(false);
            line = hasButton ? action : nullptr;
        } else if (action->isVisible()) {
            if (line)
                line->setVisible(true);
            line = nullptr;
            hasButton = true;
        }
}

void Choose(const QToolBar& bar, const QString& name, const std::function<void()>& change)
{
    change();
    PlaceLines(bar);
    QStringList hidden;
    for (const QAction* action : GetChoices(bar))
        if (!action->isVisible())
            hidden << action->objectName();
    EditSettingsKey(u"HiddenButtons"_s).SetString(name, hidden.join(u','));
}

void ShowMenu(QToolBar& bar, const QString& name, QPoint onScreen)
{
    auto* menu = new QMenu(&bar);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const QList<QAction*> choices = GetChoices(bar);
    for (QAction* button : choices) {
        QAction* item = menu->addAction(button->text());
        item->setCheckable(true);
        item->setChecked(button->isVisible());
        QObject::connect(item, &QAction::toggled, &bar,
            [&bar, name, button](bool on) { Choose(bar, name, [=] { button->setVisible(on); }); });
    }
    menu->addSeparator();
    menu->addAction(Str(122070, "Show all"), &bar, [&bar, name, choices] {
        Choose(bar, name, [&] {
            for (QAction* button : choices)
                button->setVisible(true);
        });
    });
    menu->popup(onScreen);
}

} // namespace

void OfferButtonChoice(QToolBar& bar)
{
    const QString name = bar.objectName();
    const QStringList hidden = EditSettingsKey(u"HiddenButtons"_s).GetString(name).value_or(QString()).split(u',');
    for (QAction* action : GetChoices(bar))
        action->setVisible(!hidden.contains(action->objectName()));
    PlaceLines(bar);
    bar.setContextMenuPolicy(Qt::CustomContextMenu);
    QObject::connect(&bar, &QWidget::customContextMenuRequested, &bar,
        [&bar, name](QPoint at) { ShowMenu(bar, name, bar.mapToGlobal(at)); });
}

} // namespace orv
