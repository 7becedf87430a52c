// CFilmStrip: the pictures of the View window's listing in one row below the picture.
//
// What is shown large is selected here. So the file list's commands for a selection (copy, move to a folder)
// work on it. Where several may be selected, Ctrl and Shift add others, and the picture stays.
#pragma once

#include "Products/Mirell/FileList/CFileListController.h"

class CFilmStrip : public CFileListController {
    Q_OBJECT
public:
    explicit CFilmStrip(IBrowser& browser);

    QWidget* CreateStrip(QWidget* parent);

    // Indices are always those of the listing, whatever is left out.
    void SetEntries(const CDirRefTable& entries, int current);
    using Shows = std::function<bool(const DirEntryRefCountPtr&)>;
    void ShowOnly(Shows shows); // empty: all
    void SelectSeveral(bool may);
    void SetCurrent(int index); // without telling anybody; it comes to the middle, unless it was clicked

    // What the strip has of a picture already; null when it has nothing.
    [[nodiscard]] QImage GetThumbnailOf(int index) const;

    [[nodiscard]] FileListStyle GetStyle() const override { return FileListStyle::Thumbnails; }
    [[nodiscard]] bool IsFilmstrip() const override { return true; }
    [[nodiscard]] QSize GetThumbnailSize() const override { return {100, 66}; }
    [[nodiscard]] bool ShowLabels() const override { return true; }
    [[nodiscard]] int GetInfoRowCount() const override { return 0; }
    [[nodiscard]] bool CanReorder() const override { return false; }
    [[nodiscard]] bool CanRename(const IDirEntry& /*entry*/) const override { return false; } // the window asks
    void OnSelectionChanged() override;
    void OnFocusChanged(const DirEntryRefCountPtr& entry) override;
    void ActivateSelection() override { }
    void OnContextMenu(QPoint globalPosition, MenuPlace place) override;

Q_SIGNALS:
    void Chosen(int index);
    void MenuRequested(QPoint globalPosition);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    [[nodiscard]] std::vector<int> FindLeftOut() const;
    [[nodiscard]] int RowOf(int index) const; // -1 when it is left out

    CDirRefTable m_listed;
    Shows m_shows;
    std::vector<int> m_leftOut; // ascending
    int m_current = -1;
    bool m_isSetting = false, m_selectsSeveral = false;
};
