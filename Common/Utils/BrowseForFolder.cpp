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

QString ExpandHome(QString path)
{
    return path == u"~" || path.startsWith(u"~/") ? path.replace(0, 1, QDir::homePath()) : path;
}

} // namespace orv
