// CPrintPages: where every picture and text lies on the pages of a print.
//
//     const CPrintPages pages(setup, images);
//     for (int number = 1; number <= pages.GetCount(); ++number)
//         PaintPrintPage(painter, pages, pages.GetPage(number), …);
//
// Nothing is kept: a page is laid out when it is asked for, so ten thousand pictures cost no more than ten. Both ask
// the pictures for their facts: on a worker.
#pragma once

#include "Products/Mirell/Print/Pages/CPrintImage.h"
#include "Products/Mirell/Print/Pages/PrintSetup.h"

#include <atomic>

struct PrintItem {
    int image = 0, page = 0;     // of the picture
    QRect picture;               // where it lies
    bool isTurned = false;       // to the right, by a quarter
    double cropX = 0, cropY = 0; // what is cut off at each side once it is turned, as a part of it
    QRect cell, box;             // of contact sheets: with its frame, and what the picture was fitted into
    QRect captionPlace;
    QString caption;
};

struct PrintPage {
    int number = 1;
    std::vector<PrintItem> items;
};

class CPrintPages {
public:
    CPrintPages(PrintSetup setup, CPrintImages images);

    [[nodiscard]] const PrintSetup& Setup() const { return m_setup; }
    [[nodiscard]] const CPrintImages& Images() const { return m_images; }
    [[nodiscard]] int GetCount() const { return m_pageCount; } // 0: the margins leave no room
    [[nodiscard]] PrintPage GetPage(int number) const;
    [[nodiscard]] bool LackWords() const { return m_lackWords; } // the catalog didn't tell what captions say

    [[nodiscard]] const QRect& GetMargins() const { return m_margins; } // what lies within them
    [[nodiscard]] const QRect& GetHeader() const { return m_header; }
    [[nodiscard]] const QRect& GetFooter() const { return m_footer; }

    // Of contact sheets.
    struct Line {
        int count = 0, most = 0; // that are there, and that could be
        int cell = 0, picture = 0, pitch = 0;
    };
    [[nodiscard]] const Line& GetColumns() const { return m_columns; }
    [[nodiscard]] const Line& GetRows() const { return m_rows; }

private:
    struct Place {
        int image, page;
    };
    void LayOutTexts();
    void LayOutGrid();
    [[nodiscard]] int MeasureCaptions() const;
    [[nodiscard]] QString ReadCaption(const CPrintImage& image, const PrintText& caption) const;
    [[nodiscard]] Line DivideLine(int room, int spacing, int frame, int shadow, int wanted, int caption) const;
    [[nodiscard]] Place FindPicture(int position) const;
    [[nodiscard]] PrintItem PlaceOnPage(const Place& place) const;
    [[nodiscard]] PrintItem PlaceInGrid(const Place& place, int position) const;
    [[nodiscard]] PrintItem PlaceInLayout(const Place& place, int position) const;

    const PrintSetup m_setup;
    const CPrintImages m_images;
    std::vector<int> m_ends; // behind the last picture of each image, counted with its pages and copies
    int m_pageCount = 0, m_perPage = 1;

    QRect m_margins, m_header, m_footer;
    QRect m_room; // what header and footer leave
    Line m_columns, m_rows;
    int m_captionHeight = 0, m_shadow = 0;
    mutable std::atomic<bool> m_lackWords = false;
};

// "<Page>" and "<Pages>" of headers and footers.
[[nodiscard]] QString ExpandPageTokens(QString text, int page, int count);
