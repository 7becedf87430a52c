#include "Common/Messaging/ProcessMessage.h"

#include <QDateTime>
#include <QtEndian>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr qsizetype s_headerSize = 20;

QString ChannelNameOf(ProgramId program)
{
    switch (program) {
    case ProgramId::Main:
        return u"Mirell Hemlar"_s;
    case ProgramId::Indexer:
        return u"MirellIndexer Hemlar"_s;
    case ProgramId::Tray:
        return u"MirellTovrin Hemlar"_s;
    case ProgramId::Frames:
        return u"MirellReel Hemlar"_s;
    }
    return {};
}

} // namespace

QString GetProgramFile(ProgramId program)
{
    switch (program) {
    case ProgramId::Main:
        return u"MirellDesk"_s;
    case ProgramId::Indexer:
        return u"MirellIndexer"_s;
    case ProgramId::Tray:
        return u"MirellTray"_s;
    case ProgramId::Frames:
        return u"MirellReel"_s;
    }
    return {};
}

QString BuildChannelKeyPath(ProgramId sender, ProgramId receiver)
{
    return u"Software\\Orv Systems\\MirellTovrin Hemlar\\250\\"_s + ChannelNameOf(sender) + u'-'
        + ChannelNameOf(receiver);
}

QByteArray CProcessMessage::Serialize() const
{
    const int32_t header[] = {static_cast<int32_t>(sender), command, static_cast<int32_t>(status),
        static_cast<int32_t>(stamp), static_cast<int32_t>(payload.size())};
    QByteArray bytes(s_headerSize, Qt::Uninitialized);
    qToLittleEndian<int32_t>(header, std::size(header), bytes.data());
    return bytes + payload;
}

std::optional<CProcessMessage> CProcessMessage::Parse(const QByteArray& bytes)
{
    if (bytes.size() < s_headerSize)
        return {};
    int32_t header[5];
    qFromLittleEndian<int32_t>(bytes.constData(), std::size(header), header);
    const auto length = static_cast<uint32_t>(header[4]);
    if (length > static_cast<uint64_t>(bytes.size() - s_headerSize))
        return {};
    return CProcessMessage{static_cast<ProgramId>(header[0]), header[1], static_cast<MessageStatus>(header[2]),
        static_cast<uint32_t>(header[3]), bytes.mid(s_headerSize, length)};
}

uint32_t MakeTimeStamp()
{
    const QTime now = QDateTime::currentDateTimeUtc().time();
    return static_cast<uint32_t>(now.second()) | static_cast<uint32_t>(now.msec()) << 16;
}

} // namespace orv
