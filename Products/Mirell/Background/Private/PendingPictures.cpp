#include "Products/Mirell/Background/Private/PendingPictures.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Utils/PathUtils.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

QString CPendingPicturesFile::GetPath() const
{
    return orv::PathCombine(m_dataManager.GetCatalogPath(), u"Pictures to develop.json"_s);
}

std::vector<PendingPicture> CPendingPicturesFile::Read() const
{
    std::vector<PendingPicture> pictures;
    if (const auto bytes = orv::ReadWholeFile(GetPath()))
        for (const QJsonValue picture : QJsonDocument::fromJson(*bytes).array())
            pictures.push_back({picture[u"asset"].toInteger(), picture[u"path"].toString()});
    return pictures;
}

orv::Result<> CPendingPicturesFile::Write(const std::vector<PendingPicture>& pictures) const
{
    if (pictures.empty())
        return orv::FileExists(GetPath()) ? orv::DeleteFile(GetPath()) : orv::Result<>();
    QJsonArray list;
    for (const PendingPicture& picture : pictures)
        list << QJsonObject{{u"asset"_s, qint64(picture.assetID)}, {u"path"_s, picture.path}};
    orv::CFileReplacement file(GetPath());
    auto written = file.Open();
    if (written)
        written = file.Write(QJsonDocument(list).toJson(QJsonDocument::Compact));
    return written ? file.Commit() : written;
}

DirEntryRefCountPtr CPendingPicturesFile::Find(const PendingPicture& picture) const
{
    CDBAssetRec record;
    if (CDatabaseAccess* const database = m_dataManager.GetDatabase(); database && picture.assetID
        && database->Do(CDatabaseRequestManager::GetAssetInfo, picture.assetID,
            AssetField::Mask(AssetField::FOLDER_ID | AssetField::NAME), CDBIDVector(), record))
        if (const DirEntryRefCountPtr entry = m_dataManager.GetEntryFactory().GetChildEntry(
                m_dataManager.GetEntryForFolderId(record.FOLDER_ID), record.NAME);
            entry && (entry->Exists(true) || entry->IsOnUnmountedVolume()))
            return entry;
    return m_dataManager.GetEntryForPath(picture.path);
}
