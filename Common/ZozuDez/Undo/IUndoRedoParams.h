// IUndoRedoParams: the record of one step: what was done, with which values. UndoRecords.h has the kinds.
//
// A record names the step and is what a recorded action is made of. It lives only while the step is being added:
// how to take the step back is the business of its IUndoRedoOperation.
#pragma once

#include <QString>

#include <memory>
#include <optional>

namespace orv {

class IUndoRedoParams {
public:
    explicit IUndoRedoParams(QString stepName, int layerIndex = -1)
        : name(std::move(stepName))
        , layer(layerIndex)
    {
    }
    virtual ~IUndoRedoParams() = default;

    // Steps in a row with records of one kind, layer and key become one: a dragged slider is undone at once.
    [[nodiscard]] virtual std::optional<int> GetMergeKey() const { return {}; }

    // A step that leaves nothing to save, like a selection.
    [[nodiscard]] virtual bool KeepsPicture() const { return false; }

    QString name;
    int layer = -1;
};

} // namespace orv
