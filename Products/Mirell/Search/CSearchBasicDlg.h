// CSearchBasicDlg: the second part of the search pane: the categories and folders that a search is limited to.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"

#include <QWidget>

class CChipList;
class IBrowser;
class QCheckBox;

class CSearchBasicDlg : public QWidget {
    Q_OBJECT

public:
    CSearchBasicDlg(IBrowser& browser, QWidget* parent);
    ~CSearchBasicDlg() override;

    void WriteTo(SavedSearch& search) const;
    void ReadFrom(const SavedSearch& search);
    [[nodiscard]] QStringList GetNames() const { return m_folders.names + m_categories.names; }

    // In place of what it has: the selected folders, else the folders and categories that the window shows. False
    // when there are none.
    bool FillFromBrowser();

Q_SIGNALS:
    void TakeSelectedClicked();

private:
    struct Places {
        QStringList paths;
        QChar separator;
        QStringList names = {};
        CChipList* chips = nullptr;

        void Set(const QStringList& these);
    };
    void AddList(Places& places, int title, int addText, void (CSearchBasicDlg::*choose)());
    QCheckBox* AddCheck(int text);
    void Add(Places& places, const QString& path);
    void ChooseCategory();
    void ChooseFolder();

    IBrowser& m_browser;
    Places m_folders{{}, u'/'}, m_categories{{}, u'\\'};
    QCheckBox *m_withSubfolders, *m_catalogOnly, *m_withSubcategories;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // ask the catalog
};
