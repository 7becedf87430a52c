#include "Products/Mirell/Properties/CWriteNote.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

QString GetFolder()
{
    return GetKnownFolder(orv::KnownFolder::State) + u"/Unwritten texts"_s;
}

// Another one as soon as anybody has written into the file or its sidecar.
QString Identify(const QString& path)
{
    QString mark;
    for (const QString& file : {path, SidecarPathFor(path), path + u".xmp"_s})
        if (const auto info = orv::GetFileInfo(file))
            mark += u"%1 %2 "_s.arg(info->inode).arg(static_cast<int64_t>(info->modified));
    return mark;
}

QJsonArray ToJson(const std::vector<int64_t>& ids)
{
    QJsonArray array;
    for (const int64_t id : ids)
        array << QString::number(id);
    return array;
}

std::vector<int64_t> ToIDs(const QJsonValue& json)
{
    std::vector<int64_t> ids;
    for (const QJsonValue id : json.toArray())
        ids.push_back(id.toString().toLongLong());
    return ids;
}

QJsonObject ToJson(const FieldEdit& edit)
{
    return {{u"tag"_s, edit.tag}, {u"text"_s, edit.text}, {u"own"_s, edit.keepsOwnText},
        {u"placeholders"_s, edit.hasPlaceholders},
        {u"time"_s, edit.time ? QString::number(static_cast<int64_t>(*edit.time)) : QString()},
        {u"added"_s, QJsonArray::fromStringList(edit.added)}, {u"removed"_s, QJsonArray::fromStringList(edit.removed)},
        {u"whole"_s, edit.isWholeList}, {u"addedIDs"_s, ToJson(edit.addedIDs)},
        {u"removedIDs"_s, ToJson(edit.removedIDs)},
        {u"separator"_s, edit.separator.isNull() ? QString() : QString(edit.separator)}};
}

FieldEdit ToEdit(const QJsonObject& json)
{
    FieldEdit edit{.tag = json[u"tag"].toInt(-1), .text = json[u"text"].toString()};
    edit.keepsOwnText = json[u"own"].toBool();
    edit.hasPlaceholders = json[u"placeholders"].toBool();
    if (const QString time = json[u"time"].toString(); !time.isEmpty())
        edit.time = orv::FileTime(time.toLongLong());
    edit.added = json[u"added"].toVariant().toStringList();
    edit.removed = json[u"removed"].toVariant().toStringList();
    edit.isWholeList = json[u"whole"].toBool();
    edit.addedIDs = ToIDs(json[u"addedIDs"]);
    edit.removedIDs = ToIDs(json[u"removedIDs"]);
    if (const QString separator = json[u"separator"].toString(); !separator.isEmpty())
        edit.separator = separator[0];
    return edit;
}

} // namespace

CWriteNote::CWriteNote()
    : m_path(orv::PathCombine(GetFolder(), QUuid::createUuid().toString(QUuid::WithoutBraces) + u".json"_s))
{
}

CWriteNote::CWriteNote(const QString& path)
    : m_path(path)
    , m_isKept(true)
{
}

void CWriteNote::Forget()
{
    const std::lock_guard guard(m_lock);
    m_isKept = true; // it won't be any more
    if (orv::FileExists(m_path) && !orv::DeleteFile(m_path))
        qWarning("texts that are written are still noted");
}

void CWriteNote::Keep(const MetadataJob& job)
{
    const std::lock_guard guard(m_lock);
    if (std::exchange(m_isKept, true))
        return;
    QJsonArray files, edits;
    for (int i = 0; i < job.entries.GetCount(); ++i) {
        const QString path = job.entries[i]->GetPath();
        files << QJsonArray{path, Identify(path), job.numbers.empty() ? i : job.numbers[static_cast<size_t>(i)]};
    }
    for (const FieldEdit& edit :
        job.edits) // a file tells whether it was written; what the catalog has would get it twice
        if (!IsCatalogField(edit.tag) || !edit.keepsOwnText || !edit.text.contains(u'*'))
            edits << ToJson(edit);
    const QString catalog = job.entries[0]->GetDataManager()->GetCatalogPath();
    const QByteArray note
        = QJsonDocument(QJsonObject{{u"files"_s, files}, {u"edits"_s, edits}, {u"catalog"_s, catalog}}).toJson();
    auto kept = orv::CreateFolders(GetFolder());
    if (kept)
        kept = orv::ReplaceFile(m_path, note);
    if (!kept)
        qWarning("typed texts aren't noted: %s", kept.error().message.c_str());
}

QStringList CWriteNote::FindLeft()
{
    QStringList found;
    orv::CFolderReader folder(GetFolder());
    while (folder.Next())
        if (const QString name = folder.Name(); name.endsWith(u".json"))
            found << orv::PathCombine(GetFolder(), name);
    return found;
}

MetadataJob CWriteNote::Read(CDataManager& dataManager) const
{
    MetadataJob job;
    const QJsonObject note = QJsonDocument::fromJson(orv::ReadWholeFile(m_path).value_or(QByteArray())).object();
    for (const QJsonValue each : note[u"files"].toArray())
        if (const QString path = each[0].toString(); !path.isEmpty() && Identify(path) == each[1].toString()) {
            job.entries.Add(dataManager.GetEntryForPath(path));
            job.numbers.push_back(each[2].toInt());
        }
    const bool isSameCatalog = note[u"catalog"].toString() == dataManager.GetCatalogPath();
    for (const QJsonValue each : note[u"edits"].toArray())
        if (FieldEdit edit = ToEdit(each.toObject()); isSameCatalog || !IsAssignedField(edit.tag)) // that has other ids
            job.edits.push_back(std::move(edit));
    return job;
}
