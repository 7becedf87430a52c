// CListingOrder: in which order a window lists what it shows: by a field, or as a person put it.
//
// A folder remembers how it was sorted; a category and a collection remember that they have an order of their own.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

#include <QObject>

#include <future>

class CHistoryItem;
class IBrowser;

class CListingOrder : public QObject {
    Q_OBJECT

public:
    explicit CListingOrder(IBrowser& browser);
    ~CListingOrder() override;

    // From now on this is shown. Recalled follows when it was sorted in another way than what is shown now.
    void Recall(const CHistoryItem& shown);

    [[nodiscard]] ListingSort Get() const;
    void Set(int field, bool descending); // CustomOrder: the person's own

    static constexpr int CustomOrder = 2;   // in place of a field
    [[nodiscard]] bool CanBeCustom() const; // of one folder, category or collection, without groups
    [[nodiscard]] bool HasCustom() const { return m_hasCustom; } // shown or not
    void KeepPlaces(const CDirRefTable& order);
    void ForgetPlaces(const CDirRefTable& entries);

Q_SIGNALS:
    void Recalled();
    void PlacesWritten(); // a listing that was asked for meanwhile may have the old ones

private:
    // The one folder, category or collection that is shown.
    struct Container {
        ListingSort::Manual kind = ListingSort::Manual::None;
        DirEntryRefCountPtr folder = {};
        int64_t id = 0;

        // These wait for the catalog.
        [[nodiscard]] FolderSortOrder ReadSort(CDataManager& data) const;
        [[nodiscard]] bool WriteSort(CDataManager& data, FolderSortOrder sort) const;
        [[nodiscard]] std::optional<std::vector<int>> ReadPlaces(CDataManager& data, const CDirRefTable& entries) const;
        [[nodiscard]] bool WritePlace(IDirEntry& entry, int place) const;
    };
    [[nodiscard]] static Container FindContainer(const CHistoryItem& shown);

    void TakeStored(FolderSortOrder stored);
    void Store(FolderSortOrder sort);
    void WriteInTurn(const std::function<void()>& write);
    void WritePlaces(const std::function<bool(const Container&)>& write);
    void TellOrderIsLost();

    IBrowser& m_browser;
    Container m_container;
    bool m_showsCustom = false, m_hasCustom = false;
    orv::UiPort m_port{this};
    orv::CThreadStore m_readThreads;  // how it was sorted last
    orv::CThreadStore m_writeThreads; // places and sorting
    std::shared_future<void> m_lastWritten;
};
