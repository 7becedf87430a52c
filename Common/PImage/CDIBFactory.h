// CDIBFactory: makes all pixel buffers and knows those that live.
//
// An empty handle is the only sign of failure. The factory also remembers that an allocation failed, so that the
// interface can tell the user after an operation. Any thread may call it.
#pragma once

#include "Common/PImage/CDIB.h"

#include <QByteArray>

#include <atomic>
#include <map>
#include <mutex>

class QImage;

namespace orv {

class CDIBFactory {
public:
    // One for the whole program, from the first use to its end.
    [[nodiscard]] static CDIBFactory* GetInstance();

    // A new buffer, its pixels not cleared. Given `pixels` that a living buffer starts at, that buffer or a view of
    // it; any others are taken over and must come from CDIB::AllocatePixels.
    [[nodiscard]] CDIBPtr GetDIB(int width, int height, int bitCount, int colorCount = 0,
        const ColorQuad* colors = nullptr, uint8_t* pixels = nullptr, bool gray = false, uint32_t flags = 0);
    [[nodiscard]] CDIBPtr GetGrayDIB(int width, int height, uint8_t* pixels = nullptr);

    // A buffer over the parent's pixels, for example a run of its rows.
    [[nodiscard]] CDIBPtr GetDIBView(int width, int height, int bitCount, int colorCount, const ColorQuad* colors,
        bool gray, const CDIBPtr& parent, size_t byteOffset);

    // The living buffer whose pixels start there; empty when there is none.
    [[nodiscard]] CDIBPtr FindDIB(const uint8_t* pixels);

    [[nodiscard]] CDIBPtr Clone(const CDIBPtr& source);

    // Somebody else may see these pixels, through another handle or a view: they are to be copied before a change.
    [[nodiscard]] static bool IsShared(const CDIBPtr& buffer)
    {
        return buffer && (buffer->m_references > 1 || buffer->m_parent);
    }

    // The same size, format and colour table, the pixels not set.
    [[nodiscard]] CDIBPtr GetSimilarDIB(const CDIB& source, int width, int height);

    [[nodiscard]] bool GetAllocationFailed() const { return m_allocationFailed; }
    void ClearAllocationFailed() { m_allocationFailed = false; }

    // Number and size of the living buffers, to the log. Memory that several share counts once.
    void DumpReport() const;

private:
    friend class CDIBPtr;

    CDIBPtr Register(CDIBPtr buffer);
    void Forget(CDIB* buffer);
    std::vector<CDIBPtr> BuffersAt(const uint8_t* pixels);

    std::atomic<bool> m_allocationFailed = false;

    mutable std::mutex m_lock;                       // guards the registry
    std::multimap<const uint8_t*, CDIB*> m_registry; // by the address of their pixels; not owned
};

} // namespace orv
