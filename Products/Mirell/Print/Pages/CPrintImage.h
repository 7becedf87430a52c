// CPrintImage: a picture that is printed, from a file or as a window has it. Any thread.
//
// What it tells of itself is found out when it is first asked, and kept: ask on a worker.
#pragma once

#include "Common/RImage/OutputPage.h"
#include "Products/Mirell/Print/PrintJobInfo.h"

#include <map>
#include <mutex>

class CPrintImage {
public:
    explicit CPrintImage(const DirEntryRefCountPtr& file);
    explicit CPrintImage(const PictureToPrint& picture);

    [[nodiscard]] QString GetName() const; // for people
    [[nodiscard]] const DirEntryRefCountPtr& GetEntry() const { return m_picture.entry; }
    [[nodiscard]] bool IsInMemory() const { return !m_picture.pixels.IsEmpty(); }

    [[nodiscard]] int GetPageCount() const;      // frames of an animation and layers are none
    [[nodiscard]] QSize GetSize(int page) const; // as it is seen, upright; empty when it can't be read
    [[nodiscard]] QSizeF GetPixelsPerInch(int page) const;
    [[nodiscard]] QString ExpandText(const QString& text) const; // a caption with what is known about it

    [[nodiscard]] orv::Result<orv::CDIBPtr> GetPixels(const orv::OutputPageOrder& order) const;

    // In its own colours, for the preview.
    struct Draft {
        orv::CDIBPtr pixels;
        QByteArray profile;
    };
    [[nodiscard]] Draft GetThumbnail() const; // of the catalog; empty when it has none
    [[nodiscard]] Draft GetDraft(int page, QSize box, const orv::Progress& progress) const;

    // A camera's JPEG whose own bytes can be printed: upright, and as its file has it.
    struct JpegFile {
        QString path;
        QSize size;
        int channels;
        QByteArray profile;
    };
    [[nodiscard]] std::optional<JpegFile> GetJpegFile() const;

private:
    [[nodiscard]] std::shared_ptr<orv::Image> Open(int page) const;

    const PictureToPrint m_picture;

    mutable std::mutex m_lock; // guards what follows
    mutable int m_pageCount = 0;
    mutable std::map<int, QSize> m_sizes;
    mutable std::pair<QString, QString> m_text; // the last one that was expanded, and what became of it
};

// 1 grey, 3 colours, 4 inks, whose meaning other programs guess; 0: it can't be read.
[[nodiscard]] int CountJpegChannels(const QString& path);

using CPrintImages = std::vector<std::shared_ptr<const CPrintImage>>;
