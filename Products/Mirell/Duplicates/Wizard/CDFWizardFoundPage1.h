// CDFWizardFoundPage1: the groups of duplicates, and what shall become of each file. Nothing happens to files here.
#pragma once

#include "Common/ThemeLib/CMirellWizard.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Duplicates/Engine/CDFinder.h"

class CMirellListCtrl;
class QAction;
class QComboBox;
class QLabel;
class QListView;
class QPushButton;
class QRadioButton;
class QTreeWidgetItem;

namespace orv {
class ImageView;
}

class CDFWizardFoundPage1 final : public CMirellPropertyPage {
public:
    explicit CDFWizardFoundPage1(CDFinder& finder);
    ~CDFWizardFoundPage1() override;

    void OnSetActive() override;
    bool OnWizardNext() override;
    bool OnWizardBack() override;

private:
    class GroupModel;

    QWidget* MakeGroups();
    QWidget* MakeFiles();
    QLayout* MakeMarking();
    void AddAction(const QString& text, const QKeySequence& key, void (CDFWizardFoundPage1::*run)());

    [[nodiscard]] CDFinderEntry& EntryOf(int row) const;
    void SortGroups();
    void MarkList(int list);
    void FillMemberList();
    void FillMemberRow(int row);
    void UpdatePreview();

    void OnChanged(QTreeWidgetItem* item); // a box
    bool TakeName(int row, const QString& name);
    void Open();
    void OpenFolder();
    void Rename();
    void ToggleMark();
    void MarkOthers();

    CDFinder& m_finder;
    GroupModel* m_model;
    QListView* m_groups = nullptr;
    CMirellListCtrl* m_files = nullptr;
    QComboBox* m_order = nullptr;
    QLabel* m_count = nullptr;
    QPushButton* m_unreadable = nullptr;
    QWidget* m_marking = nullptr;
    QRadioButton *m_markFirst = nullptr, *m_markSecond = nullptr, *m_markByHand = nullptr;
    orv::ImageView* m_preview;
    CDupeList m_shown; // entries of the chosen group
    bool m_isFilling = false;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // open files
};
