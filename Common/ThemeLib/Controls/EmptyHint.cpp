#include "Common/ThemeLib/Controls/EmptyHint.h"

#include "Common/ThemeLib/Widgets.h"

#include <QAbstractItemView>
#include <QLabel>
#include <QVBoxLayout>

void ShowWhenEmpty(QAbstractItemView& list, const QString& sentence)
{
    QLabel* const note = Note(sentence);
    note->setAlignment(Qt::AlignCenter);
    ShowWhenEmpty(list, note);
}

void ShowWhenEmpty(QAbstractItemView& list, QWidget* hint)
{
    hint->setAttribute(Qt::WA_TransparentForMouseEvents);
    (new QVBoxLayout(list.viewport()))->addWidget(hint);
    const QAbstractItemModel* const model = list.model();
    const auto update = [=] { hint->setVisible(model->rowCount() == 0); };
    for (const auto change : {&QAbstractItemModel::rowsInserted, &QAbstractItemModel::rowsRemoved})
        QObject::connect(model, change, hint, update);
    QObject::connect(model, &QAbstractItemModel::modelReset, hint, update);
    update();
}
