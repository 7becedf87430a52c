// CItemMarks: what is known of the focused file, in the window's status bar: stars, label and marks, as its thumbnail
// would show them, and a click does the same. It goes while the list has thumbnails.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"
#include "Products/Mirell/FileList/RatingLine.h"
#include "Products/Mirell/FileList/ThumbnailMarks.h"

class CFileListControllerBase;

class CItemMarks final : public CThemedControl {
public:
    explicit CItemMarks(CFileListControllerBase& list);

    [[nodiscard]] QSize sizeHint() const override;

protected:
    void PaintControl(QPainter& painter) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool event(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    void Follow();
    [[nodiscard]] std::optional<MarkHit> HitTest(QPoint point) const;

    CFileListControllerBase& m_list;
    ThumbnailFacts m_facts;
    PlacedMarks m_marks;
    std::optional<MarkHit> m_hot; // under the pointer
};
