// CAssociatedModes: a window group, the frames that belong together.
//
// A group has at most one frame of each kind, all on one catalog and with the same options. One of them is seen,
// the others stay hidden as they were. User-interface thread only.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Products/Mirell/Chrome/IModeInterface.h"

#include <memory>
#include <vector>

class CDataManager;

class CAssociatedModes {
public:
    CAssociatedModes(CDataManager& dataManager, std::shared_ptr<orv::COptions> options)
        : m_dataManager(dataManager)
        , m_options(std::move(options))
    {
    }

    void Add(IModeInterface* frame) { m_frames.push_back(frame); } // a frame is a window and owns itself
    void Remove(const IModeInterface* frame) { std::erase(m_frames, frame); }
    [[nodiscard]] bool Contains(const IModeInterface* frame) const { return std::ranges::count(m_frames, frame) > 0; }
    [[nodiscard]] const std::vector<IModeInterface*>& GetFrames() const { return m_frames; }

    // The group's frame of this kind, or null.
    template<class Frame>
    [[nodiscard]] Frame* Get() const
    {
        for (IModeInterface* frame : m_frames)
            if (auto* found = dynamic_cast<Frame*>(frame))
                return found;
        return nullptr;
    }

    [[nodiscard]] CDataManager& GetDataManager() const { return m_dataManager; }
    [[nodiscard]] orv::COptions& GetOptions() const { return *m_options; }
    [[nodiscard]] const std::shared_ptr<orv::COptions>& ShareOptions() const { return m_options; }

    AppMode mode = AppMode::None; // of the frame that is seen

private:
    CDataManager& m_dataManager;
    std::shared_ptr<orv::COptions> m_options;
    std::vector<IModeInterface*> m_frames;
};
