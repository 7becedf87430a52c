#include "Common/ThemeLib/FileDialogs.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/ThemeLib/Controls/AwaitDisk.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/LeftThreads.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QHash>
#include <QHeaderView>
#include <QLineEdit>
#include <QScreen>
#include <QSplitter>
#include <QStyledItemDelegate>
#include <QTreeView>
#include <QUrl>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int PlacesWidth = 150, FilesWidth = 690;

QHash<QString, QString>& LastFolders() // by the dialogs' titles
{
    static QHash<QString, QString> s_folders;
    return s_folders;
}

// The nearest folder that the dialog can show: it reads neither archives nor names that are no letters.
QString FindFolder(const QFileDialog& dialog, QString path)
{
    if (!AwaitDisk(dialog.parentWidget(), dialog.windowTitle(), path) || IsDiskAway(path))
        return {};
    while (!path.isEmpty() && !QFileInfo(ToDisplayName(path)).isDir())
        path = GetParentPath(path);
    return path;
}

// Each dialog is made at home: else it would ask for the folder that was seen last, whose disk may be gone.
void Prepare(QFileDialog& dialog, const FileChoice& choice)
{
    dialog.setNameFilters(
        choice.kinds.isEmpty() ? QStringList(Str(32246, "All files") + u" (*)"_s) : choice.kinds.split(u";;"_s));
    ArrangeFileDialog(dialog, {840, 520});

    QString folder = FindFolder(dialog, choice.path);
    if (folder.isEmpty())
        folder = FindFolder(dialog, LastFolders().value(choice.title, choice.folder));
    dialog.setDirectory(folder.isEmpty() ? QDir::homePath() : ToDisplayName(folder));
    QString name = choice.name;
    if (name.isEmpty() && folder != choice.path
        && (dialog.acceptMode() == QFileDialog::AcceptSave
            || (folder == GetParentPath(choice.path) && FileExists(choice.path))))
        name = GetFileNamePart(choice.path);
    if (!name.isEmpty())
        dialog.selectFile(ToDisplayName(name));
}

QStringList Run(QFileDialog& dialog, const FileChoice& choice)
{
    QStringList paths;
    if (dialog.exec() == QDialog::Accepted)
        for (const QString& chosen : dialog.selectedFiles())
            paths << FromTypedPath(chosen);
    if (!paths.isEmpty())
        LastFolders()[choice.title] = GetParentPath(paths.front());
    return paths;
}

QStringList BrowseForOldFiles(QWidget* owner, const FileChoice& choice, QFileDialog::FileMode mode)
{
    const FileDialogPtr<QFileDialog> dialog(new QFileDialog(owner, choice.title, QDir::homePath()));
    dialog->setFileMode(mode);
    Prepare(*dialog, choice);
    return Run(*dialog, choice);
}

// Sizes as all other windows write them. Folders have none.
class CSizeColumn : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        const auto* const files = qobject_cast<const QFileSystemModel*>(index.model());
        if (files && !option->text.isEmpty())
            option->text = FormatByteSize(uint64_t(files->size(index)));
    }
};

} // namespace

void LeaveFileDialog::operator()(QFileDialog* dialog) const
{
    const auto isSilent = [](const Volume& volume) { return IsSilent(volume.mountPoint); };
    if (std::ranges::none_of(GetVolumes(), isSilent))
        return delete dialog;
    if (QWidget* const proposals
        = QApplication::activePopupWidget()) // for what was typed; they are a window of their own
        proposals->hide();
    dialog->setParent(nullptr); // whoever owns it would delete it
    LeaveThread();
}

QString BrowseForFile(QWidget* owner, const FileChoice& choice)
{
    return BrowseForOldFiles(owner, choice, QFileDialog::ExistingFile).value(0);
}

QStringList BrowseForFiles(QWidget* owner, const FileChoice& choice)
{
    return BrowseForOldFiles(owner, choice, QFileDialog::ExistingFiles);
}

