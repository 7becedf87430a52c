// CDIBPtr: the counted handle by which pixel buffers are held and passed.
//
// Several threads may hold handles of one buffer; a single handle belongs to one thread at a time.
#pragma once

#include <utility>

namespace orv {

class CDIB;

class CDIBPtr {
public:
    CDIBPtr() = default;
    explicit CDIBPtr(CDIB* buffer); // takes the buffer over
    CDIBPtr(const CDIBPtr& other);
    CDIBPtr(CDIBPtr&& other) noexcept
        : m_buffer(std::exchange(other.m_buffer, nullptr))
    {
    }
    ~CDIBPtr() { Release(); }

    CDIBPtr& operator=(CDIBPtr other) noexcept
    {
        std::swap(m_buffer, other.m_buffer);
        return *this;
    }
    void Reset(CDIB* buffer = nullptr) { *this = CDIBPtr(buffer); }

    [[nodiscard]] CDIB* Get() const { return m_buffer; }
    CDIB* operator->() const { return m_buffer; }
    CDIB& operator*() const { return *m_buffer; }
    [[nodiscard]] bool IsEmpty() const { return !m_buffer; }
    explicit operator bool() const { return m_buffer; }

    bool operator==(const CDIBPtr& other) const { return m_buffer == other.m_buffer; }
    bool operator==(const CDIB* buffer) const { return m_buffer == buffer; }

private:
    friend class CDIBFactory;

    void Release();

    CDIB* m_buffer = nullptr;
};

} // namespace orv
