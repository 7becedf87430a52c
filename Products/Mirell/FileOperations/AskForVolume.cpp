#include "Products/Mirell/FileOperations/AskForVolume.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include <thread>

using orv::Str;

namespace {

struct Wish {
    QString title, wish, why;
    std::function<QString()> findWish = {}; // a better one; on a worker
};

// Waits until `find` gives something. It is called on a worker.
DirEntryRefCountPtr WaitFor(QWidget* owner, const Wish& texts, const std::function<DirEntryRefCountPtr()>& find)
{
    CMirellDialog dialog(owner, texts.title, 440);
    QLabel* const wish = Heading(texts.wish);
    for (QLabel* const label : {wish, Note(texts.why)}) {
        label->setWordWrap(true);
        label->setTextFormat(Qt::PlainText);
        dialog.Body()->addWidget(label);
    }
    QPushButton* const cancel = PushButton(Str(227705, "Cancel"), ButtonKind::Default);
    QObject::connect(cancel, &QPushButton::clicked, &dialog, &QDialog::reject);
    dialog.SetButtons({nullptr, cancel});

    DirEntryRefCountPtr found;
    orv::UiPort port(&dialog);
    orv::CThreadStore threads;
    const auto watch
        = [&dialog, &found, wish, find, findWish = texts.findWish, port](orv::CThreadStore::CQuitThread& quit) {
              if (findWish) {
                  const QString text = findWish();
                  port.Post([wish, text] { wish->setText(text); });
              }
              DirEntryRefCountPtr now;
              while (!quit.IsQuitRequested() && !(now = find()))
                  std::this_thread::sleep_for(std::chrono::milliseconds(100));
              port.Post([&dialog, &found, now] {
                  found = now;
                  dialog.accept();
              });
          };
    threads.Start(QStringLiteral("Wait for a drive"), watch);
    const bool isThere = dialog.exec() == QDialog::Accepted;
    port.Close();
    return isThere ? found : DirEntryRefCountPtr();
}

} // namespace

DirEntryRefCountPtr AskForVolume(QWidget* owner, const DirEntryRefCountPtr& entry)
{
    if (!entry || !IsAway(*entry))
        return entry;
    const QString name = entry->GetDisplayName();
    if (const QString disc = CDiscFiles::GetDiscName(entry->GetPath()); CDiscFiles::Get().Find(disc))
        return WaitFor(owner,
            {Str(227702, "Insert the disc"), Str(227703, "Insert the disc “%1”.").arg(orv::ToDisplayName(disc)),
                Str(227704, "“%1” lies on it, and opens as soon as the disc is there.").arg(name)},
            [entry] { return IsAway(*entry) ? DirEntryRefCountPtr() : entry; });

    const auto nameDrive = [entry] {
        const QString drive = COfflineFolder::FindVolumeName(*entry);
        return drive.isEmpty() ? Str(227736, "Connect the drive.")
                               : Str(227737, "Connect the drive “%1”.").arg(orv::ToDisplayName(drive));
    };
    return WaitFor(owner,
        {Str(170, "Connect drive"), Str(227736, "Connect the drive."),
            Str(227738, "“%1” lies on it, and opens as soon as the drive is there.").arg(name), nameDrive},
        [entry] {
            const QString path = COfflineFolder::FindMountedPath(*entry);
            return path.isEmpty() ? DirEntryRefCountPtr() : entry->GetDataManager()->GetEntryForPath(path);
        });
}
