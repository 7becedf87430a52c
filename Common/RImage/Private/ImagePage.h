// What an Image keeps of each page.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/RImage/Image.h"

#include <optional>

namespace orv {

struct Image::Page {
    orv_page_info info{};  // as stored in the file
    bool isTurned = false; // the picture is shown upright, not as stored

    CDIBPtr dib;     // 8 bits a channel
    CDIBPtr deepDib; // 16
    bool isDecoded = false;
    bool isFromPreview = false;
    int rotation = 0; // by RotatePage, in degrees

    QString developSettings;
    QString developedVariant; // the file that shows them, if there should be one
    QSize developedSize;      // not valid without them
    std::shared_ptr<const RAWRenderSettings> raw;

    std::shared_ptr<const CMetadataList> metadata; // null: not read yet
    std::optional<ExifMetadata> exif;
    std::optional<IptcMetadata> iptc;
    std::optional<OrvMetadata> own;

    [[nodiscard]] bool LiesOnItsSide() const { return isTurned && info.orientation >= 5; }
    [[nodiscard]] QSize NativeSize() const
    {
        if (developedSize.isValid())
            return developedSize;
        const QSize stored(int(info.width), int(info.height));
        return LiesOnItsSide() ? stored.transposed() : stored;
    }
    [[nodiscard]] const CDIBPtr& Decoded() const { return deepDib.IsEmpty() ? dib : deepDib; }
    [[nodiscard]] QSize DecodedSize() const { return Decoded().IsEmpty() ? NativeSize() : Decoded()->GetSize(); }
};

} // namespace orv
