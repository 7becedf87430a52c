// BatchOperation: one of the changes that the batch process makes to pictures: its settings as rows, and the work.
//
// The rows are all that pages, profiles, defaults and equality know of an operation. A row's key is also its place in
// the operation's element of a profile: ".Level.Channels.Red@gamma". Rows without one belong to the page alone.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/Threads/Parallel.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"

#include <QTransform>

enum class BatchOperationId { // in the order in which they run; stored profiles rely on it
    Rotate,
    Crop,
    Resize,
    Colour,
    ChannelMixer,
    Sepia,
    Exposure,
    LocalContrast,
    Sharpness,
    Noise,
    Vignette,
    Text,
    Watermark,
};
inline constexpr size_t BatchOperationCount = 13;

struct BatchOperationCall {
    const orv::FilterValues& values;
    const orv::CDIBPtr& picture;
    QSize fullSize; // that the picture stands for: a preview is smaller
    const orv::Progress& progress;
    bool showsMarks = false; // of clipped pixels, of an outline: only for the person who is setting them

    [[nodiscard]] double Scale() const { return double(picture->GetWidth()) / fullSize.width(); }
    void Prepare(orv::CFilterParams& params) const;
};

struct BatchOperation {
    const char* element; // in profiles
    const char* icon;
    QString failure; // for the log
    orv::FilterDescription page;
    orv::CDIBPtr (*run)(const BatchOperationCall& call);
    bool needsColour = false;                                               // greys become colours first
    QSize (*resize)(const orv::FilterValues& values, QSize size) = nullptr; // empty: it can't be done; null: it stays
    // Where points of the picture go, counted from its middle, when it gets the size `now`. Null: they stay.
    QTransform (*move)(const BatchOperationCall& call, QSize now) = nullptr;
    bool showsInput = false; // while it is being set, its preview shows what it gets

    [[nodiscard]] const QString& GetName() const { return page.info.title; }
    [[nodiscard]] QSize GetOutputSize(const orv::FilterValues& values, QSize size) const;
    [[nodiscard]] orv::CDIBPtr Run(const BatchOperationCall& call) const; // empty: stopped, or it can't be done
};

// In the order of the ids, and that of lists for people: noise is set before sharpness.
[[nodiscard]] const std::array<BatchOperation, BatchOperationCount>& GetBatchOperations();
[[nodiscard]] const std::array<BatchOperationId, BatchOperationCount>& GetBatchDisplayOrder();
[[nodiscard]] inline const BatchOperation& GetBatchOperation(BatchOperationId id)
{
    return GetBatchOperations()[size_t(id)];
}
