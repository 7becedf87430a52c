#include "Products/Mirell/CatalogPanes/PictureLists.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/DecodeText.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CatalogItems/CatalogBranch.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr qint64 LargestList = 64 << 20;

QString FindListed(const QString& written, const QString& folder)
{
    const auto at = [&](const QString& text) {
        const QString path = orv::FromFileBytes(text.toStdString());
        return path.startsWith(u'/') ? path : orv::PathCombine(folder, path);
    };
    const QString path = at(written);
    return orv::FileExists(path) ? path : at(QString(written).replace(u'\\', u'/'));
}

// A catalog item with this name below the parent, which may be new.
bool Obtain(CDataManager& data, const CatalogBranches& branches, CatalogTreeItem& item, int64_t parentId)
{
    const CatalogBranch* const known = FindChild(GetChildren(branches, parentId), item.name);
    if (known)
        item = known->item;
    return known || CreateCatalogItem(data, item, parentId);
}

} // namespace

QStringList ParsePictureList(const QByteArray& text, const QString& folder)
{
    QStringList paths;
    for (QString line : orv::DecodeText(text).split(u'\n')) {
        line = line.trimmed();
        const bool isQuoted = line.startsWith(u'"');
        const qsizetype end = isQuoted ? line.indexOf(u'"', 1) : line.indexOf(QRegularExpression(u"[ \t]"_s));
        if (line.isEmpty() || (isQuoted && end < 2))
            continue;
        const QString written = isQuoted ? line.mid(1, end - 1) : line.left(end < 0 ? line.size() : end);
        paths << FindListed(written, folder);
    }
    return paths;
}

void ImportPictureList(IBrowser& browser)
{
    QWidget* const owner = browser.GetFrameWnd();
    const QString title = Str(228210, "Import a picture list");
    const QString path = orv::BrowseForFile(owner,
        {.title = title,
            .kinds = Str(3207, "Picture lists") + u" (*.ais *.AIS)"_s,
            .folder = orv::GetKnownFolder(orv::KnownFolder::Pictures)});
    if (path.isEmpty())
        return;
    CDataManager& data = *browser.GetDataManager();
    CDirRefTable pictures;
    int missing = 0;
    QString name;
    orv::Result<QByteArray> text;
    const auto work = [&](MP_Callbacks&) {
        text = orv::ReadWholeFile(path, LargestList);
        if (!text)
            return true;
        for (const QString& each : ParsePictureList(*text, orv::GetParentPath(path)))
            if (orv::FileExists(each))
                pictures.Add(data.GetEntryForPath(each));
            else
                ++missing;
        if (pictures.IsEmpty())
            return true;
        const CatalogBranches branches = ReadBranches(data, CatalogKind::Category);
        CatalogTreeItem albums{CatalogKind::Category, 0, Str(18086, "Albums")};
        if (!Obtain(data, branches, albums, 0))
            return false;
        CatalogTreeItem album{CatalogKind::Category};
        album.name = name = MakeUniqueName(GetChildren(branches, albums.id),
            ToValidItemName(orv::ReplaceFileExtension(orv::GetFileNamePart(path), {})));
        return CreateCatalogItem(data, album, albums.id) && GiveCatalogItem(data, album, pictures);
    };
    const auto result = CMirellMarqueeProgressDialog::Run(owner, {.title = title, .work = work, .canCancel = false});
    browser.NotifyCategoriesRefresh();
    const QString shown = orv::ToDisplayName(orv::GetFileNamePart(path));
    if (result != ORV_ProgressMarqueeResult::Succeeded)
        MirellMessageBox(owner, Str(124005, "The catalog didn't take the change."));
    else if (!text)
        MirellMessageBox(owner, Str(111002, "The file “%1” can't be read").arg(shown));
    else if (pictures.IsEmpty())
        MirellMessageBox(owner, Str(228211, "“%1” names no picture that is on this computer.").arg(shown));
    else
        MirellMessageBox(owner,
            Str(228212, "The category “%1” has the pictures of the list: %2")
                    .arg(name, QString::number(pictures.GetCount()))
                + (missing ? u'\n' + Str(228213, "Not found on this computer: %1").arg(missing) : QString()),
            MessageButtons::Ok, missing ? MessageIcon::Warning : MessageIcon::Information);
}
