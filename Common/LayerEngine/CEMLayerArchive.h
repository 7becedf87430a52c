// CEMLayerArchive: what a layer held before it was moved, turned or cut to the canvas, put away in a file.
//
// The next move starts from there, so that moving twice blurs once and what left the canvas can come back.
// An archive never changes; its file goes with it. Any thread may use it.
#pragma once

#include "Common/LayerEngine/CDIBAndCachedVersions.h"

#include <QString>
#include <QTransform>

#include <array>
#include <memory>
#include <optional>

namespace orv {

enum class EditTarget { Image = 0, Mask = 1 };

struct LayerContent {
    CDIBAndCachedVersions image, mask;
    QTransform transform;   // from the layer's pixels to the canvas, both counted from the top left
    bool oversized = false; // it hasn't the size of the canvas

    bool operator==(const LayerContent&) const = default;
};

enum class ChangedSince { Nothing, Parts, All }; // by strokes, or by what took its place

class CEMLayerArchive {
public:
    // The file is written later, by a thread that nobody waits for. Until then, and when that fails, as on a full disk
    // or without a folder, the content stays in memory.
    CEMLayerArchive(const QString& folder, const LayerContent& content);
    // The same, of a layer that has changed since. A mask that is replaced is let go.
    CEMLayerArchive(const std::shared_ptr<const CEMLayerArchive>& older, EditTarget changed, ChangedSince what);
    ~CEMLayerArchive();
    CEMLayerArchive(const CEMLayerArchive&) = delete;
    CEMLayerArchive& operator=(const CEMLayerArchive&) = delete;

    // As it was stored. Nothing when the file is gone or damaged, and without memory.
    [[nodiscard]] std::optional<LayerContent> Restore() const;

    [[nodiscard]] const QTransform& GetTransform() const { return m_transform; }
    [[nodiscard]] QSize GetSize() const { return m_size; }
    [[nodiscard]] ChangedSince GetChange(EditTarget target) const { return m_changes[size_t(target)]; }

private:
    struct Stored;
    const std::shared_ptr<Stored> m_pStored; // or, without what is newer in the layer:
    const std::shared_ptr<const CEMLayerArchive> m_pOlder;
    const QTransform m_transform;
    const QSize m_size;
    std::array<ChangedSince, 2> m_changes{};
};

} // namespace orv
