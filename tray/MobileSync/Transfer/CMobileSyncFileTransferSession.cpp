#include "tray/MobileSync/Transfer/CMobileSyncFileTransferSession.h"

#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "tray/MobileSync/Protocol/JsonMembers.h"
#include "tray/MobileSync/Protocol/ServerInfo.h"
#include "tray/MobileSync/Transfer/CMobileSyncFileSetFinalizer.h"

#include <QJsonArray>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

const std::map<QString, CollisionResolution> s_resolutions{{u"Overwrite"_s, CollisionResolution::Overwrite},
    {u"Rename"_s, CollisionResolution::Rename}, {u"Skip"_s, CollisionResolution::Skip},
    {u"Auto"_s, CollisionResolution::Auto}};

// "1.0", "1.12".
bool IsVersionOne(const QString& version)
{
    const QStringView minor = QStringView(version).sliced(std::min<qsizetype>(2, version.size()));
    return version.startsWith(u"1."_s) && !minor.isEmpty()
        && std::ranges::all_of(minor, [](QChar letter) { return letter >= u'0' && letter <= u'9'; });
}

// The deepest one that holds all of them.
QString GetCommonFolder(const QStringList& paths, const QString& whenEmpty)
{
    QString common = paths.isEmpty() ? whenEmpty : orv::GetParentPath(paths.first());
    for (const QString& path : paths)
        while (!common.isEmpty() && !orv::IsBelowFolder(path, common))
            common = orv::GetParentPath(common);
    return common;
}

} // namespace

CMobileSyncFileTransferSession::CMobileSyncFileTransferSession(QString id, const QString& folder, ReceiverNews news)
    : m_id(std::move(id))
    , m_news(std::move(news))
    , m_incoming(std::make_shared<CIncomingFolder>(folder, m_news.onFailure))
{
}

SyncCode CMobileSyncFileTransferSession::HandleRequest(
    const QString& version, const QString& clientId, const QString& phone, const QJsonObject& request, Reply& reply)
{
    m_phone = phone;
    if (!IsVersionOne(version))
        return SyncCode::UnsupportedVersion;
    const QJsonValue dataValue = request.value(u"RequestData"_s);
    const auto isEmpty = [](const QJsonValue& value) {
        return value.isUndefined() || value.isNull() || (value.isArray() && value.toArray().isEmpty())
            || (value.isObject() && value.toObject().isEmpty());
    };
    if (isEmpty(dataValue))
        return SyncCode::RequestData;
    if (!dataValue.isObject())
        return SyncCode::BadRequest;
    const QJsonObject data = dataValue.toObject();
    const QString resolution = ReadJsonString(data, u"CollisionResolution"_s).value_or(QString());
    if (resolution.isEmpty())
        return SyncCode::CollisionResolution;
    const auto known = s_resolutions.find(resolution);
    if (known == s_resolutions.end())
        return SyncCode::BadRequest;
    m_resolution = known->second;
    const QJsonValue manifest = data.value(u"Manifest"_s);
    if (isEmpty(manifest))
        return SyncCode::Manifest;
    if (!manifest.isObject())
        return SyncCode::BadRequest;
    const uint32_t count = ReadJsonUInt32(manifest.toObject(), u"FileSetCount"_s);
    if (count == 0 || count > MostFileSets)
        return SyncCode::FileSetCount;
    m_fileSetCount = count;

    QJsonObject answer{{u"SessionId"_s, m_id}, {u"RequestClientId"_s, clientId}};
    AddServerInfo(answer);
    reply = CreateRecordResponse("RESPONSE_JSON8", answer);
    return SyncCode::Success;
}

SyncCode CMobileSyncFileTransferSession::CheckChunkIndexes(const FileTransferChunkMetadata& metadata) const
{
    if (metadata.fileSetNum == 0)
        return SyncCode::FileSetIndex;
    if (metadata.fileNum == 0)
        return SyncCode::FileIndex;
    if (metadata.chunkNum == 0)
        return SyncCode::ChunkIndex;
    return metadata.fileSetNum > m_fileSetCount ? SyncCode::FileSetIndex : SyncCode::Success;
}

std::shared_ptr<CMobileSyncFileSet> CMobileSyncFileTransferSession::GetFileSet(uint32_t number)
{
    const std::lock_guard guard(m_lock);
    std::shared_ptr<CMobileSyncFileSet>& set = m_fileSets[number];
    if (!set)
        set = std::make_shared<CMobileSyncFileSet>(m_incoming, m_resolution);
    return set;
}

SyncCode CMobileSyncFileTransferSession::AddFileMetadata(const FileTransferChunkMetadata& metadata)
{
    if (m_isCancelled)
        return SyncCode::Success;
    const SyncCode code = CheckChunkIndexes(metadata);
    return code == SyncCode::Success ? GetFileSet(metadata.fileSetNum)->AddFileMetadata(metadata) : code;
}

