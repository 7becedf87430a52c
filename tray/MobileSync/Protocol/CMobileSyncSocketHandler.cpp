#include "tray/MobileSync/Protocol/CMobileSyncSocketHandler.h"

#include "tray/MobileSync/Protocol/JsonMembers.h"
#include "tray/MobileSync/Protocol/Traces.h"

#include <QtEndian>

#include <algorithm>
#include <limits>

CMobileSyncSocketHandler::CMobileSyncSocketHandler(uint64_t number, CreateHandler createHandler, SendData send)
    : m_number(number)
    , m_createHandler(std::move(createHandler))
    , m_send(std::move(send))
{
}

bool CMobileSyncSocketHandler::OnDataReceived(QByteArrayView block)
{
    if (m_log.isEmpty())
        m_log = MakeMobileSyncLogPath(m_number, "Rec");
    AppendToLogFile(m_log, block);

    while (!block.isEmpty() && m_state != State::Closing) {
        if (m_state == State::Discarding) {
            Take(block, m_bodyLeft);
            if (m_bodyLeft == 0)
                Reset();
            continue;
        }
        SyncCode code = SyncCode::BadRequest;
        try {
            code = m_state == State::Header ? TakeHeader(block) : TakeBody(block);
        } catch (const std::exception& error) { // no memory, for instance
            qCWarning(logPhone, "a request failed: %s", error.what());
        }
        if (code != SyncCode::Success)
            Fail(code);
    }
    return m_state != State::Closing;
}

// The rest of the body is passed over, so that the next request is read as one.
void CMobileSyncSocketHandler::Fail(SyncCode code)
{
    const bool isLost = m_state == State::Header; // nobody knows where the next request begins
    if (!m_hasReplied) {
        MobileSyncResponse response = CreateStatusResponse(code);
        response.closeAfterSend = isLost;
        SendResponse(response);
    }
    if (m_state == State::Closing)
        return;
    m_handler.reset();
    m_state = isLost ? State::Closing : State::Discarding;
    if (m_state == State::Discarding && m_bodyLeft == 0)
        Reset();
}

void CMobileSyncSocketHandler::Reset()
{
    m_state = State::Header;
    m_stage = Stage::TagLength;
    m_buffer.clear();
    m_hasRequestLine = m_hasContentType = m_hasReplied = false;
    m_bodyLeft = m_dataLeft = 0;
    m_handler.reset();
    m_earlier.clear();
    m_log.clear();
}

void CMobileSyncSocketHandler::OnServerShutdown()
{
    if (const Reply reply = m_handler ? m_handler->GetShutdownResponse() : Reply())
        SendResponse(*reply);
    m_state = State::Closing;
}

// ---- header

SyncCode CMobileSyncSocketHandler::TakeHeader(QByteArrayView& block)
{
    const qsizetype end = block.indexOf('\n');
    const qsizetype length = end < 0 ? block.size() : end + 1;
    if (static_cast<size_t>(m_buffer.size() + length) > LongestHeaderLine)
        return m_hasRequestLine ? SyncCode::HttpHeader : SyncCode::BadRequest;
    m_buffer.append(block.data(), length);
    block = block.sliced(length);
    if (!m_buffer.endsWith("\r\n"))
        return SyncCode::Success;
    const SyncCode code = ProcessHeaderLine();
    m_buffer.clear();
    return code;
}

SyncCode CMobileSyncSocketHandler::ProcessHeaderLine()
{
    if (!m_hasRequestLine) {
        m_hasRequestLine = m_buffer.startsWith("POST");
        return m_hasRequestLine ? SyncCode::Success : SyncCode::BadRequest;
    }
    if (m_buffer == "\r\n") {
        if (!m_hasContentType || m_bodyLeft == 0)
            return SyncCode::MissingHttpHeader;
        m_state = State::Body;
        return SyncCode::Success;
    }
    const QByteArray line = m_buffer.toLower(), lengthField = "content-length: ";
    if (line == "content-type: application/octet-stream\r\n")
        m_hasContentType = true;
    if (line.startsWith(lengthField)) {
        m_bodyLeft = ReadDecimal(QByteArrayView(line).sliced(lengthField.size()));
        if (m_bodyLeft == 0 || m_bodyLeft == std::numeric_limits<int32_t>::max())
            return SyncCode::HttpHeader;
    }
    return SyncCode::Success;
}

// ---- body

