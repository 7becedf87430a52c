// CPagePictures: makes the pictures of the next pages, on all cores, as sharp as paper or file can show them.
#pragma once

#include "Products/Mirell/Batch/Pipeline/IBatchHost.h"
#include "Products/Mirell/Print/Pages/PaintPrintPage.h"
#include "Products/Mirell/Print/Printer/IPrintService.h"
#include "Products/Mirell/Print/Run/PrintRun.h"

class CPagePictures {
public:
    CPagePictures(const CPrintPages& pages, PageRange range, IBatchHost& host);

    // Calls `paint` for each page of the range in turn; its pictures are there. With `onPainted` several pages are
    // painted at the same time, on all cores; it is called when all up to the last one are.
    using PaintPage = std::function<orv::Result<>(const PrintPage& page, const PrintPictureSource& picture)>;
    using OnPainted = std::function<orv::Result<>(int last)>;
    [[nodiscard]] orv::Result<> ForEachPage(const PaintPage& paint, const OnPainted& onPainted = {});

    // JPEG files whose bytes are to take the place of a stand-in.
    [[nodiscard]] const std::vector<JpegForPdf>& GetJpegFiles() const { return m_jpegs; }

private:
    struct Made {
        QImage picture;
        bool hasFailed = false;
        std::optional<CPrintImage::JpegFile> jpeg = {};
    };
    [[nodiscard]] orv::Result<> ReadProfile();
    [[nodiscard]] Made Make(const PrintItem& item) const;
    [[nodiscard]] bool MayTakeJpeg(const PrintItem& item) const;
    [[nodiscard]] int64_t EstimateBytes(const PrintItem& item) const;
    [[nodiscard]] double GetPixelsPerUnit() const;

    const CPrintPages& m_pages;
    const PageRange m_range;
    IBatchHost& m_host;
    QByteArray m_profile;
    std::vector<JpegForPdf> m_jpegs;
    bool m_goesOnForAll = false;
};
