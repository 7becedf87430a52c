// Process messages: short commands that the programs of the suite send each other through the registry store.
//
// Only the user's own programs can write there. See CSenderProcessManager and CReceiverProcessManager.
#pragma once

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <optional>

namespace orv {

enum class ProgramId : int32_t { Main = 1, Indexer = 2, Tray = 3, Frames = 4 };

[[nodiscard]] QString GetProgramFile(ProgramId program); // "MirellTray", the name that its CProgramMark has too

// Below the user's root; each direction has a key of its own.
[[nodiscard]] QString BuildChannelKeyPath(ProgramId sender, ProgramId receiver);

enum class MessageStatus : int32_t {
    NotHandled = 0, // also the status of a request
    Done = 1,
    Refused = 2,
};

struct CProcessMessage {
    ProgramId sender = ProgramId::Main; // in a reply the one who answers
    int32_t command = 0;                // its meaning depends on the direction
    MessageStatus status = MessageStatus::NotHandled;
    uint32_t stamp = 0; // a reply repeats that of its request
    QByteArray payload;

    // 20 bytes (five numbers, the last is the length of the payload) and the payload, all little-endian.
    [[nodiscard]] QByteArray Serialize() const;
    [[nodiscard]] static std::optional<CProcessMessage> Parse(const QByteArray& bytes);
};

[[nodiscard]] uint32_t MakeTimeStamp(); // second and millisecond of now

} // namespace orv
