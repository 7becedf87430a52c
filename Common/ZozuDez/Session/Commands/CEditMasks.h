// CEditMasks: the commands on the masks of layers. Each is one step, needs no window, and answers whether it did
// something.
#pragma once

#include "Common/ZozuDez/Undo/UndoRecords.h"

namespace orv {

class CEditHistory;
class CEditedPicture;

class CEditMasks {
public:
    CEditMasks(CEditedPicture& picture, CEditHistory& history);

    // For a layer without one: of the selection if there is one, else white.
    bool AddMask(int index);
    // These add a mask or replace it. A picture becomes grey, and gets the layer's size.
    bool ResetMask(int index, bool white);
    bool MaskFromImage(int index, const CDIBPtr& image, std::shared_ptr<const PixelTargetingMaskParams> targeting = {});

    bool DeleteMask(int index); // not that of an adjustment
    bool InvertMask(int index);
    bool SetMaskEnabled(int index, bool enabled);
    bool SetMaskFeathering(int index, int pixels);

    // No steps. The first shows a mask in the place of the layer's own until it is given an empty one.
    void PreviewMask(int index, const CDIBPtr& mask);
    void ShowMask(int index, bool show);

private:
    bool PutMask(int index, MaskSource source, const std::function<CDIBPtr(QSize, PixelFormat)>& make,
        std::shared_ptr<const PixelTargetingMaskParams> targeting = {});

    CEditedPicture& m_picture;
    CEditHistory& m_history;
};

// Any picture as a mask of this size and grey format. Empty without memory.
[[nodiscard]] CDIBPtr FitMask(const CDIBPtr& image, QSize size, PixelFormat format);

} // namespace orv
