#include "Products/Mirell/FileOperations/AskForDisc.h"

#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLabel>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>

using orv::Str;

bool AskForDisc(QWidget* owner, const DirEntryRefCountPtr& entry)
{
    const QString disc = entry ? CDiscFiles::GetDiscName(entry->GetPath()) : QString();
    if (disc.isEmpty() || !CDiscFiles::Get().Find(disc) || !IsAway(*entry))
        return true;

    CMirellDialog dialog(owner, Str(227702, "Insert the disc"), 440);
    QLabel* const wish = Heading(Str(227703, "Insert the disc “%1”.").arg(orv::ToDisplayName(disc)));
    QLabel* const why
        = Note(Str(227704, "“%1” lies on it, and opens as soon as the disc is there.").arg(entry->GetDisplayName()));
    for (QLabel* const label : {wish, why}) {
        label->setWordWrap(true);
        label->setTextFormat(Qt::PlainText);
        dialog.Body()->addWidget(label);
    }
    QPushButton* const cancel = PushButton(Str(227705, "Cancel"), ButtonKind::Default);
    QObject::connect(cancel, &QPushButton::clicked, &dialog, &QDialog::reject);
    dialog.SetButtons({nullptr, cancel});

    QTimer look;
    look.callOnTimeout(&dialog, [&] {
        if (!IsAway(*entry))
            dialog.accept();
    });
    look.start(300);
    return dialog.exec() == QDialog::Accepted;
}
