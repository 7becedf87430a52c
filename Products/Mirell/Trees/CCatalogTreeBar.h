// CCatalogTreeBar: base of the panes with a tree of the catalog. Above the tree stand a field to find an item by its
// name and a button for new ones. What was open is kept for the next start.
#pragma once

#include "Common/Utils/Observable.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

class CBaseCategoryTreeCtrl;
class CTreeFindEdit;
class IBrowser;

class CCatalogTreeBar
    : public CMirellDockingControlBar
    , public orv::Observer {
    Q_OBJECT

public:
    ~CCatalogTreeBar() override;

protected:
    CCatalogTreeBar(IBrowser& browser, int controlId, QString stateName);

    struct Content {
        CBaseCategoryTreeCtrl* tree;
        QString findPrompt, newTip;
        QList<int> newCommands; // of the tree
    };
    // From OnFirstShow. False: no state was kept, it is the first time.
    bool SetContent(const Content& content);

    IBrowser& m_browser;

private:
    const QString m_stateName;
    CTreeFindEdit* m_find = nullptr;
};
