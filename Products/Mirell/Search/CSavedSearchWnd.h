// CSavedSearchWnd: the top of the search pane: the searches that people keep.
#pragma once

#include "Products/Mirell/SearchRules/SavedSearch.h"

#include <QWidget>

class IBrowser;
class QComboBox;
class QToolButton;

class CSavedSearchWnd : public QWidget {
    Q_OBJECT

public:
    CSavedSearchWnd(IBrowser& browser, std::function<SavedSearch()> getCurrent, QWidget* parent);

    [[nodiscard]] QString GetName() const; // of the chosen one; empty without
    void SelectName(const QString& name);
    void RefillList(); // keeps the choice while it is there
    bool LoadSearch(const QString& name);

    bool Save(); // under the chosen name; without one it asks
    bool SaveAs();

Q_SIGNALS:
    void Loaded(const SavedSearch& search);
    void Saved();

private:
    bool SaveUnder(const QString& name);

    IBrowser& m_browser;
    const std::function<SavedSearch()> m_getCurrent;
    QComboBox* m_names;
    QToolButton* m_delete;
};
