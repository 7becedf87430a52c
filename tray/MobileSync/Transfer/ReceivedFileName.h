// What a phone says of a file, and where that file goes below the sync folder. Names come from strangers: they are
// cleaned here, and what could do harm is refused by what is left of it.
#pragma once

#include "Common/Base/Values.h"
#include "tray/MobileSync/Protocol/MobileSyncResponse.h"

#include <QStringList>

enum class Representation : uint8_t { Current, Developed, Original };

struct FileTransferChunkMetadata { // all numbers begin at 1
    QString sessionId, filePath, fileName, fileNameSuffix;
    uint32_t fileSetNum = 0, fileNum = 0, chunkNum = 0;
    uint64_t firstByteIndex = 0, fileSize = 0;
    uint32_t fileCount = 0, chunkCount = 0; // of the set, of the file
    Representation representation = Representation::Current;
    uint32_t burstFrameIndex = 0;     // 0: no frame of a burst
    bool representativeFrame = false; // stands for its burst: it is kept a second time, as a plain picture
    orv::FileTime created = orv::FileTime::None, modified = orv::FileTime::None;
};

class CReceivedFileName {
public:
    // Success, or what is wrong. The root counts for the length alone.
    SyncCode Set(const FileTransferChunkMetadata& metadata, const QString& root);

    // Ways below the sync folder, "2024/05/IMG_1.jpg"; with a number "IMG_1[001].jpg". A representative frame has two.
    [[nodiscard]] QStringList GetTargets(int number = 0) const;
    [[nodiscard]] SyncCode Check(const QString& root, int number = 0) const;

    bool operator==(const CReceivedFileName&) const = default;

private:
    [[nodiscard]] QString GetTarget(int number, bool isFrame) const;

    QString m_folder, m_baseName, m_extension, m_suffix;
    Representation m_representation = Representation::Current;
    uint32_t m_burstFrame = 0;
    bool m_isRepresentative = false;
};
