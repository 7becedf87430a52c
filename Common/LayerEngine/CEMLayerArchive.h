// CEMLayerArchive: what a layer held before it was moved, turned or cut to the canvas, put away in a file.
//
// The next move starts from there, so that moving twice blurs once and what left the canvas can come back.
// An archive never changes; its file goes with it. Any thread may use it.
#pragma once

#include "Common/LayerEngine/CDIBAndCachedVersions.h"

#include <QString>
#include <QTransform>

namespace orv {

struct LayerContent {
    CDIBAndCachedVersions image, mask;
    QTransform transform;   // from the layer's pixels to the canvas, both counted from the top left
    bool oversized = false; // it hasn't the size of the canvas

    bool operator==(const LayerContent&) const = default;
};

class CEMLayerArchive {
public:
    // When the file can't be written, as on a full disk or without a folder, the content stays in memory.
    CEMLayerArchive(const QString& folder, const LayerContent& content);
    ~CEMLayerArchive();
    CEMLayerArchive(const CEMLayerArchive&) = delete;
    CEMLayerArchive& operator=(const CEMLayerArchive&) = delete;

    // Nothing when the file is gone or damaged, and without memory.
    [[nodiscard]] std::optional<LayerContent> Restore() const;

    [[nodiscard]] const QTransform& GetTransform() const { return m_transform; }
    [[nodiscard]] const QString& GetFilePath() const { return m_filePath; } // empty when it is in memory

private:
    QString m_filePath;
    QTransform m_transform;
    std::optional<LayerContent> m_unsaved;
};

} // namespace orv
