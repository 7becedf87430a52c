// CRawPreviews: the finished pictures in a camera file, found without the RAW library, which knows only the largest.
//
// A thumbnail made of one of the small ones takes a tenth of the time. And they are there for cameras that are newer
// than the library.
#pragma once

#include "Common/Codecs/CMetaBlobs.h"

namespace orv {

class CRawPreviews {
public:
    struct Preview {
        FileRange range;
        uint32_t width = 0, height = 0;
    };

    explicit CRawPreviews(const CInput& input);

    [[nodiscard]] const Preview* Largest() const; // null: there is none
    // The smallest that has this size and these proportions; null when none has.
    [[nodiscard]] const Preview* Fitting(uint32_t width, uint32_t height, double proportion) const;

private:
    std::vector<Preview> m_previews; // the smallest first
};

// Shows a preview as if it were the picture, with the flag ORV_P_PREVIEW_ONLY and the metadata of the whole file.
int OpenPreviewInstead(const CInput& input, FileRange preview, CMetaBlobs metadata, uint32_t orientation,
    std::unique_ptr<CDecoder>& decoder);

} // namespace orv
