// CWorker: the helper's side: does what the program asks until the program ends.
#pragma once

#include "Common/Codecs/orv_archive.h"
#include "Common/PlugIns/Worker/CChannel.h"
#include "Common/PlugIns/Worker/CCodecImage.h"
#include "Common/PlugIns/Worker/Protocol.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

namespace orv {

class CWorker {
public:
    CWorker(CChannel channel, uint8_t* sharedMemory);

    void Run();

private:
    void Answer(int result, CPacket more = {});
    void Handle(WorkerCall call, CPacket& packet);

    void Describe(CPacket& packet);
    void ErrorText(CPacket& packet);
    void Open(CPacket& packet);
    void PageInfo(CPacket& packet);
    void Blobs(CPacket& packet);
    void Begin(CPacket& packet);
    void StreamRows();
    void EndRows();
    void DecodeMakerNote(CPacket& packet);

    // WorkerWriting.cpp
    void Transform(CPacket& packet);
    void SetBlobs(CPacket& packet);
    void StartEncode(CPacket& packet);
    void CopyPage(CPacket& packet);
    int EndEncode(bool abort);

    // WorkerArchives.cpp
    void OpenArchive(CPacket& packet);
    void ListArchive();
    void ExtractMember(CPacket& packet);
    void ExtractAll(CPacket& packet);
    void NoteChange(CPacket& packet);
    void RewriteArchive(CPacket& packet);
    void CloseArchive();

    bool TakeFreeSlot(uint32_t& slot);
    int FillSlot(RowsReady& rows);

    CChannel m_channel;
    SharedState* m_state;
    uint8_t* m_slots;
    CModules m_modules;
    int m_idleMs = -1;

    CPassedFile m_file;
    std::unique_ptr<CCodecImage> m_image;
    orv_frame m_frame{}; // of the decode that runs
    uint32_t m_rowsDone = 0;
    std::vector<uint8_t> m_whole; // frames that come in one piece
    std::array<bool, SlotCount> m_slotFree{};
    orv_progress m_progress{};

    struct {
        const orv_encoder* table = nullptr;
        void* job = nullptr;
        CPassedFile file;
        orv_output output{};
    } m_encoding; // from StartEncode on

    struct ArchiveChange {
        orv_change change{};
        std::string path;
        CPassedFile file;
        orv_input input{};
    };
    struct {
        const orv_archive* table = nullptr;
        void* handle = nullptr;
        CPassedFile file;
        std::vector<ArchiveChange> changes;
    } m_archive;
};

} // namespace orv
