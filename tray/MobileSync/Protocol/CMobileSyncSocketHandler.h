// CMobileSyncSocketHandler: cuts what a phone sends over one connection into requests and records, and answers.
//
//     POST / HTTP/1.1                                  the header: lines of at most 8 KB
//     Content-Type: application/octet-stream
//     Content-Length: 1048613
//
//     [length of the tag, 32 bits][tag][length of the data, 64 bits][data]     records; little-endian
//
// It knows no sockets and trusts nothing that comes. One thread uses it.
#pragma once

#include "tray/MobileSync/Protocol/IMobileSyncTaggedDataStructureHandler.h"

#include <functional>

class CMobileSyncSocketHandler {
public:
    using CreateHandler = std::function<std::shared_ptr<IMobileSyncTaggedDataStructureHandler>(
        const QByteArray& tag, const IMobileSyncTaggedDataStructureHandler::Earlier& earlier)>;
    using SendData = std::function<bool(const QByteArray& bytes)>; // false: the phone is gone

    static constexpr size_t LongestTag = 28, LongestHeaderLine = 8 << 10;
    static constexpr uint64_t LongestRecord = 1 << 20; // of those that are kept until they are whole

    CMobileSyncSocketHandler(uint64_t number, CreateHandler createHandler, SendData send);

    bool OnDataReceived(QByteArrayView block); // false: close the connection
    void OnServerShutdown();

private:
    enum class State { Header, Body, Discarding, Closing };
    enum class Stage { TagLength, Tag, DataLength, Data };

    SyncCode TakeHeader(QByteArrayView& block);
    SyncCode ProcessHeaderLine();
    SyncCode TakeBody(QByteArrayView& block);
    SyncCode StartData(int64_t length);
    SyncCode TakeData(QByteArrayView& block);
    void EndRecord();
    void Fail(SyncCode code);
    void Reset();

    QByteArrayView Take(QByteArrayView& block, uint64_t most);
    bool Collect(QByteArrayView& block, uint64_t wanted); // true: the buffer has it all
    void SendResponse(const MobileSyncResponse& response);

    const uint64_t m_number;
    const CreateHandler m_createHandler;
    const SendData m_send;

    State m_state = State::Header;
    QByteArray m_buffer; // a line of the header, a field of a record or a whole one
    bool m_hasRequestLine = false, m_hasContentType = false;
    uint64_t m_bodyLeft = 0;

    Stage m_stage = Stage::TagLength;
    uint64_t m_wanted = 0; // of the tag
    uint64_t m_dataLeft = 0;
    std::shared_ptr<IMobileSyncTaggedDataStructureHandler> m_handler;
    IMobileSyncTaggedDataStructureHandler::Earlier m_earlier;
    bool m_hasReplied = false; // to this request
    QString m_log;
};
