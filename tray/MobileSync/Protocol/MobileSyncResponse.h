// What the receiver answers to a phone: a result of the protocol, or a record with JSON, as one HTTP response.
#pragma once

#include <QByteArray>
#include <QJsonObject>

#include <optional>

// Phones know these by their names.
enum class SyncCode : uint32_t {
    BadRequest = 0, // also every failure without a name
    Success = 1,
    HttpHeader = 3,
    MissingHttpHeader = 4,
    TooMuchData = 5,
    UnknownTag = 7,
    UnsupportedVersion = 8,
    RecordLength = 10,
    RecordDataLength = 12,
    PathTooLong = 14,
    PathTooLongToRename = 15,
    FileSize = 16,
    FilePath = 17,
    FileName = 18,
    FileSuffix = 19,
    ChunkIndex = 20,
    ChunkCount = 21,
    FirstByteIndex = 22,
    CreatingPath = 23,
    CreatingTempFile = 24,
    FileIndex = 27,
    FileCount = 28,
    FileSetIndex = 29,
    FileSetCount = 30,
    SessionId = 31,
    AppId = 32,
    Request = 33,
    ClientId = 34,
    CollisionResolution = 35,
    RequestData = 36,
    Manifest = 37,
    Representation = 38,
    BurstFrameIndex = 39,
    RepresentativeFrame = 40,
    TooManyRepresentativeFrames = 41,
    RepresentativeFrameRequired = 42,
    Cancelled = 43,
    MovingTempFile = 44,
    ServerShutdown = 45,
    TooMuchFileData = 46,
    WritingFile = 47,
};

struct MobileSyncResponse {
    int status = 200;
    QByteArray reason = "OK";
    QByteArray body = {};
    bool closeAfterSend = false;

    [[nodiscard]] QByteArray BuildHttpHeader() const; // up to the blank line
};
using Reply = std::optional<MobileSyncResponse>;

[[nodiscard]] MobileSyncResponse CreateStatusResponse(SyncCode code);
[[nodiscard]] MobileSyncResponse CreateRecordResponse(const QByteArray& tag, const QJsonObject& json);

// One tagged record: lengths, name, compact JSON with a line feed.
[[nodiscard]] QByteArray WriteJsonTdsRecord(const QByteArray& tag, const QJsonObject& json);
