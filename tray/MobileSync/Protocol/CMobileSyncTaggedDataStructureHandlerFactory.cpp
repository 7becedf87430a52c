// The records of the protocol, a class for each.
#include "tray/MobileSync/Protocol/CMobileSyncTaggedDataStructureHandlerFactory.h"

#include "Common/Platform/FileName.h"
#include "Common/Utils/QtValues.h"
#include "tray/MobileSync/Protocol/JsonMembers.h"
#include "tray/MobileSync/Protocol/ServerInfo.h"
#include "tray/MobileSync/Protocol/Traces.h"
#include "tray/MobileSync/Transfer/CMobileSyncSessionManager.h"

#include <QJsonArray>
#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace {

using Handler = IMobileSyncTaggedDataStructureHandler;

struct Connection {
    std::shared_ptr<CMobileSyncSessionManager> manager;
    QHostAddress phone;

    [[nodiscard]] std::shared_ptr<CMobileSyncFileTransferSession> FindSession(const QString& id) const
    {
        return manager->FindSession(id, phone);
    }
};

std::optional<QJsonObject> Parse(const QByteArray& payload)
{
    const QJsonDocument document = QJsonDocument::fromJson(payload);
    const bool isRecord = document.isObject() && !document.object().isEmpty();
    return isRecord ? std::optional(document.object()) : std::nullopt;
}

// A record of JSON that ends its request.
class CJsonHandler : public Handler {
public:
    explicit CJsonHandler(Connection connection)
        : m_connection(std::move(connection))
    {
    }
    SyncCode ParseRecord(const QByteArray& payload, bool endsBody, Reply& reply) final
    {
        const auto json = endsBody ? Parse(payload) : std::nullopt;
        return json ? Process(*json, reply) : SyncCode::BadRequest;
    }

protected:
    virtual SyncCode Process(const QJsonObject& json, Reply& reply) = 0;

    const Connection m_connection;
};

// ---- REQUEST_JSON8

class CMobileSyncRequestJSON8Handler final : public CJsonHandler {
public:
    using CJsonHandler::CJsonHandler;

protected:
    SyncCode Process(const QJsonObject& json, Reply& reply) override
    {
        const auto text = [&](const QString& name) { return ReadJsonString(json, name).value_or(QString()); };
        if (text(u"AppId"_s).isEmpty())
            return SyncCode::AppId;
        if (text(u"Request"_s).isEmpty())
            return SyncCode::Request;
        if (text(u"RequestVersion"_s).isEmpty())
            return SyncCode::UnsupportedVersion;
        if (text(u"RequestClientId"_s).isEmpty())
            return SyncCode::ClientId;
        const auto session = m_connection.manager->CreateSession(text(u"Request"_s));
        if (!session)
            return SyncCode::Request;
        const QString phone = text(u"DisplayName"_s).simplified().left(60);
        const SyncCode code
            = session->HandleRequest(text(u"RequestVersion"_s), text(u"RequestClientId"_s), phone, json, reply);
        if (code != SyncCode::Success)
            return code;
        if (!m_connection.manager->GetPermissions().Ask(phone, m_connection.phone)) {
            reply.reset();
            return SyncCode::Request;
        }
        m_connection.manager->AddSession(session);
        return code;
    }
};

// ---- FILE_TRANSFER_JSON8 and FILE_CHUNK_BIN

// "2024-05-01 13:45:10.250", in the time zone of this computer.
orv::FileTime ReadDate(const QJsonObject& json, const QString& name)
{
    const QString text = ReadJsonString(json, name).value_or(QString());
    const QDate date = QDate::fromString(text.left(10), u"yyyy-MM-dd"_s);
    const QTime time = QTime::fromString(text.mid(11), u"HH:mm:ss.zzz"_s);
    if (text.size() != 23 || !date.isValid() || !time.isValid())
        return orv::FileTime::None;
    const QDateTime local(date, time);
    return orv::ToFileTime(local.isValid() ? local : QDateTime(date, time.addSecs(3600))); // summer time skips an hour
}

