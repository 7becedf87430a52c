// ImageSaver: writes an image file page by page and puts it in place at the end, whole or not at all.
//
//     ImageSaver saver;
//     saver.Open(FormatId("TIFF"), path);
//     saver.SetMetadata(image.GetMetadataList());
//     saver.WritePage(dib);
//     if (saver.Close() != PlugInOk) ...               until here the old file stands
//
// Answers are 0 or a PlugInError; GetErrorText says it to people. One thread uses a saver.
#pragma once

#include "Common/Metadata/CMetadataList.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/PlugIns/PlugInManager.h"

namespace orv {

class CDIBPtr;
class CScratchFile;
class Image;

// Keeps the originals of edited pictures; the catalog does.
class IOriginalsController {
public:
    // The last moment before the old file goes. A failure ends the saving.
    virtual Result<> KeepOriginal(const QString& path) = 0;
    virtual void OnReplaced(const QString& path) = 0;

protected:
    ~IOriginalsController() = default;
};

class ImageSaver {
public:
    ImageSaver();
    ~ImageSaver(); // without Close: nothing has happened
    ImageSaver(const ImageSaver&) = delete;
    ImageSaver& operator=(const ImageSaver&) = delete;

    // Keep: pages of the existing file that aren't written anew stay. Formats with one page have none to keep.
    enum class OtherPages { Drop, Keep };
    int Open(uint32_t format, const QString& path, OtherPages others = OtherPages::Drop);

    // Of the whole file. The EXIF orientation becomes 1: the pixels are upright.
    void SetMetadata(std::shared_ptr<const CMetadataList> metadata) { m_metadata = std::move(metadata); }
    void SetOptions(const QByteArray& options) { m_options = options; } // a block of the encoder; else its defaults
    void SetProgress(PlugInProgress progress) { m_progress = std::move(progress); }
    void SetOriginalsController(IOriginalsController* controller) { m_originals = controller; }
    void KeepTimes() { m_keepsTimes = true; }

    int WritePage(const CDIBPtr& dib, int index = -1, int delayMs = 0); // -1: behind the last one
    int Close();

    [[nodiscard]] QString GetErrorText() const;

private:
    int Fail(int error);
    int Encode(const CDIBPtr& dib, int delayMs);
    int KeepPagesUpTo(int end);
    int PutIntoPlace();

    QString m_path;
    uint32_t m_format = 0;
    IE_PlugIn* m_encoder = nullptr;
    std::shared_ptr<const CMetadataList> m_metadata;
    QByteArray m_options;
    PlugInProgress m_progress;
    IOriginalsController* m_originals = nullptr;
    bool m_keepsTimes = false;

    std::unique_ptr<Image> m_old;            // whose pages are kept
    std::unique_ptr<CScratchFile> m_scratch; // the encoder's file, before its metadata
    std::unique_ptr<CEncoderHandle> m_handle;
    int m_pages = 0;
    int m_error = 0;
};

// One picture in one call.
int SaveDIB(const CDIBPtr& dib, uint32_t format, const QString& path, const QByteArray& options = {},
    std::shared_ptr<const CMetadataList> metadata = {});

} // namespace orv
