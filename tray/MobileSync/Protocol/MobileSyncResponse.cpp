#include "tray/MobileSync/Protocol/MobileSyncResponse.h"

#include "tray/MobileSync/Protocol/Traces.h"

#include <QJsonDocument>
#include <QtEndian>

#include <array>

using namespace Qt::StringLiterals;

namespace {

constexpr std::array s_codeNames{"", "", "ERR_HTTP_INITIAL_LINE", "ERR_HTTP_HEADER", "ERR_MISSING_REQUIRED_HTTP_HEADER",
    "ERR_TOO_MUCH_DATA", "ERR_FAILED_TO_SEND_RESPONSE", "ERR_UNKNOWN_TAG", "ERR_UNSUPPORTED_VERSION", "ERR_TDS",
    "ERR_TDS_LEN", "ERR_TDS_TAG_LEN_NAME", "ERR_TDS_TAG_LEN_DATA", "ERR_TDS_TAG_LEN_DATA_32BIT", "ERR_PATH_TOO_LONG",
    "ERR_PATH_TOO_LONG_RENAME", "ERR_INVALID_FILESIZE", "ERR_INVALID_FILEPATH", "ERR_INVALID_FILENAME",
    "ERR_INVALID_FILESUFFIX", "ERR_INVALID_CHUNKIDX", "ERR_INVALID_CHUNKCOUNT", "ERR_INVALID_FIRSTBYTEINDEX",
    "ERR_ERROR_CREATING_PATH", "ERR_ERROR_CREATING_TEMP_FILE", "ERR_ERROR_CREATING_FILE_MAPPING",
    "ERR_ERROR_MAPPING_FILEVIEW", "ERR_INVALID_FILEIDX", "ERR_INVALID_FILECOUNT", "ERR_INVALID_FILESETIDX",
    "ERR_INVALID_FILESETCOUNT", "ERR_INVALID_SESSIONID", "ERR_INVALID_APPID", "ERR_INVALID_REQUEST",
    "ERR_INVALID_CLIENTID", "ERR_INVALID_COLLISIONRES", "ERR_INVALID_FILETRANSFER_REQUESTDATA",
    "ERR_INVALID_FILETRANSFER_MANIFEST", "ERR_INVALID_REPRESENTATION", "ERR_INVALID_BURSTFRAMEINDEX",
    "ERR_INVALID_REPRESENTATIVEFRAME", "ERR_TOO_MANY_REPRESENTATIVEFRAMES", "ERR_REPRESENTATIVEFRAME_REQUIRED",
    "ERR_FILE_TRANSFER_CANCELLED", "ERR_ERROR_MOVING_TEMP_FILE_TO_FILE", "ERR_SERVER_SHUTDOWN",
    "ERR_TOO_MUCH_FILE_DATA", "ERR_ERROR_WRITING_FILE"};
static_assert(s_codeNames.size() == size_t(SyncCode::WritingFile) + 1);

QByteArray ToJson(const QJsonObject& json)
{
    return QJsonDocument(json).toJson(QJsonDocument::Compact) + '\n';
}

} // namespace

QByteArray MobileSyncResponse::BuildHttpHeader() const
{
    if (status == 200 && body.isEmpty())
        return "HTTP/1.1 204 " + reason + "\r\n\r\n";
    QByteArray header = "HTTP/1.1 " + QByteArray::number(status) + ' ' + reason
        + "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n";
    if (!body.isEmpty())
        header += "Content-Type: application/octet-stream\r\n";
    return header + "\r\n";
}

MobileSyncResponse CreateStatusResponse(SyncCode code)
{
    qCDebug(logPhone, "Error Response.  Code %u", static_cast<uint32_t>(code));
    if (code == SyncCode::Success)
        return {};
    if (code == SyncCode::BadRequest)
        return {400, "Bad Request"};
    const auto number = static_cast<size_t>(code);
    return {460, "Error",
        ToJson({{u"StatusResponse"_s, QLatin1String(number < s_codeNames.size() ? s_codeNames[number] : "Error")}})};
}

MobileSyncResponse CreateRecordResponse(const QByteArray& tag, const QJsonObject& json)
{
    return {200, "OK", WriteJsonTdsRecord(tag, json)};
}

QByteArray WriteJsonTdsRecord(const QByteArray& tag, const QJsonObject& json)
{
    const QByteArray text = ToJson(json);
    const quint32 tagLength = qToLittleEndian(static_cast<quint32>(tag.size()));
    const quint64 textLength = qToLittleEndian(static_cast<quint64>(text.size()));
    return QByteArray(reinterpret_cast<const char*>(&tagLength), sizeof tagLength) + tag
        + QByteArray(reinterpret_cast<const char*>(&textLength), sizeof textLength) + text;
}
