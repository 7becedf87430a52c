// CSearchMainWnd: what the search pane shows: kept searches above, then words, places and rules, and the buttons below.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"

#include <QWidget>

class CPropsGroup;
class CSavedSearchWnd;
class CSearchAdvancedDlg;
class CSearchBasicDlg;
class CSearchQuickDlg;
class IBrowser;
class QPushButton;
struct SavedSearchUT;

// What the pane held when a search began. Back and Forward bring it back with the results.
struct CSearchPaneState {
    QString name; // of the kept search that was chosen
    SavedSearch search;
    int openGroups = 0;     // a bit for each
    bool isChanged = false; // it isn't what is kept under that name
};

class CSearchMainWnd : public QWidget {
    Q_OBJECT

public:
    explicit CSearchMainWnd(IBrowser& browser, QWidget* parent);
    ~CSearchMainWnd() override;

    // The whole search, as people see it.
    [[nodiscard]] SavedSearch GetSearch() const;
    void SetSearch(const SavedSearch& search);
    void StartSearch();
    void BeginInWindow(); // a new search in what is selected or shown there

    void OnSavedSearchNews(const SavedSearchUT& news);
    void ForgetFolders(const std::function<bool(const QString& path)>& goes);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QWidget* MakeButtons();
    void ShowScope();
    [[nodiscard]] int GetOpenGroups() const;
    void FollowHistory();
    void Clear();
    void Reset();
    bool UseWhatIsSelected();         // in the window. False when that limits the search to no folder or category
    [[nodiscard]] bool OfferToSave(); // true: that was all that people wanted
    void KeepOptions() const;
    [[nodiscard]] QString Describe() const;

    IBrowser& m_browser;
    CSavedSearchWnd* m_saved;
    CSearchQuickDlg* m_quick;
    CSearchBasicDlg* m_basic;
    CSearchAdvancedDlg* m_advanced;
    std::vector<CPropsGroup*> m_groups; // of the three
    QPushButton* m_search;
    QPushButton* m_stop;

    std::optional<CSearchProperty> m_takenDates;     // the rule of UseWhatIsSelected
    SavedSearch m_kept;                              // as it was last loaded or saved
    bool m_isChanged = false;                        // before that, and people didn't want it saved
    std::shared_ptr<const CSearchPaneState> m_shown; // whose results the window shows
    bool m_isEditing = false;                        // the catalog pane asked for a new saved search
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // look names up in the catalog
};