SyncCode ReadMetadata(const QJsonObject& json, FileTransferChunkMetadata& metadata)
{
    const auto text = [&](const QString& name, QString& to) {
        const auto value = ReadJsonString(json, name);
        to = value.value_or(QString());
        return value.has_value();
    };
    const auto number = [&](const QString& name, uint32_t& to) { return (to = ReadJsonUInt32(json, name)) != 0; };
    const auto size = [&](const QString& name, uint64_t& to) {
        const auto value = ReadJsonUInt64String(json, name);
        to = value.value_or(0);
        return value.has_value();
    };
    if (!text(u"SessionId"_s, metadata.sessionId) || metadata.sessionId.isEmpty())
        return SyncCode::SessionId;
    if (!number(u"FileSetNum"_s, metadata.fileSetNum))
        return SyncCode::FileSetIndex;
    if (!number(u"FileNum"_s, metadata.fileNum))
        return SyncCode::FileIndex;
    if (!number(u"ChunkNum"_s, metadata.chunkNum))
        return SyncCode::ChunkIndex;
    if (!text(u"FilePath"_s, metadata.filePath))
        return SyncCode::FilePath;
    if (!text(u"FileName"_s, metadata.fileName) || metadata.fileName.isEmpty())
        return SyncCode::FileName;
    if (!size(u"FirstByteIndex"_s, metadata.firstByteIndex))
        return SyncCode::FirstByteIndex;
    if (!size(u"FileSize"_s, metadata.fileSize))
        return SyncCode::FileSize;
    if (!number(u"FileCount"_s, metadata.fileCount))
        return SyncCode::FileCount;
    if (!number(u"ChunkCount"_s, metadata.chunkCount))
        return SyncCode::ChunkCount;

    static_cast<void>(text(u"FileNameSuffix"_s, metadata.fileNameSuffix));
    if (QString name; text(u"Representation"_s, name) && !name.isEmpty()) {
        const QStringList names{u"Current"_s, u"Developed"_s, u"Original"_s};
        if (!names.contains(name))
            return SyncCode::Representation;
        metadata.representation = static_cast<Representation>(names.indexOf(name));
    }
    if (number(u"BurstFrameIndex"_s, metadata.burstFrameIndex))
        metadata.representativeFrame = json.value(u"RepresentativeFrame"_s).toBool();
    metadata.created = ReadDate(json, u"FileCreationDate"_s);
    metadata.modified = ReadDate(json, u"FileModificationDate"_s);
    return SyncCode::Success;
}

// While files of the session come, the end of the receiver ends it.
Reply ShutDown(const Connection& connection, const QString& sessionId)
{
    const auto session = connection.FindSession(sessionId);
    if (!session)
        return {};
    session->Cancel(true);
    return CreateStatusResponse(SyncCode::ServerShutdown);
}

class CMobileSyncFileTransferJSON8Handler final : public Handler {
public:
    explicit CMobileSyncFileTransferJSON8Handler(Connection connection)
        : m_connection(std::move(connection))
    {
    }
    SyncCode ParseRecord(const QByteArray& payload, bool endsBody, Reply&) override
    {
        const auto json = endsBody ? std::nullopt : Parse(payload); // the bytes of the chunk follow
        if (!json)
            return SyncCode::BadRequest;
        if (const SyncCode code = ReadMetadata(*json, m_metadata); code != SyncCode::Success)
            return code;
        const auto session = m_connection.FindSession(m_metadata.sessionId);
        return session ? session->AddFileMetadata(m_metadata) : SyncCode::SessionId;
    }
    [[nodiscard]] bool EndsRequest() const override { return false; }
    Reply GetShutdownResponse() override { return ShutDown(m_connection, m_metadata.sessionId); }

    [[nodiscard]] const FileTransferChunkMetadata& GetMetadata() const { return m_metadata; }

private:
    const Connection m_connection;
    FileTransferChunkMetadata m_metadata;
};

class CMobileSyncFileChunkBinaryHandler final : public Handler {
public:
    explicit CMobileSyncFileChunkBinaryHandler(Connection connection)
        : m_connection(std::move(connection))
    {
    }
    bool Init(const Earlier& earlier) override
    {
        if (earlier.size() == 1)
            m_announced = std::dynamic_pointer_cast<CMobileSyncFileTransferJSON8Handler>(earlier.front());
        return m_announced != nullptr;
    }
    [[nodiscard]] bool WantsStreamedData() const override { return true; }
    SyncCode ParseChunk(QByteArrayView piece, bool isLast, Reply& reply) override
    {
        const FileTransferChunkMetadata& metadata = m_announced->GetMetadata();
        const auto session = m_connection.FindSession(metadata.sessionId);
        return session ? session->ProcessChunk(metadata, m_chunk, piece, isLast, reply) : SyncCode::Cancelled;
    }
    Reply GetShutdownResponse() override { return ShutDown(m_connection, m_announced->GetMetadata().sessionId); }

private:
    const Connection m_connection;
    std::shared_ptr<CMobileSyncFileTransferJSON8Handler> m_announced;
    ChunkInProgress m_chunk;
};

// ---- the rest of a conversation

