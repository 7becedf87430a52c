// CPeopleModeDocument: what the parts of a People window share: the people of the catalog, the folders that all lists
// are limited to, the ways of showing faces, and the news that something about people has changed.
//
// User-interface thread only; workers copy what they need.
#pragma once

#include "Common/Faces/CCatalogPeople.h"
#include "Common/Threads/UiPort.h"

#include <QObject>

#include <atomic>

namespace orv {
class COptions;
}

// The numbers are stored.
enum class PeopleThumbnail { Face, Picture };
enum class UnnamedView { Faces, Groups };
enum class PeopleFolderView { List, Tree };

class CPeopleModeDocument : public QObject {
    Q_OBJECT

public:
    CPeopleModeDocument(CDataManager& dataManager, orv::COptions& options, std::shared_ptr<CCatalogPeople> people);
    ~CPeopleModeDocument() override;

    [[nodiscard]] const std::shared_ptr<CCatalogPeople>& People() const { return m_people; }
    [[nodiscard]] CDataManager& GetDataManager() const { return m_dataManager; }
    [[nodiscard]] orv::COptions& GetOptions() const { return m_options; }

    // Faces in other folders aren't shown. Empty: all are.
    [[nodiscard]] const std::vector<int64_t>& GetFolderFilter() const { return m_folders; }
    void SetFolderFilter(std::vector<int64_t> folderIDs);

    [[nodiscard]] PeopleThumbnail GetThumbnailType() const;
    [[nodiscard]] UnnamedView GetUnnamedViewType() const;
    [[nodiscard]] PeopleFolderView GetFolderViewType() const;
    void SetThumbnailType(PeopleThumbnail type);
    void SetUnnamedViewType(UnnamedView type);
    void SetFolderViewType(PeopleFolderView type);

    void AnnounceChange(); // any thread

Q_SIGNALS:
    void FolderFilterChanged();
    void ThumbnailTypeChanged();
    void UnnamedViewTypeChanged();
    void FolderViewTypeChanged();
    void PeopleChanged(); // names, faces or groups, by whatever window or worker

private:
    void Subscribe();

    CDataManager& m_dataManager;
    orv::COptions& m_options;
    const std::shared_ptr<CCatalogPeople> m_people;
    std::vector<int64_t> m_folders; // ascending

    std::atomic<bool> m_isNewsOnItsWay = false; // a search for faces has thousands
    ObserverHandle m_personListener, m_faceListener, m_groupListener;
    orv::UiPort m_port{this};
};
