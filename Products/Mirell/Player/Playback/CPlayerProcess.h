// CPlayerProcess: a running orv-player with the one file that it plays. Frames that are still drawn keep its memory.
#pragma once

#include "Common/PlugIns/Worker/CChannel.h"
#include "Products/Mirell/Player/Engine/PlayerProtocol.h"

#include <QImage>

#include <variant>

class CPlayerProcess : public std::enable_shared_from_this<CPlayerProcess> {
public:
    // For a worker: opening a file may take as long as a sleeping drive.
    using Started = std::variant<std::shared_ptr<CPlayerProcess>, orv::PlayFailure>;
    [[nodiscard]] static Started Start(const QString& path);

    // Before the first one: a program that has the player in itself names itself and the switch that starts it.
    static void SetProgram(std::string path, std::string argument);

    CPlayerProcess() = default;
    ~CPlayerProcess();

    void End(); // at once, whatever it does

    // Never waits: what a hanging player can't take is dropped.
    template<typename Record>
    void Tell(orv::PlayerOrder order, const Record& record) const
    {
        m_channel.Send(orv::CPacket().Put(order).Put(record));
    }
    [[nodiscard]] orv::CChannel::Outcome Receive(orv::CPacket& news) const { return m_channel.Receive(news, 0); }
    [[nodiscard]] int Descriptor() const { return m_channel.Descriptor(); }

    // The player gets its memory back with the last copy of the picture. Null when the record makes no sense.
    [[nodiscard]] QImage TakeFrame(const orv::FrameReady& frame);

private:
    orv::CChannel m_channel{orv::CPassedFile()};
    uint8_t* m_memory = nullptr;
    pid_t m_pid = 0;
};