SyncCode CMobileSyncFileTransferSession::ProcessChunk(
    const FileTransferChunkMetadata& metadata, ChunkInProgress& chunk, QByteArrayView piece, bool isLast, Reply& reply)
{
    if (m_isCancelled)
        return SyncCode::Success;
    const std::shared_ptr<CMobileSyncFileSet> set = GetFileSet(metadata.fileSetNum);
    FileSetChunkResult result;
    SyncCode code = set->WriteChunk(metadata, chunk, piece, isLast, result);
    if (code != SyncCode::Success || !isLast)
        return code;
    bool isTransferComplete = false;
    if (result.isSetComplete)
        code = FinishFileSet(*set, result, isTransferComplete);
    if (code == SyncCode::Success)
        reply = BuildChunkReply(result, isTransferComplete);
    return code;
}

SyncCode CMobileSyncFileTransferSession::FinishFileSet(
    CMobileSyncFileSet& set, FileSetChunkResult& result, bool& isTransferComplete)
{
    const std::lock_guard guard(m_finalising);
    if (!result.isFileSkipped && !set.IsSettled()) {
        const SyncCode code = CMobileSyncFileSetFinalizer(set).Finalize(result.collisions);
        if (code != SyncCode::Success)
            return code;
        const QStringList paths = set.ListFinalPaths(CMobileSyncFileSet::Skipped::Without);
        if (!paths.isEmpty() && m_news.onFilesReceived)
            m_news.onFilesReceived(paths);
    }
    if (!m_isTold && IsComplete()) {
        m_isTold = true;
        isTransferComplete = TellReceived() == m_fileSetCount;
    }
    return SyncCode::Success;
}

SyncCode CMobileSyncFileTransferSession::SkipFileSets(const std::vector<uint32_t>& numbers)
{
    for (const uint32_t number : numbers)
        if (number == 0 || number > m_fileSetCount)
            return SyncCode::FileSetIndex;
    const std::lock_guard guard(m_finalising); // a set that is getting its names keeps them
    for (const uint32_t number : numbers)
        GetFileSet(number)->Skip();
    return SyncCode::Success;
}

bool CMobileSyncFileTransferSession::IsComplete() const
{
    const std::lock_guard guard(m_lock);
    return m_fileSets.size() == m_fileSetCount
        && std::ranges::all_of(m_fileSets, [](const auto& set) { return set.second->IsSettled(); });
}

void CMobileSyncFileTransferSession::End()
{
    const std::lock_guard guard(m_finalising);
    if (!std::exchange(m_isTold, true))
        TellReceived();
}

void CMobileSyncFileTransferSession::Cancel(bool quiet)
{
    m_isCancelled = true;
    if (quiet)
        return;
    const std::lock_guard guard(m_finalising);
    TellReceived();
}

// ---- answers

MobileSyncResponse CMobileSyncFileTransferSession::BuildChunkReply(
    const FileSetChunkResult& result, bool isTransferComplete) const
{
    QJsonObject json{{u"FileChunkSuccess"_s, true}};
    if (result.isFileComplete)
        json[u"FileSuccess"_s] = true;
    if (result.isSetComplete)
        json[u"FileSetSuccess"_s] = true;
    if (isTransferComplete)
        json[u"FileTransferSuccess"_s] = true;

    QJsonArray skipped, overwritten, renamed;
    for (const auto& [number, outcome] : result.collisions)
        if (outcome.kind == CollisionOutcome::Renamed)
            renamed.append(QJsonObject{{u"FileNum"_s, qint64(number)}, {u"NewFileName"_s, outcome.newFileName}});
        else
            (outcome.kind == CollisionOutcome::Skipped ? skipped : overwritten).append(qint64(number));
    QJsonObject collision;
    const auto add = [&](const QString& name, const QJsonArray& files) {
        if (!files.isEmpty())
            collision[name] = files;
    };
    if (m_resolution == CollisionResolution::Skip && (result.isFileSkipped || !result.collisions.empty()))
        collision[u"Skip"_s] = true;
    if (m_resolution == CollisionResolution::Auto)
        add(u"SkipSet"_s, skipped);
    if (m_resolution != CollisionResolution::Skip) {
        add(u"Overwrite"_s, overwritten);
        add(u"Rename"_s, renamed);
    }
    if (!collision.isEmpty())
        json[u"Collision"_s] = collision;
    return CreateRecordResponse("FILE_TRANSFER_RESPONSE_JSON8", json);
}

uint32_t CMobileSyncFileTransferSession::TellReceived()
{
    uint32_t count = 0;
    QStringList paths;
    {
        const std::lock_guard guard(m_lock);
        for (const auto& [number, set] : m_fileSets)
            if (set->IsSettled()) { // one that has come whole can still have failed
                ++count;
                paths += set->ListFinalPaths(CMobileSyncFileSet::Skipped::With);
            }
    }
    if (count == 0 || !m_news.onTransferReceived)
        return count;
    const QString number = QString::number(count);
    const QString text = m_phone.isEmpty()
        ? (count == 1 ? Str(177, "MirellDesk received 1 item.") : Str(178, "MirellDesk received %1 items.").arg(number))
        : count == 1 ? Str(175, "MirellDesk received 1 item from %1.").arg(m_phone)
                     : Str(176, "MirellDesk received %1 items from %2.").arg(number, m_phone);
    m_news.onTransferReceived(text, GetCommonFolder(paths, m_incoming->SyncFolder()));
    return count;
}
