// CPageDrafts: draws pages as large as a window shows them, at once with what it has: thumbnails first.
//
// It keeps decoded pictures, so that a page is drawn again within a few milliseconds while somebody drags a slider.
// Any thread; several may draw and load at a time.
#pragma once

#include "Common/PImage/Colour/CColorManager.h"
#include "Products/Mirell/Print/Pages/PaintPrintPage.h"

#include <stop_token>

class CPageDrafts {
public:
    using Colours = std::shared_ptr<orv::CColorManager>; // of the screen; it may prove what the paper shows

    [[nodiscard]] QImage Draw(const CPrintPages& pages, const PrintPage& page, QSize size, const Colours& colours);

    // What `page` lacks, or has too small. `arrived` is called after every few pictures. False: nothing was missing.
    bool Load(const CPrintPages& pages, const PrintPage& page, QSize size, const std::stop_token& stop,
        const std::function<void()>& arrived);

private:
    using Key = std::pair<int, int>; // image and page
    struct Picture {
        CPrintImage::Draft draft;
        bool isWhole = false; // there is no more to be had
        bool isDamaged = false;

        // Made of it last.
        QImage shown;
        PrintItem item;
        PrintChanges changes;
        Colours colours; // kept: another manager may come to lie where a forgotten one lay
    };
    [[nodiscard]] QImage GetShown(
        const CPrintPages& pages, const PrintItem& item, double scale, const Colours& colours);
    [[nodiscard]] bool HasEnough(const Picture& picture, const CPrintImage& image, const PrintItem& item, double scale);
    void ForgetOthers(const PrintPage& page);

    std::mutex m_lock; // guards what follows
    std::map<Key, Picture> m_pictures;
    PrintGrounds m_grounds;
    ContactSheetSettings m_groundsOf;
    bool m_hasGrounds = false;
};
