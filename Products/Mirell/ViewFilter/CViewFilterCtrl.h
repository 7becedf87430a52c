// CViewFilterCtrl: the address box with the search field beside it. It stands in the window's tool bar.
//
//     toolBar->addWidget(new CViewFilterCtrl(*this, toolBar));   // once the view filter is there
#pragma once

#include <QWidget>

class CPathBox;
class CQuickSearch;
class IBrowser;

class CViewFilterCtrl : public QWidget {
    Q_OBJECT

public:
    CViewFilterCtrl(IBrowser& browser, QWidget* parent);

    [[nodiscard]] CPathBox* GetPathBox() const { return m_pathBox; }
    [[nodiscard]] CQuickSearch* GetQuickSearch() const { return m_quickSearch; } // null when the options hide it

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void UpdateFromFilter();

    IBrowser& m_browser;
    CPathBox* m_pathBox;
    CQuickSearch* m_quickSearch = nullptr;
};