QString BrowseForNewFile(QWidget* owner, const FileChoice& choice)
{
    const FileDialogPtr<QFileDialog> owned(new QFileDialog(owner, choice.title, QDir::homePath()));
    QFileDialog& dialog = *owned;
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setFileMode(QFileDialog::AnyFile);
    // The desktop's own dialog asks before a file is replaced, but only about the name as it was typed.
    const bool asksItself = !dialog.findChild<QLineEdit*>();
    dialog.setOption(QFileDialog::DontConfirmOverwrite, !asksItself || choice.isReplacedLater);
    Prepare(dialog, choice);
    for (;;) {
        const QString typed = Run(dialog, choice).value(0);
        const bool isWhole = choice.extension.isEmpty() || PathHasExtension(typed, choice.extension);
        const QString path = typed.isEmpty() || isWhole ? typed : AppendExtension(typed, choice.extension);
        if (path.isEmpty() || choice.isReplacedLater || (asksItself && isWhole) || !FileExists(path)
            || MirellMessageBox(owner,
                   Str(45436, "“%1” already exists. Replace it?").arg(ToDisplayName(GetFileNamePart(path))),
                   MessageButtons::OkCancel, MessageIcon::Question,
                   {.action = Str(123414, "Replace"), .defaultAnswer = MessageAnswer::Cancel})
                == MessageAnswer::Ok)
            return path;
    }
}

QString BrowseForFolderDialog(QWidget* owner, const QString& path, const QString& title)
{
    const FileDialogPtr<QFileDialog> dialog(new QFileDialog(owner, title, QDir::homePath()));
    dialog->setFileMode(QFileDialog::Directory);
    dialog->setOption(QFileDialog::ShowDirsOnly);
    const FileChoice choice{.title = title, .path = path};
    Prepare(*dialog, choice);
    return Run(*dialog, choice).value(0);
}

void ArrangeFileDialog(QFileDialog& dialog, QSize size)
{
    constexpr QSize Title(0, 40); // which the desktop adds
    dialog.resize(size.boundedTo(dialog.screen()->availableSize() - Title));
    dialog.setSizeGripEnabled(false);                     // no other window has one
    dialog.setOption(QFileDialog::HideNameFilterDetails); // some have a hundred extensions
    const bool isForFolders = dialog.fileMode() == QFileDialog::Directory;
    dialog.setLabelText(QFileDialog::LookIn, Str(288044, "In"));
    dialog.setLabelText(QFileDialog::FileName, isForFolders ? Str(288045, "Folder") : Str(288046, "Name"));
    dialog.setLabelText(QFileDialog::FileType, Str(288047, "Kind"));
    for (const QString& name : {u"fileTypeLabel"_s, u"fileTypeCombo"_s})
        if (auto* const kind = dialog.findChild<QWidget*>(name); kind && isForFolders)
            kind->hide();
    QList<QUrl> places;
    for (const KnownFolder place : {KnownFolder::Home, KnownFolder::Pictures, KnownFolder::Desktop})
        if (const QString path = GetKnownFolder(place); IsFolder(path))
            places << QUrl::fromLocalFile(ToDisplayName(path));
    dialog.setSidebarUrls(places);
    if (auto* const details = dialog.findChild<QTreeView*>(u"treeView"_s)) {
        details->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        details->header()->setSectionResizeMode(0, QHeaderView::Stretch);
        details->setItemDelegateForColumn(1, new CSizeColumn(details));
    }
    if (auto* const splitter = dialog.findChild<QSplitter*>(u"splitter"_s))
        splitter->setSizes({PlacesWidth, FilesWidth});
}

QString FromTypedPath(const QString& text)
{
    return FromFileBytes(QFile::encodeName(text).toStdString());
}

QString ExpandHome(QString path)
{
    return path == u"~" || path.startsWith(u"~/") ? path.replace(0, 1, QDir::homePath()) : path;
}

} // namespace orv
