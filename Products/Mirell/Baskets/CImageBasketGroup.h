// CImageBasketGroup: the baskets of the program: named lists in which people collect pictures from anywhere.
//
//     if (auto* const baskets = Service<CImageBasketGroup>())
//         baskets->Add(pictures);                                  to the active one
//
// All windows show the same baskets, and commands mean the active one. Each has a file of its own, which is written a
// moment after every change. One that can't be read is named and left alone; the others are there. What lies on a drive
// that isn't mounted stays. User-interface thread only.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Shell/Broadcasts.h"

#include <QBasicTimer>

#include <map>
#include <set>

class IApplication;

class CImageBasketGroup
    : public QObject
    , private CNewsListener {
    Q_OBJECT

public:
    explicit CImageBasketGroup(IApplication& application);
    CImageBasketGroup(CDataManager& data, QString folder);
    ~CImageBasketGroup() override; // the last changes are written

    // At least one, once they were read; there is none before.
    [[nodiscard]] int GetCount() const { return static_cast<int>(m_baskets.size()); }
    [[nodiscard]] int GetActive() const { return m_active; } // -1 before they were read
    void SetActive(int basket);

    [[nodiscard]] const QString& GetTitle(int basket) const { return m_baskets[static_cast<size_t>(basket)].title; }
    [[nodiscard]] const CDirRefTable& GetItems(int basket) const
    {
        return m_baskets[static_cast<size_t>(basket)].items;
    }
    void SetItems(int basket, const CDirRefTable& items);

    // Of the active one.
    void Add(const CDirRefTable& entries); // those that aren't in it yet; pictures only
    void Remove(const CDirRefTable& entries);
    [[nodiscard]] bool Contains(const DirEntryRefCountPtr& entry) const;
    [[nodiscard]] static bool Takes(const IDirEntry& entry); // pictures

    [[nodiscard]] bool CanAddBasket() const { return GetCount() > 0 && GetCount() < m_most; }
    void NewBasket(); // becomes the active one
    void Rename(int basket, const QString& title);
    void Delete(int basket); // the only one is emptied instead. The files in it stay

    // Those of the active one whose files can't be found. Where their folders are there, they have been deleted or
    // moved; the others may come back with their drive.
    struct Missing {
        int gone = 0, away = 0;
    };
    void LookForMissing(); // on a worker
    [[nodiscard]] const Missing& GetMissing() const { return m_missing; }
    void RemoveGone();

Q_SIGNALS:
    void BasketsChanged(); // their number, their titles, or which one is active
    void ItemsChanged(int basket);
    void MissingChanged();
    void PicturesChanged(const CDirRefTable& entries, bool havePixelsChanged); // whether they are here or not
    void Failed(const QString& text);                                          // for the person

private:
    struct Basket {
        int number = 0; // of its file; they stand in this order
        QString title = {};
        CDirRefTable items = {};
    };
    struct Reading {
        std::vector<Basket> baskets;
        QStringList failures;
        int lastNumber = 0; // also of those that couldn't be read
    };

    void OnDirEntriesDeleted(const CDirRefTable& entries) override;
    void OnDirEntriesChanged(const CDirRefTable& entries) override { Q_EMIT PicturesChanged(entries, false); }
    void OnDirEntriesReplaced(const CDirRefTable& entries) override { Q_EMIT PicturesChanged(entries, true); }
    void OnDirEntrySwapped(const DirEntryRefCountPtr& old, const DirEntryRefCountPtr& by) override;
    void OnDirEntryRenamed(const DirEntryRefCountPtr& entry) override;
    void OnVolumeChanged(const orv::Volume& volume, bool isThere) override;

    void timerEvent(QTimerEvent* event) override;
    [[nodiscard]] static Reading Read(const QString& folder, CDataManager& data);
    void OnRead(Reading reading);
    void KeepActive() const; // for the next start, however this one ends
    void Changed(int number);
    void Write(bool waits);
    void RemoveFromAll(const CDirRefTable& entries);
    [[nodiscard]] QString GetFreeTitle() const;

    CDataManager& m_data;
    const QString m_folder;
    int m_most = 0;
    std::vector<Basket> m_baskets;
    int m_active = -1, m_lastNumber = 0;
    Missing m_missing;

    std::set<int> m_changed; // numbers whose files are out of date; of one that was deleted, too
    QBasicTimer m_writeDelay;
    bool m_isWriting = false;
    orv::UiPort m_port{this};
    orv::CThreadStore m_writers, m_lookers;
};
