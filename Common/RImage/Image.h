// Image: one encoded picture and everything decoded from it: pages, pixels, metadata.
//
//     auto image = OpenImageShared(path);
//     DecodeParams params;
//     params.width = params.height = 160;
//     params.mode = DecodeMode::Thumbnail;
//     if (image->Decode(params))
//         show(ToQImage(image->GetPagePreviewDIB()));
//
// The file is open only while an operation needs it. One thread uses an image at a time; another may ask for the
// progress of a decode meanwhile. Pictures come upright: turned as the camera was held.
//
// A file that is never written, a camera file above all, comes developed with the settings of its sidecar, and has the
// size that they give it. DevelopSource.h has it as developing starts from it.
#pragma once

#include "Common/Metadata/CMetadataList.h"
#include "Common/PImage/IImage.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/FitSize.h"
#include "Common/RImage/ImageSource.h"

#include <chrono>
#include <memory>
#include <mutex>

namespace orv {

class DecoderSession;
struct RAWRenderSettings;

class Image
    : public IImage
    , public std::enable_shared_from_this<Image> {
public:
    Image(); // for AttachDIB
    explicit Image(std::shared_ptr<ImageSource> source);
    explicit Image(const QString& path, int openMode = 0);
    ~Image() override;

    struct Page;

    // Another image over the same bytes, for another thread: nothing is decoded or read yet.
    [[nodiscard]] std::shared_ptr<Image> OpenAgain() const;

    bool CanOpen() override;
    bool HasSource() const override { return m_source != nullptr; }
    QString GetSourceName() const override;
    void SetSourceName(const QString& name) override;
    int GetOpenMode() const override { return m_openMode; }
    uint32_t GetFormatID() override;
    QString GetFormatName() const override;
    QString GetColorDepthText() const override;
    int GetPageCount() override;
    uint32_t GetHeaderValue() override;
    bool HasInfoFlag1() override;
    bool HasInfoFlag2() override;

    int GetCurrentPage() const override { return m_currentPage; }
    int SetCurrentPage(int page) override;
    int ReadAllPageInfo() override;
    bool IsAllPageInfoRead() const override { return m_allPageInfoRead; }
    int GetWidth(int page = -1) override;
    int GetHeight(int page = -1) override;
    int GetNativeWidth(int page = -1) override;
    int GetNativeHeight(int page = -1) override;
    int GetBitsPerPixel(int page = -1) override;
    int GetPageBitCount(int page = -1) const override;
    uint32_t GetPageInfoFlags(int page = -1) const override;
    bool IsPageGreyscale(int page = -1) const override;
    bool IsHighBitDepth(int page = -1) const override;
    bool GetPageValue(int page = -1) const override;
    bool IsPageQuarterRotated(int page = -1) const override;
    bool IsPageNotAutoRotated(int page = -1) const override;
    double GetPageScale(int page = -1) override;
    double GetPageScaleX(int page = -1) override;
    double GetPageScaleY(int page = -1) override;
    QString GetPageLabel(int page = -1) const;
    int GetPageDelay(int page = -1) const; // milliseconds that an animation shows it
    [[nodiscard]] bool IsAnimated();       // its pages are frames
    int GetLoopCount();                    // of an animation; 0 = for ever

    bool IsPageLoaded(int page = -1) const override;
    bool IsPageFullSize(int page = -1) const override;
    CDIBPtr GetPageDIB(int page = -1) const override;
    CDIBPtr GetPagePreviewDIB(int page = -1) const override;
    CDIBPtr GetDisplayDIB(int page = -1) const override;
    bool MakePageDisplayDIB(int page = -1) override;
    bool AttachDIB(const CDIBPtr& dib, QSize nativeSize = {}) override;
    bool RotatePage(int degrees) override;
    int GetCurrentPageRotation() const override;
    void ClearPage(int page = -1) override;
    int ClearPages(bool dropRecords) override;

    bool Decode(const DecodeParams& params) override;
    // Like Decode; asks `cancel` all the time and is free within 50 ms. False also when it was cancelled.
    bool DecodeInSteps(
        const DecodeParams& params, bool* interrupted = nullptr, const RImage::CDecodeImageCancel* cancel = nullptr);
    bool DecodeForSaving(const DecodeProgress& progress = {}); // whole, with all its depth and its alpha
    bool CanDecodeInSteps() override;
    bool BeginStepDecode(const DecodeParams& params) override;
    bool DecodeStep(int rows, std::vector<QRect>* updated = nullptr) override;
    int EndStepDecode(bool keepIncomplete) override;
    bool IsDecodingInSteps() const override;
    int GetDecodeProgress() const override;
    bool IsDecodeComplete() const override;
    int GetDecodeTime() const override;
    QRect GetDecodedRect() const override;
    [[nodiscard]] DecodeMode GetDecodeMode() const { return m_decodeMode; }

    // Of the last operation: 0 or a PlugInError; the sentence names the file.
    [[nodiscard]] int GetLastError() const { return m_lastError; }
    [[nodiscard]] QString GetErrorText() const;
    [[nodiscard]] QString GetNotice(); // what people should know about a picture that is shown; mostly nothing

    [[nodiscard]] ID_PlugIn* GetDecoder() const { return m_decoder; }
    [[nodiscard]] bool IsRAW();
    [[nodiscard]] bool IsSVGDecoder();
    [[nodiscard]] bool IsLayeredDocument();
    [[nodiscard]] bool IsAlphaCapableFormat();

    // How the picture was turned in the file: degrees clockwise that make it upright, and whether it is mirrored.
    bool GetRotation(int& degrees, bool& mirrored);
    // The EXIF orientation of the decoded pixels: 1 when they were turned.
    [[nodiscard]] int GetRemainingOrientation(int page = -1) const;

    // Read through the decoder on first use, then kept with the page. The list is never null; with kinds given it
    // is a new one with only these.
    [[nodiscard]] std::shared_ptr<const CMetadataList> GetMetadataList(
        int page = -1, const std::vector<Guid>& kinds = {});
    [[nodiscard]] const ExifMetadata& GetExifMetadata(int page = -1);
    [[nodiscard]] const IptcMetadata& GetIptcMetadata(int page = -1);
    [[nodiscard]] const OrvMetadata& GetProgramMetadata(int page = -1);
    [[nodiscard]] const MediaMetadata* GetMediaMetadata(int page = -1); // null: not a sound or film
    [[nodiscard]] QString GetMetadataText(int page = -1);

    bool HasExif() override;
    bool HasIptc() override;
    bool HasMetadataText() override;
    bool HasMediaMetadata() override;
    bool HasAudio() override;
    bool HasColorProfile() override;
    bool ImageHasMetadataKind(const Guid& kind) const override;
    bool PageHasMetadataKind(const Guid& kind) const override;
    bool SaveAudio(const QString& path) override;
    bool SaveColorProfile(const QString& path) override;
    [[nodiscard]] QByteArray GetEmbeddedColorProfile();
    // What the colours mean: the embedded profile, or the one that the camera only names. Empty: the usual colours.
    [[nodiscard]] QByteArray GetColorProfile();

    // In place of the stored ones. Null: those; empty: undeveloped.
    void SetDevelopSettings(const QString& settings) override;
    QString GetDevelopSettings() const override; // the stored ones are known once the image was opened
    [[nodiscard]] std::shared_ptr<const RAWRenderSettings> GetRAWRenderParams() const; // after rawForDevelop
    bool HasDevelopResult() const override { return GetRAWRenderParams() != nullptr; }
    QString GetDevelopResultText() const override { return {}; }
    std::array<float, 4> GetDevelopFactors() const override { return {1, 1, 1, 1}; }

    bool SaveAsJPEG(const QString& path) override;
    std::shared_ptr<Image> GetImage() override { return shared_from_this(); }

private:
    int OpenDecoder();
    void CloseDecoder();
    void ReadInfoOnce();
    int ReadPageInfo(int page); // and of all pages before it
    [[nodiscard]] Page* FindPage(int page) const;
    bool HasKind(const Guid& kind);
    void FindDevelopment(Page& page) const;

    int BeginPage(const DecodeParams& params, const RImage::CDecodeImageCancel* cancel);
    void TakeResult(int result);
    bool DecodeWith(const DecodeParams& params, const RImage::CDecodeImageCancel* cancel);

    std::shared_ptr<ImageSource> m_source;
    int m_openMode = 0;

    ID_PlugIn* m_decoder = nullptr;           // that accepted the image last time
    std::unique_ptr<CDecoderHandle> m_handle; // only while an operation runs
    orv_image_info m_info{};
    bool m_infoRead = false, m_allPageInfoRead = false;
    std::vector<std::unique_ptr<Page>> m_pages; // in order, none left out
    int m_currentPage = 0;
    int m_lastError = 0;

    mutable std::recursive_mutex m_lock; // guards the session against those who ask for progress
    std::unique_ptr<DecoderSession> m_session;
    DecodeParams m_stepParams;

    DecodeMode m_decodeMode = DecodeMode::Normal;
    std::chrono::steady_clock::time_point m_decodeStart;
    int m_decodeTime = 0;
    QString m_developSettings;
};

// An image over a file, not yet opened.
[[nodiscard]] std::shared_ptr<Image> OpenImageShared(const QString& path);

} // namespace orv
