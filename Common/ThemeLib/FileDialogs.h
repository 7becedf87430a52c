// The dialogs in which people choose files and folders: the desktop's own, where it has some.
//
//     const QString path = BrowseForFile(this, {.title = Str(31001, "Choose a package"), .kinds = Str(…) + u"
//     (*.txt)"_s});
//
// Paths go in and come out in the form of FileName.h. What is empty was cancelled.
#pragma once

#include <QSize>
#include <QString>

#include <memory>

class QFileDialog;
class QWidget;

namespace orv {

struct FileChoice {
    QString title;
    QString kinds = {};  // "Text files (*.txt);;All files (*)"; without: all files
    QString path = {};   // of the file that is chosen now: the dialog opens there, or at the nearest folder above it
    QString folder = {}; // without a path it opens where this title's last file was chosen, at first here

    // For new files:
    QString name = {};            // is proposed
    QString extension = {};       // is added where another one was typed, or none
    bool isReplacedLater = false; // the caller asks before it replaces a file; else the dialog does
};

[[nodiscard]] QString BrowseForFile(QWidget* owner, const FileChoice& choice);
[[nodiscard]] QStringList BrowseForFiles(QWidget* owner, const FileChoice& choice);
[[nodiscard]] QString BrowseForNewFile(QWidget* owner, const FileChoice& choice);
[[nodiscard]] QString BrowseForFolderDialog(QWidget* owner, const QString& path, const QString& title);

// A dialog ends its own thread, which a share whose server is gone may hold for ever: it's enough that the folder of
// its mount point was seen. While there is such a share, dialogs are only hidden.
struct LeaveFileDialog {
    void operator()(QFileDialog* dialog) const;
};
template<typename Dialog>
using FileDialogPtr = std::unique_ptr<Dialog, LeaveFileDialog>;

// Kinds by their names; places and columns, for desktops without a dialog of their own. A smaller screen has it
// smaller.
void ArrangeFileDialog(QFileDialog& dialog, QSize size);

// For fields in which people type paths.
[[nodiscard]] QString FromTypedPath(const QString& text);
[[nodiscard]] QString ExpandHome(QString path); // "~/Pictures"

} // namespace orv
