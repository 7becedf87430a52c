// The snapshots of the picture, and the steps since it was opened.
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Develop/CDevelopSession.h"
#include "Common/ZozuDez/Develop/Panes/DevelopPanes.h"

#include <QListWidget>
#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QListWidget* MakeList(const QString& name, const std::function<void(int row)>& chosen)
{
    auto* list = new QListWidget;
    list->setAccessibleName(name);
    list->setFrameShape(QFrame::NoFrame);
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // Later: what is chosen fills the list anew.
    for (const auto signal : {&QListWidget::clicked, &QListWidget::activated})
        QObject::connect(
            list, signal, list, [chosen](const QModelIndex& index) { chosen(index.row()); }, Qt::QueuedConnection);
    return list;
}

// Asks until `take` takes a name.
void AskForSnapshotName(
    QWidget* owner, const QString& title, QString name, const std::function<bool(const QString&)>& take)
{
    while (const auto chosen = AskForName(owner,
               {.title = title,
                   .label = Str(150013, "Name"),
                   .action = Str(150196, "Keep"),
                   .name = name,
                   .refused = CSnapshotController::s_refusedCharacters.toString()})) {
        if (take(name = *chosen))
            return;
        MirellMessageBox(owner, Str(150197, "There is a snapshot “%1” already. Choose another name.").arg(name));
    }
}

// Undo doesn't bring back what a snapshot held.
bool MayReplaceSnapshot(QWidget* owner, const QString& question, const QString& action)
{
    return MirellMessageBox(owner, question, MessageButtons::OkCancel, MessageIcon::Question,
               {.action = action, .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

void ShowSnapshotMenu(CDevelopSession& session, QListWidget& list, QPoint at)
{
    CSnapshotController& snapshots = session.Snapshots();
    QMenu menu(&list);
    menu.addAction(Str(150198, "New snapshot…"), [&] { AskForSnapshot(session, &list); });
    if (const QListWidgetItem* item = list.itemAt(at) ? list.itemAt(at) : list.currentItem()) {
        const QString name = item->text();
        menu.addSeparator();
        menu.addAction(Str(150199, "Update with the present settings"), [&, name] {
            if (MayReplaceSnapshot(&list, Str(150276, "Replace the settings that the snapshot “%1” holds?").arg(name),
                    Str(150016, "Replace")))
                snapshots.OverwriteSnapshot(name, SerializeDevelopParams(session.GetParams()));
        });
        menu.addAction(Str(150193, "Rename…"), [&, name] {
            AskForSnapshotName(&list, Str(150200, "Rename snapshot"), name,
                [&](const QString& newName) { return newName == name || snapshots.RenameSnapshot(name, newName); });
        });
        menu.addAction(Str(150026, "Delete"), [&, name] {
            if (MayReplaceSnapshot(&list, Str(150277, "Delete the snapshot “%1”?").arg(name), Str(150026, "Delete")))
                snapshots.DeleteSnapshot(name);
        });
    }
    menu.exec(list.viewport()->mapToGlobal(at));
}

} // namespace

void AskForSnapshot(CDevelopSession& session, QWidget* owner)
{
    if (!session.IsOpen())
        return;
    CSnapshotController& snapshots = session.Snapshots();
    int number = 1;
    while (snapshots.Find(Str(150201, "Snapshot %1").arg(number)))
        ++number;
    AskForSnapshotName(owner, Str(150202, "New snapshot"), Str(150201, "Snapshot %1").arg(number),
        [&](const QString& name) { return snapshots.AddSnapshot(name, SerializeDevelopParams(session.GetParams())); });
}

QWidget* MakeSnapshotList(CDevelopSession& session)
{
    CSnapshotController& snapshots = session.Snapshots();
    auto* content = new QWidget;
    QListWidget* list = MakeList(Str(150203, "Snapshots"), [&, content](int row) {
        if (size_t(row) >= snapshots.GetSnapshots().size())
            return;
        if (const QString name = snapshots.GetSnapshots()[row].name; !session.ApplySnapshot(name))
            MirellMessageBox(content,
                Str(150275,
                    "The snapshot “%1” can't be read. It may be damaged or come from a newer version of the program.")
                    .arg(name));
    });
    const auto show = [list, &snapshots] {
        list->clear();
        for (const Snapshot& snapshot : snapshots.GetSnapshots()) {
            auto* item = new QListWidgetItem(ThemeIcon(u"clock-history"_s), snapshot.name, list);
            item->setToolTip(snapshot.name);
            if (snapshot.name == snapshots.GetCurrentName())
                list->setCurrentItem(item);
        }
    };
    QObject::connect(&snapshots, &CSnapshotController::Changed, list, show);
    show();
    list->setContextMenuPolicy(Qt::CustomContextMenu);
    QObject::connect(list, &QWidget::customContextMenuRequested, list,
        [list, &session](QPoint at) { ShowSnapshotMenu(session, *list, at); });

    QToolButton* add = TextButton(u"plus"_s, Str(150198, "New snapshot…"));
    QObject::connect(add, &QToolButton::clicked, content, [content, &session] { AskForSnapshot(session, content); });
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(Look::Step, Look::Step, Look::Step, Look::Step);
    column->addWidget(list, 1);
    column->addWidget(add, 0, Qt::AlignLeft);
    return content;
}

QWidget* MakeStepList(CDevelopSession& session)
{
    QListWidget* list = MakeList(Str(150204, "History"), [&session](int row) { session.GoToStep(row); });
    const auto show = [list, &session] {
        list->clear();
        for (const CDevelopSession::Step& step : session.GetSteps())
            list->addItem(step.name);
        list->setCurrentRow(session.GetPosition());
    };
    QObject::connect(&session, &CDevelopSession::Settled, list, show);
    show();
    return list;
}

} // namespace orv
