// CSlideShowDlg: how a slide show looks and which files it takes. Accepted means: start it. For the screen saver, which
// has settings of its own and begins by itself, it means: they are kept.
#pragma once

#include "Products/Mirell/SlideShow/SlideShowPages.h"
#include "Products/Mirell/SlideShow/StoredSlideShow.h"

class QStackedWidget;
class QTabBar;

class CSlideShowDlg : public CMirellDialog {
    Q_OBJECT
public:
    CSlideShowDlg(
        QWidget* owner, orv::COptions& options, const SlideSelection& selection, SlideShowUse use = SlideShowUse::Show);

    void BeginWithFiles(); // when the only question is which ones
    [[nodiscard]] SlideShowSettings GetSettings() const;
    [[nodiscard]] SlideChoice GetChoice() const;

    void accept() override;

private:
    void MakeTabs();
    void AddPage(const QString& name, std::initializer_list<QWidget*> parts);
    void MakeButtons();
    void Save();

    orv::COptions& m_options;
    const SlideShowUse m_use;
    SlideSelectionKind m_kind;
    SlideShowSettings m_stored;

    QTabBar* m_tabs;
    QStackedWidget* m_pages;
    CSlideShowFileSelectionPage* m_files = nullptr; // not when there is nothing to choose from
    CSlideShowBasicPage* m_basic;
    CSlideShowTextPage *m_header, *m_footer;
    CSlideShowAdvancedPage* m_advanced;
    QCheckBox* m_saves = nullptr; // without it they are always kept
};