template<bool IsCancel>
class CMobileSyncEndHandler final : public CJsonHandler {
public:
    using CJsonHandler::CJsonHandler;

protected:
    SyncCode Process(const QJsonObject& json, Reply& reply) override
    {
        const auto session = m_connection.FindSession(ReadJsonString(json, u"SessionId"_s).value_or(QString()));
        if (!session)
            return SyncCode::SessionId;
        m_connection.manager->RemoveSession(session->GetId());
        IsCancel ? session->Cancel(false) : session->End();
        reply = MobileSyncResponse();
        return SyncCode::Success;
    }
};

class CMobileSyncSkipFileSetJSON8Handler final : public CJsonHandler {
public:
    using CJsonHandler::CJsonHandler;

protected:
    SyncCode Process(const QJsonObject& json, Reply& reply) override
    {
        const QString id = ReadJsonString(json, u"SessionId"_s).value_or(QString());
        if (id.isEmpty())
            return SyncCode::SessionId;
        std::vector<uint32_t> numbers;
        for (const QJsonValue& value : json.value(u"FileSetNum"_s).toArray()) {
            const auto number = ToUInt32(value);
            if (number == 0U)
                return SyncCode::FileSetIndex;
            if (number)
                numbers.push_back(*number);
        }
        if (numbers.empty())
            return SyncCode::FileSetIndex;
        const auto session = m_connection.FindSession(id);
        const SyncCode code = session ? session->SkipFileSets(numbers) : SyncCode::SessionId;
        if (code == SyncCode::Success)
            reply = MobileSyncResponse();
        return code;
    }
};

class CMobileSyncServerStatusHandler final : public Handler {
public:
    explicit CMobileSyncServerStatusHandler(Connection connection)
        : m_connection(std::move(connection))
    {
    }
    SyncCode ParseRecord(const QByteArray&, bool, Reply& reply) override
    {
        QJsonObject json{{u"host"_s, GetHostName()}};
        m_connection.manager->FillServerStatus(json);
        reply = CreateRecordResponse("SERVER_STATUS_RESPONSE_JSON8", json);
        return SyncCode::Success;
    }
    [[nodiscard]] bool EndsRequest() const override { return false; }

private:
    const Connection m_connection;
};

class CMobileSyncDebugMessageUTF8Handler final : public Handler {
public:
    explicit CMobileSyncDebugMessageUTF8Handler(Connection connection)
        : m_connection(std::move(connection))
    {
    }
    SyncCode ParseRecord(const QByteArray& payload, bool, Reply& reply) override
    {
        constexpr qsizetype longest = 2000;
        if (m_connection.manager->GetPermissions().IsAllowed(m_connection.phone)) // strangers don't fill the log
            qCInfo(logPhone).noquote() << "MS~~"
                                       << orv::ToDisplayName(QString::fromUtf8(payload.constData()).left(longest));
        reply = MobileSyncResponse();
        return SyncCode::Success;
    }

private:
    const Connection m_connection;
};

template<class T>
std::shared_ptr<Handler> Make(const Connection& connection)
{
    return std::make_shared<T>(connection);
}

const std::map<QByteArray, std::shared_ptr<Handler> (*)(const Connection&)> s_handlers{
    {"REQUEST_JSON8", Make<CMobileSyncRequestJSON8Handler>},
    {"DEBUG_MESSAGE_UTF8", Make<CMobileSyncDebugMessageUTF8Handler>},
    {"FILE_CHUNK_BIN", Make<CMobileSyncFileChunkBinaryHandler>},
    {"FILE_TRANSFER_JSON8", Make<CMobileSyncFileTransferJSON8Handler>},
    {"FILE_TRANSFER_COMPLETE_JSON8", Make<CMobileSyncEndHandler<false>>},
    {"SKIP_FILE_SET_JSON8", Make<CMobileSyncSkipFileSetJSON8Handler>},
    {"CANCEL_FILE_TRANSFER_JSON8", Make<CMobileSyncEndHandler<true>>},
    {"SERVER_STATUS", Make<CMobileSyncServerStatusHandler>},
};

} // namespace

CMobileSyncTaggedDataStructureHandlerFactory::CMobileSyncTaggedDataStructureHandlerFactory(
    std::shared_ptr<CMobileSyncSessionManager> manager, QHostAddress phone)
    : m_manager(std::move(manager))
    , m_phone(std::move(phone))
{
}

std::shared_ptr<Handler> CMobileSyncTaggedDataStructureHandlerFactory::CreateHandler(
    const QByteArray& tag, const Handler::Earlier& earlier) const
{
    const auto known = s_handlers.find(tag);
    if (known == s_handlers.end())
        return {};
    std::shared_ptr<Handler> handler = known->second({m_manager, m_phone});
    return handler->Init(earlier) ? handler : nullptr;
}
