// CFolderWatching: the View window shows the pictures of one folder, and each new one as it comes: from a camera on its
// cable, a scanner, another program.
//
// It ends by its command, with the folder, or when other pictures are opened. While another mode is seen it rests.
#pragma once

#include "Products/Mirell/SubModes/CViewerFeature.h"

#include <unordered_set>

class CFolderWatching final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View, AppMode::Edit, AppMode::Develop};
    explicit CFolderWatching(IViewerHost& host);
    ~CFolderWatching() override;

    void Start(const QString& folder);
    void Stop();

private:
    void AskAndStart();
    void Look(); // for what the folder holds now, on a worker
    void Take(const CDirRefTable& pictures);
    void StopIfOthersAreShown();

    DirEntryRefCountPtr m_folder; // empty: it watches none
    std::unordered_set<uint32_t> m_known;
    bool m_isFirst = true; // look at this folder
    bool m_rested = false; // pictures have come meanwhile. The person has chosen another one since: that stays
    std::unique_ptr<CFolderWatch> m_watch;
    QTimer m_lookAgain; // for files that are still being written: no news may come of their end
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
