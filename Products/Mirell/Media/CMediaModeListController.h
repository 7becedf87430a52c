// CMediaModeListController: the mind behind the list of a Media window.
//
// Thumbnails are as high as each other and as wide as their pictures. At the largest size the list shows one picture
// a page, and its thumbnails are as large as that.
#pragma once

#include "Products/Mirell/FileList/CFileListControllerBase.h"
#include "Products/Mirell/Media/CMediaModeViewFilter.h"

class CMediaModeListCtrl;

class CMediaModeListController final : public CFileListControllerBase {
    Q_OBJECT

public:
    static constexpr int LargestHeight = 320;

    CMediaModeListController(IBrowser& browser, const CMediaModeViewFilter& filter);

    [[nodiscard]] CMediaModeListCtrl* GetList() const;
    void Show(const MediaListing& listing, Keep keep);
    [[nodiscard]] float GetShape(int row) const; // width by height; 0: nobody knows
    [[nodiscard]] bool ShowsOnePicture() const { return GetThumbnailWidth() >= LargestHeight; }
    void ShowOnePicture(bool one); // or thumbnails as they were before

    [[nodiscard]] FileListStyle GetStyle() const override { return FileListStyle::Thumbnails; }
    [[nodiscard]] bool IsFilmstrip() const override { return false; }
    [[nodiscard]] int GetLargestThumbnail() const override { return LargestHeight; }
    [[nodiscard]] int GetThumbnailWidth() const override; // and height
    [[nodiscard]] QSize GetThumbnailSize() const override { return {GetThumbnailWidth(), GetThumbnailWidth()}; }
    [[nodiscard]] ThumbnailFacts GetThumbnailFacts(ListLayout::Position item) const override;
    [[nodiscard]] bool IsLoading() const override;

    void SelectWhenListed(const CDirRefTable& entries, Then then = Then::Nothing) override;
    void FocusList() override;
    void OnSelectionChanged() override { Q_EMIT SelectionChanged(); }
    void OnFocusChanged(const DirEntryRefCountPtr& entry) override { Q_EMIT FocusedEntryChanged(entry); }
    void ActivateSelection() override;
    void OnContextMenu(QPoint globalPosition, MenuPlace place) override;

private:
    [[nodiscard]] CAdvancedFileListCtrl* MakeListCtrl(QWidget* parent) override;
    void StoreThumbnailWidth(int width) override;
    [[nodiscard]] QSize GetThumbnailBox() const override;
    [[nodiscard]] TipChoice GetTipChoice() const override;

    const CMediaModeViewFilter& m_filter;
    std::vector<float> m_shapes;
    CDirRefTable m_selectWhenListed;
    int m_heightBefore = 0; // of the thumbnails, before one picture was shown; 0: in another run
};
