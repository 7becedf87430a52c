// PDFExport: makes a PDF document of pictures that are JPEG files already, each on a page of its size. Their bytes go
// into it unchanged.
//
//     PDFImageExport document;
//     document.AddImage({.width = 640, .height = 480, .path = jpeg});
//     if (const Result<> done = document.Export(path); !done) ...
//
// The document takes its place whole or not at all; its JPEG files can go once Export has answered. The records stay,
// for another document. One thread uses a writer.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Base/Values.h"
#include "Common/Threads/Parallel.h"

#include <QString>

#include <vector>

namespace orv {

enum class PDFColours { Rgb = 0, Grey = 1, Cmyk = 2 };

// How a page of a show gives way to the next one.
enum class PDFTransition { None, Split, Blinds, Box, Wipe, Dissolve, Glitter, Replace };

struct PDFSlide {
    int width = 0, height = 0; // of the JPEG, in pixels
    QString path = {};
    PDFColours colours = PDFColours::Rgb;

    // Of shows. Only a transition of a second or more is one, and only a page with one moves on by itself.
    PDFTransition transition = PDFTransition::None;
    int transitionSeconds = 2, displaySeconds = 2;
};

class PDFExport {
public:
    virtual ~PDFExport() = default;

    // `progress` gets the pictures that are in; false stops it (ECANCELED). EINVAL: there is no picture, or one without
    // a size. The other failures are those of files.
    [[nodiscard]] virtual Result<> Export(const QString& path, const Progress& progress = {}) = 0;

    void Clear() { m_slides.clear(); }

protected:
    std::vector<PDFSlide> m_slides;
};

class PDFImageExport final : public PDFExport {
public:
    void AddImage(const PDFSlide& image) { m_slides.push_back(image); }
    [[nodiscard]] Result<> Export(const QString& path, const Progress& progress = {}) override;

    bool fullScreen = false; // how it opens
};

// Opens on the whole screen, and gives the viewer's own settings back when it closes.
class PDFSlideExport final : public PDFExport {
public:
    enum Order { AsAdded, Reversed, Random };

    void AddSlide(const PDFSlide& slide) { m_slides.push_back(slide); }
    void SetOrder(int order); // what is none changes nothing
    [[nodiscard]] Result<> Export(const QString& path, const Progress& progress = {}) override; // orders the records

    bool manual = false; // people turn the pages
    bool loop = false;
    ColorRef background{};

private:
    Order m_order = AsAdded;
};

} // namespace orv
