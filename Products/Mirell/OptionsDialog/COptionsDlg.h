// COptionsDlg: the tree of pages, and the page that is chosen. ShowOptions runs it.
//
// Save stores what was changed, and hands it to the settings of every window group. Cancel changes nothing, also after
// "Reset all".
#pragma once

#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"

class QScrollArea;
class QStackedWidget;
class QTreeWidgetItem;

// Stores what was changed on them, and hands it to the settings of every window. The windows don't know yet: see
// BroadcastOptionsChange.
OptionsChange SaveOptionsPages(
    orv::COptions& options, const std::vector<COptionsDlgTemplate*>& pages, bool wasReset = false);

class COptionsDlg : public CMirellDialog {
public:
    enum class Extent { AllPages, OnePage };

    // `start` may be None, or a page that isn't offered: then it is the one that was open last, or else `usual`.
    COptionsDlg(QWidget* owner, orv::COptions& options, IBrowser* browser, OptionsPage start, OptionsPage usual,
        Extent extent = Extent::AllPages);

    [[nodiscard]] const OptionsChange& GetChange() const { return m_change; }
    [[nodiscard]] COptionsDlgTemplate* GetCurrentPage() const { return m_pCurrent ? m_pCurrent->page : nullptr; }

    void ResetAll(); // without the question
    void accept() override;
    void done(int result) override;

private:
    struct Entry {
        const OptionsPageInfo* info;
        QTreeWidgetItem* item;
        COptionsDlgTemplate* page = nullptr;
        QScrollArea* holder = nullptr;
    };

    void AddButtons();
    [[nodiscard]] Entry* Find(OptionsPage id);
    void Make(Entry& entry);
    void Select(Entry& entry);
    void OnItemChosen(QTreeWidgetItem* item);
    void AskToReset();
    void Save();
    void TellIfNotStored();

    orv::COptions& m_options;
    IBrowser* m_pBrowser;
    Extent m_extent;
    QTreeWidget* m_tree;
    QLabel* m_title;
    QStackedWidget* m_stack;
    std::vector<Entry> m_entries;
    Entry* m_pCurrent = nullptr;
    OptionsChange m_change;
    bool m_wasReset = false;
};
