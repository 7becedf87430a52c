// ImageSaver: writes an image file page by page and puts it in place at the end, whole or not at all.
//
//     ImageSaver saver;
//     saver.Open(FormatId("TIFF"), path);
//     saver.WritePage({.pixels = dib, .metadata = image.GetMetadataList()});
//     if (saver.Close() != PlugInOk) ...               until here the old file stands
//
// Answers are 0 or a PlugInError; GetErrorText says it to people. One thread uses a saver.
#pragma once

#include "Common/Metadata/CMetadataList.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/PlugIns/PlugInManager.h"

namespace orv {

class Image;

// Keeps the originals of edited pictures; the catalog does.
class IOriginalsController {
public:
    [[nodiscard]] virtual bool KeepsOriginals() const { return true; } // the person may not want them
    // The last moment before the old file goes. A failure ends the saving.
    virtual Result<> KeepOriginal(const QString& path) = 0;
    virtual void OnReplaced(const QString& path) = 0;
    // Another picture is about to take the name: this one goes to the trash, with all that belongs to it.
    virtual Result<> PutAside(const QString& path);

protected:
    ~IOriginalsController() = default;
};

// A page on its way into a file.
struct PageToSave {
    CDIBPtr pixels = {};
    // What describes the old pixels (their size, the small preview) is brought up to date. Formats that have one place
    // for it take that of the first page.
    std::shared_ptr<const CMetadataList> metadata = {};
    int orientation = 1;        // of EXIF: how the pixels still have to be turned
    int delayMs = 0, loops = 0; // of an animation
    int storedBits = 0;         // of a pixel in the file that it comes from: a picture with a palette gets one again

    QString description = {}; // of a page of a layered file

    // The image's current page with all that belongs to it; it has been decoded.
    [[nodiscard]] static PageToSave Of(Image& image);
};

class ImageSaver {
public:
    ImageSaver();
    ~ImageSaver(); // without Close: nothing has happened
    ImageSaver(const ImageSaver&) = delete;
    ImageSaver& operator=(const ImageSaver&) = delete;

    // Before Open: what a file is to this one that has its name already.
    enum class Existing {
        Change,  // the same picture, in its old state. A link is followed
        Replace, // something else, which goes. Of a link only the link goes
        Fail     // something else, which stays, also when it came after Open: PlugInNameTaken
    };
    void SetExisting(Existing existing) { m_existing = existing; }

    // When the new file is safe on disk: the moment to put the old one aside. Its failure ends the saving.
    void BeforeReplacing(std::function<Result<>()> step) { m_beforeReplacing = std::move(step); }

    // Keep: pages of the existing file that aren't written anew stay, in TIFF files to the byte. Formats with one page
    // have none to keep.
    enum class OtherPages { Drop, Keep };
    int Open(uint32_t format, const QString& path, OtherPages others = OtherPages::Drop);

    void SetOptions(const QByteArray& options) { m_options = options; } // a block of the encoder; else its defaults
    void SetProgress(PlugInProgress progress) { m_progress = std::move(progress); }
    void SetOriginalsController(IOriginalsController* controller) { m_originals = controller; }
    void KeepTimes() { m_keepsTimes = true; }
    void SetModifiedTime(FileTime time) { m_modified = time; } // in place of that; until Close

    // Pages come in their order; -1: behind the last one. Only kept pages may be left out.
    int WritePage(const PageToSave& page, int index = -1);
    int WriteImagePage(Image& image, int index = -1); // its current page, decoded with all its depth unless it is
    int Close();

    [[nodiscard]] QString GetErrorText() const;

private:
    struct Job;

    int Fail(int error);
    int OpenOldFile();
    int KeepPagesUpTo(int end);
    int Encode(const PageToSave& page);
    int EncodeAndCopy(const PageToSave& page);
    int FinishFile();

    QByteArray m_options;
    PlugInProgress m_progress;
    IOriginalsController* m_originals = nullptr;
    bool m_keepsTimes = false;
    FileTime m_modified = FileTime::None;
    Existing m_existing = Existing::Change;
    std::function<Result<>()> m_beforeReplacing;

    std::unique_ptr<Job> m_job; // from Open to Close
    int m_error = 0;
};

// What a failure of the file system (Files.h) is among the answers of saving.
[[nodiscard]] int ToPlugInError(const Error& error);

// One picture in one call, as a new file: of a link that has the name only the link is replaced.
int SaveDIB(const CDIBPtr& dib, uint32_t format, const QString& path, const QByteArray& options = {},
    std::shared_ptr<const CMetadataList> metadata = {});
// The same into memory: for the clipboard and for pages of the web.
int EncodeDIBToBuffer(const CDIBPtr& dib, uint32_t format, QByteArray& bytes, const QByteArray& options = {},
    const PlugInProgress& progress = {});

} // namespace orv
