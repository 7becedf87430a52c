// IImage: what folders below the image library may ask of a decoded image; orv::Image is one.
//
// Pages count from 0; -1 is the current page. A page that doesn't exist answers 0, false or nothing.
#pragma once

#include "Common/Base/Values.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/DecodeParams.h"

#include <QRect>
#include <QString>

#include <array>
#include <memory>
#include <vector>

namespace orv {

class Image;

class IImage {
public:
    virtual ~IImage() = default;

    // The image
    [[nodiscard]] virtual bool CanOpen() = 0;
    [[nodiscard]] virtual bool HasSource() const = 0;
    [[nodiscard]] virtual QString GetSourceName() const = 0;
    virtual void SetSourceName(const QString& name) = 0;
    [[nodiscard]] virtual int GetOpenMode() const = 0;
    [[nodiscard]] virtual uint32_t GetFormatID() = 0;        // four characters, the first in the lowest byte
    [[nodiscard]] virtual QString GetFormatName() const = 0; // "Joint Photographic Experts Group"
    [[nodiscard]] virtual QString GetColorDepthText() const = 0;
    [[nodiscard]] virtual int GetPageCount() = 0;
    [[nodiscard]] virtual uint32_t GetHeaderValue() = 0; // flags of the image information
    [[nodiscard]] virtual bool HasInfoFlag1() = 0;       // further pages
    [[nodiscard]] virtual bool HasInfoFlag2() = 0;       // further pages, their number not known yet

    // Pages
    [[nodiscard]] virtual int GetCurrentPage() const = 0;
    virtual int SetCurrentPage(int page) = 0; // 0, or -9 when there is no such page
    virtual int ReadAllPageInfo() = 0;
    [[nodiscard]] virtual bool IsAllPageInfoRead() const = 0;
    [[nodiscard]] virtual int GetWidth(int page = -1) = 0; // decoded, before that as in the file
    [[nodiscard]] virtual int GetHeight(int page = -1) = 0;
    [[nodiscard]] virtual int GetNativeWidth(int page = -1) = 0; // in the file, turned upright
    [[nodiscard]] virtual int GetNativeHeight(int page = -1) = 0;
    [[nodiscard]] virtual int GetBitsPerPixel(int page = -1) = 0;       // in the file
    [[nodiscard]] virtual int GetPageBitCount(int page = -1) const = 0; // decoded
    [[nodiscard]] virtual uint32_t GetPageInfoFlags(int page = -1) const = 0;
    [[nodiscard]] virtual bool IsPageGreyscale(int page = -1) const = 0;
    [[nodiscard]] virtual bool IsHighBitDepth(int page = -1) const = 0;
    [[nodiscard]] virtual bool GetPageValue(int page = -1) const = 0; // the pixels came from a preview in the file
    [[nodiscard]] virtual bool IsPageQuarterRotated(int page = -1) const = 0; // turned by 90 or 270 degrees on decoding
    [[nodiscard]] virtual bool IsPageNotAutoRotated(int page = -1) const = 0;
    [[nodiscard]] virtual double GetPageScale(int page = -1) = 0; // decoded size / native size
    [[nodiscard]] virtual double GetPageScaleX(int page = -1) = 0;
    [[nodiscard]] virtual double GetPageScaleY(int page = -1) = 0;

    // Pixels
    [[nodiscard]] virtual bool IsPageLoaded(int page = -1) const = 0;
    [[nodiscard]] virtual bool IsPageFullSize(int page = -1) const = 0;
    [[nodiscard]] virtual CDIBPtr GetPageDIB(int page = -1) const = 0;        // 16 bits a channel, when decoded so
    [[nodiscard]] virtual CDIBPtr GetPagePreviewDIB(int page = -1) const = 0; // 8 bits a channel
    [[nodiscard]] virtual CDIBPtr GetDisplayDIB(int page = -1) const = 0;     // the deep one, else the other
    virtual bool MakePageDisplayDIB(int page = -1) = 0;                    // makes the 8-bit buffer from the deep one
    virtual bool AttachDIB(const CDIBPtr& dib, QSize nativeSize = {}) = 0; // shows pixels that no decoder made
    virtual bool RotatePage(int degrees) = 0; // the current page's pixels: 90, 180, 270 or -90
    [[nodiscard]] virtual int GetCurrentPageRotation() const = 0;
    virtual void ClearPage(int page = -1) = 0;    // drops the pixels
    virtual int ClearPages(bool dropRecords) = 0; // of all pages; with dropRecords also what is known of the file

    // Decoding: at once, or in steps that a view mixes with painting
    virtual bool Decode(const DecodeParams& params) = 0;
    [[nodiscard]] virtual bool CanDecodeInSteps() = 0;
    virtual bool BeginStepDecode(const DecodeParams& params) = 0;
    virtual bool DecodeStep(int rows, std::vector<QRect>* updated = nullptr) = 0;
    virtual int EndStepDecode(bool keepIncomplete) = 0;
    [[nodiscard]] virtual bool IsDecodingInSteps() const = 0;
    [[nodiscard]] virtual int GetDecodeProgress() const = 0; // 0 to 10000
    [[nodiscard]] virtual bool IsDecodeComplete() const = 0;
    [[nodiscard]] virtual int GetDecodeTime() const = 0; // milliseconds
    [[nodiscard]] virtual QRect GetDecodedRect() const = 0;

    // What comes with the picture
    [[nodiscard]] virtual bool HasExif() = 0;
    [[nodiscard]] virtual bool HasIptc() = 0;
    [[nodiscard]] virtual bool HasMetadataText() = 0;
    [[nodiscard]] virtual bool HasMediaMetadata() = 0;
    [[nodiscard]] virtual bool HasAudio() = 0;
    [[nodiscard]] virtual bool HasColorProfile() = 0;
    [[nodiscard]] virtual bool ImageHasMetadataKind(const Guid& kind) const = 0;
    [[nodiscard]] virtual bool PageHasMetadataKind(const Guid& kind) const = 0;
    virtual bool SaveAudio(const QString& path) = 0;
    virtual bool SaveColorProfile(const QString& path) = 0;

    // RAW development
    virtual void SetDevelopSettings(const QString& settings) = 0; // empty: none
    [[nodiscard]] virtual QString GetDevelopSettings() const = 0;
    [[nodiscard]] virtual bool HasDevelopResult() const = 0;
    [[nodiscard]] virtual QString GetDevelopResultText() const = 0;
    [[nodiscard]] virtual std::array<float, 4> GetDevelopFactors() const = 0;

    virtual bool SaveAsJPEG(const QString& path) = 0; // the current page
    [[nodiscard]] virtual std::shared_ptr<Image> GetImage() = 0;
};

} // namespace orv
