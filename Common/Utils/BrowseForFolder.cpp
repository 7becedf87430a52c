#include "Common/Utils/BrowseForFolder.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"

#include <QFileDialog>

namespace orv {

QString BrowseForFolderDialog(QWidget* owner, const QString& path, const QString& title)
{
    QString start = path;
    while (!start.isEmpty() && !IsFolder(start))
        start = GetParentPath(start);
    const QString chosen = QFileDialog::getExistingDirectory(owner, title, ToDisplayName(start));
    return FromFileBytes(QFile::encodeName(chosen).toStdString());
}

} // namespace orv
