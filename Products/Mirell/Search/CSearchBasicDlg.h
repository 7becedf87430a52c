// CSearchBasicDlg: the second part of the search pane: the categories and folders that a search is limited to.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Search/SavedSearch.h"

#include <QWidget>

class IBrowser;
class QCheckBox;
class QListWidget;

class CSearchBasicDlg : public QWidget {
    Q_OBJECT

public:
    CSearchBasicDlg(IBrowser& browser, QWidget* parent);
    ~CSearchBasicDlg() override;

    void WriteTo(SavedSearch& search) const;
    void ReadFrom(const SavedSearch& search);
    void TakeFromWindow(); // the folders and categories that are shown now

Q_SIGNALS:
    void Changed();

private:
    QListWidget* AddList(
        int title, const QString& icon, const std::function<void()>& choose, QCheckBox*& below, int belowText);
    void AddTo(QListWidget* list, const QStringList& paths);
    void ChooseCategories();
    void ChooseFolder();

    IBrowser& m_browser;
    QListWidget* m_categories;
    QListWidget* m_folders;
    QCheckBox* m_withSubcategories;
    QCheckBox* m_withSubfolders;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // read the categories
};
