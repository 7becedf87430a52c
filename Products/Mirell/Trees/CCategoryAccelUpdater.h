// CCategoryAccelUpdater: keys that give the selected pictures a category or a keyword; pressed again, they take it
// away.
//
// People choose them in the catalog pane. The catalog keeps them, and every window reads them when it comes to the
// front.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"

#include <QKeySequence>
#include <QObject>

class CORVKeyboardCustomize;
class IBrowser;
class QAction;

class CCategoryAccelUpdater : public QObject {
    Q_OBJECT

public:
    explicit CCategoryAccelUpdater(IBrowser& browser);
    ~CCategoryAccelUpdater() override;

    void Read(); // the catalog's keys, on a worker

    void AskForKeys(const CatalogTreeItem& item);
    void OfferIn(CORVKeyboardCustomize& page); // all categories and keywords, as soon as they are read
    [[nodiscard]] static QKeySequence GetKeys(const QWidget& frame, const CatalogTreeItem& item);
    void SetKeys(const CatalogTreeItem& item, const QKeySequence& keys); // none: frees those it has

    // The catalog keeps one letter, digit or function key, with Ctrl, Alt or Shift. 0: it can't keep this one.
    [[nodiscard]] static int32_t ToCatalogKey(const QKeySequence& keys);
    [[nodiscard]] static QKeySequence FromCatalogKey(int32_t key);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Accelerator {
        CatalogTreeItem item;
        QKeySequence keys;
    };
    void Take(const std::vector<Accelerator>& accelerators);
    [[nodiscard]] QKeySequence GetKeys(const CatalogTreeItem& item) const;
    void Write();
    void Toggle(const CatalogTreeItem& item);

    IBrowser& m_browser;
    std::vector<QAction*> m_actions;
    std::map<int32_t, CatalogTreeItem> m_changes; // by key; an empty item frees it
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // ask the catalog
};
