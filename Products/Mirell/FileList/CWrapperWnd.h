// CWrapperWnd: the middle of the Manage window: the file list with what belongs around it.
//
// Above the list a line tells when it shows a part of the files only; in the film strip the picture stands there,
// large. Left of it stands the table of contents, and who wants them has a tool bar above and one below.
#pragma once

#include <QWidget>

#include <array>

class CAFLTOCPane;
class CFileListController;
class CFilterCaptionBar;
class CMirellToolBar;
class CViewPane2;

class CWrapperWnd : public QWidget {
    Q_OBJECT

public:
    CWrapperWnd(CFileListController& controller, QWidget* parent);

    void RecalcPanes(); // after another style, filter or option

    [[nodiscard]] std::array<CMirellToolBar*, 2> GetToolBars(); // above and below, shown or not
    void ResetBars();                                           // as at the first start

    // It comes and goes with the groups, until somebody wants it otherwise.
    [[nodiscard]] bool ShowsTableOfContents() const;
    void ShowTableOfContents(bool show);

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void RecalcContents();
    [[nodiscard]] bool& GetKeptContentsFlag(); // of the grouping that the next start begins with

    CFileListController& m_controller;
    CFilterCaptionBar* m_filterCaption;
    CMirellToolBar* m_toolBar = nullptr; // made when it is first needed, like the next two
    CMirellToolBar* m_bottomToolBar = nullptr;
    CAFLTOCPane* m_contents = nullptr;
    QWidget* m_contentsPlace; // which the pane covers
    CViewPane2* m_viewPane;
    bool m_hasContentsWhenGrouped = true, m_hasContentsWhenUngrouped = false;
};