QByteArrayView CMobileSyncSocketHandler::Take(QByteArrayView& block, uint64_t most)
{
    const uint64_t length = std::min({static_cast<uint64_t>(block.size()), most, m_bodyLeft});
    const QByteArrayView taken = block.first(static_cast<qsizetype>(length));
    block = block.sliced(taken.size());
    m_bodyLeft -= length;
    return taken;
}

bool CMobileSyncSocketHandler::Collect(QByteArrayView& block, uint64_t wanted)
{
    m_buffer.append(Take(block, wanted - static_cast<uint64_t>(m_buffer.size())));
    return static_cast<uint64_t>(m_buffer.size()) == wanted;
}

SyncCode CMobileSyncSocketHandler::TakeBody(QByteArrayView& block)
{
    SyncCode code = SyncCode::Success;
    switch (m_stage) {
    case Stage::TagLength:
        if (Collect(block, sizeof(uint32_t))) {
            m_wanted = qFromLittleEndian<uint32_t>(m_buffer.constData());
            m_stage = Stage::Tag;
            m_buffer.clear();
            if (m_wanted == 0 || m_wanted > LongestTag)
                return m_wanted ? SyncCode::UnknownTag : SyncCode::RecordLength;
        }
        break;
    case Stage::Tag:
        if (Collect(block, m_wanted)) {
            m_handler = m_createHandler(m_buffer, m_earlier);
            qCDebug(logPhone, "receiving %s", m_buffer.constData());
            m_stage = Stage::DataLength;
            m_buffer.clear();
            if (!m_handler)
                return SyncCode::UnknownTag;
        }
        break;
    case Stage::DataLength:
        if (Collect(block, sizeof(int64_t))) {
            const auto length = qFromLittleEndian<int64_t>(m_buffer.constData());
            m_buffer.clear();
            code = StartData(length);
        }
        break;
    case Stage::Data:
        code = TakeData(block);
        break;
    }
    const bool isCut = m_state == State::Body && m_bodyLeft == 0; // the body ends, and its last record doesn't
    return code == SyncCode::Success && isCut ? SyncCode::TooMuchData : code;
}

SyncCode CMobileSyncSocketHandler::StartData(int64_t length)
{
    if (length < 0)
        return SyncCode::RecordDataLength;
    m_dataLeft = static_cast<uint64_t>(length);
    m_stage = Stage::Data;
    if (m_dataLeft == 0 || (m_handler->WantsStreamedData() ? m_dataLeft != m_bodyLeft : m_dataLeft > LongestRecord))
        return SyncCode::RecordLength;
    return m_dataLeft > m_bodyLeft ? SyncCode::TooMuchData : SyncCode::Success;
}

SyncCode CMobileSyncSocketHandler::TakeData(QByteArrayView& block)
{
    Reply reply;
    SyncCode code = SyncCode::Success;
    const auto handler = m_handler;
    if (handler->WantsStreamedData()) {
        const QByteArrayView piece = Take(block, m_dataLeft);
        m_dataLeft -= static_cast<uint64_t>(piece.size());
        code = handler->ParseChunk(piece, m_dataLeft == 0, reply);
    } else if (Collect(block, m_dataLeft)) {
        qCDebug(logPhone).noquote() << m_buffer;
        code = handler->ParseRecord(m_buffer, m_bodyLeft == 0, reply);
        m_dataLeft = 0;
    }
    if (reply) {
        SendResponse(*reply);
        m_hasReplied = true;
    }
    if (m_dataLeft == 0 && code == SyncCode::Success && m_state == State::Body)
        EndRecord();
    return code;
}

void CMobileSyncSocketHandler::EndRecord()
{
    const bool endsRequest = m_handler->EndsRequest();
    m_earlier.push_back(std::move(m_handler));
    m_buffer.clear();
    m_stage = Stage::TagLength;
    if (m_bodyLeft == 0)
        Reset();
    else if (endsRequest)
        m_state = State::Discarding;
}

// ---- answers

void CMobileSyncSocketHandler::SendResponse(const MobileSyncResponse& response)
{
    const QByteArray bytes = response.BuildHttpHeader() + response.body;
    qCDebug(logPhone).noquote() << "sending response:\n" << bytes.first(std::min<qsizetype>(bytes.size(), 2048));
    AppendToLogFile(MakeMobileSyncLogPath(m_number, "Sent"), bytes);
    if (!m_send(bytes) || response.closeAfterSend)
        m_state = State::Closing;
}
