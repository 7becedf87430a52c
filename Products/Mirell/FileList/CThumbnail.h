// CThumbnail: lays out and paints one item of a thumbnail list: picture, name, rating, label and marks.
//
// The pictures are the only colour on the screen, so nothing frames them. A plain object: the list owns one, and asks
// it for sizes and places as well as for painting. Places are relative to the cell.
#pragma once

#include "Common/ThemeLib/List/GroupingListView.h"
#include "Products/Mirell/FileList/RatingLine.h"

enum class ThumbnailLayout {
    Grid,    // picture above the name
    Tile,    // picture beside the texts
    Picture, // picture and stars, in a column whose owner writes the name
};

class CThumbnail {
public:
    static constexpr int TextGap = 12; // between a picture and texts beside it

    explicit CThumbnail(const IThumbnailInterface& owner)
        : m_owner(owner)
    {
    }

    [[nodiscard]] QSize GetCellSize(ThumbnailLayout layout) const;
    [[nodiscard]] QRect GetImageRect(
        ThumbnailLayout layout, const QRect& cell) const; // the box, not the fitted picture
    [[nodiscard]] QRect GetLabelRect(ThumbnailLayout layout, const QRect& cell) const; // of the name

    [[nodiscard]] bool ShortensName(ThumbnailLayout layout, const QRect& cell, ListLayout::Position item) const;

    // The mark under the point, hints included. Stars that would cover a name wait until the pointer has been behind
    // it.
    [[nodiscard]] std::optional<MarkHit> HitTest(
        ThumbnailLayout layout, const QRect& cell, ListLayout::Position item, QPoint point) const;

    // Under the pointer. False: it was that one already.
    bool SetHotMark(const std::optional<MarkHit>& hit) { return std::exchange(m_hotMark, hit) != hit; }

    void Draw(QPainter& painter, ThumbnailLayout layout, const QRect& cell, ListLayout::Position item,
        ListRowState state) const;

private:
    void DrawBackground(QPainter& painter, const QRect& cell, const QColor& ground, ListRowState state) const;
    [[nodiscard]] int GetPadding() const; // between the cell and the picture
    [[nodiscard]] bool IsRatingHot() const;
    [[nodiscard]] bool ShowsName(ThumbnailLayout layout, const ThumbnailFacts& facts) const;
    [[nodiscard]] bool HasNameLine() const; // in a grid, for the name or for the stars alone
    [[nodiscard]] QRect GetNameLine(ThumbnailLayout layout, const QRect& cell) const;
    [[nodiscard]] RatingLine GetRatingLine(
        ThumbnailLayout layout, const QRect& cell, const ThumbnailFacts& facts) const;
    void DrawPicture(QPainter& painter, const QRect& box, const QImage& picture, const ThumbnailFacts& facts,
        ListRowState state) const;
    void DrawTexts(QPainter& painter, ThumbnailLayout layout, const QRect& cell, const ThumbnailFacts& facts,
        ListRowState state) const;
    void DrawKeptTexts(QPainter& painter, ThumbnailLayout layout, const QRect& cell, const ThumbnailFacts& facts,
        ListRowState state) const;
    int DrawRating(QPainter& painter, const RatingLine& rating, ListRowState state) const; // answers its width

    const IThumbnailInterface& m_owner;
    std::optional<MarkHit> m_hotMark;
    mutable double m_pixelRatio = 1; // of what was last painted on
};
