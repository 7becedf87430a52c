// CMediaModeViewFilter: what a Media window shows: the pictures, films and sounds of the catalog, or of one folder in
// it, narrowed by rating, label and tag, in groups and sorted.
//
// The settings are those of CMediaModeOptions. A worker asks the catalog, or arranges anew what it has answered before;
// a later request ends an earlier one. While the window is seen, what changes in the catalog comes by itself.
#pragma once

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"

#include <QTimer>

#include <memory>

class CDataManager;
class CGroupTable;

namespace orv {
class COptions;
}

struct MediaListing {
    std::shared_ptr<CGroupTable> groups;
    std::vector<float> shapes = {}; // width by height of all its entries, in their order; 0: nobody knows
    // What was chosen, if the catalog still knows it. Should it be missing, it doesn't pass the filter any more.
    DirEntryRefCountPtr chosen = {};
};

class CMediaModeViewFilter : public QObject {
    Q_OBJECT

public:
    static constexpr int64_t AllFolders = 0, NoFolder = -1; // none: a folder that only leads to others

    CMediaModeViewFilter(CDataManager& data, orv::COptions& options);
    ~CMediaModeViewFilter() override;

    std::function<DirEntryRefCountPtr()> getChosen; // from the list

    void ShowFolder(int64_t folderID);
    [[nodiscard]] int64_t GetFolder() const { return m_folderID; }
    void Browse();  // asks the catalog
    void Arrange(); // other groups, another order: what it has answered is enough
    [[nodiscard]] bool IsBusy() const { return m_isBusy; }

    void ArrangeSoon(); // once for many calls
    void Forget(const CDirRefTable& deleted);
    void NoteChange();             // the catalog may have another answer by now
    void SetWatched(bool watched); // the window is seen

Q_SIGNALS:
    void Started();                                                     // because somebody wanted it
    void CatalogAnswered();                                             // before Delivered, when it was asked
    void Delivered(const std::shared_ptr<const MediaListing>& listing); // null: the catalog didn't answer

private:
    struct Request;
    void Run(Request request);
    void Take(
        const CDirRefTable& found, const std::shared_ptr<const MediaListing>& listing, std::chrono::milliseconds took);
    [[nodiscard]] CatalogQuery MakeQuery() const;
    [[nodiscard]] ViewDataRequest MakeViewData() const;

    CDataManager& m_data;
    orv::COptions& m_options;
    int64_t m_folderID = AllFolders;
    std::optional<CDirRefTable> m_found; // of the last query; nothing: the next one has to ask
    bool m_isBusy = false, m_isWatched = false, m_isOutdated = false;
    QTimer m_pause; // after a change, and while they keep coming
    QTimer m_soon;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_runner; // last
};
