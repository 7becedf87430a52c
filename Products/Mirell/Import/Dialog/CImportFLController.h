// CImportFLController: the pictures of a card as thumbnails, with a box to tick each.
#pragma once

#include "Common/Catalog/Browse/CImageCache.h"
#include "Common/ThemeLib/List/GroupingListView.h"
#include "Common/Threads/MessageTarget.h"
#include "Products/Mirell/Import/Dialog/CImportChoice.h"

class CImportFLController
    : public GroupingListView
    , private orv::MessageTarget {
    Q_OBJECT

public:
    explicit CImportFLController(CImportChoice& choice);
    ~CImportFLController() override;

    void ShowOnlyChosen(bool isOn);
    [[nodiscard]] int GetSample() const; // the selected item, else the first chosen one; -1: there is none

    [[nodiscard]] QString GetRowText(int row) const override;

protected:
    void DrawItem(QPainter& painter, const QRect& rect, int row, ListRowState state) override;
    void DrawEmpty(QPainter& painter, const QRect& rect) override;
    bool PressItemMark(int row, QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Fill();
    void Toggle(int row); // with all that are selected, when it is
    void WantThumbnails();
    [[nodiscard]] QRect GetBoxRect(const QRect& cell) const;

    CImportChoice& m_choice;
    std::vector<int> m_rows; // the items that are shown
    bool m_onlyChosen = false;
    orv::UiPort m_port{this};
    CImageCache m_thumbnails{{*this, m_port}};
};
