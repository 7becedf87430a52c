// LockedRefPtr: a shared object that several threads use, each access under the object's own lock.
//
//     options->showGrid = true;                 locked for this expression
//     auto locked = options.Lock();             locked as long as it lives
//     if (locked->showGrid) locked->gridSize = 2;
//
// The lock is re-entrant within a thread. The object lives as long as its last handle.
#pragma once

#include <memory>
#include <mutex>

namespace orv {

template<typename T>
class LockedRefPtr {
    struct Block {
        std::unique_ptr<T> object;
        std::recursive_mutex lock;
    };

public:
    class Proxy {
    public:
        explicit Proxy(std::shared_ptr<Block> block)
            : m_block(std::move(block))
            , m_lock(m_block->lock)
        {
        }
        T* operator->() const { return m_block->object.get(); }
        T& operator*() const { return *m_block->object; }

    private:
        std::shared_ptr<Block> m_block; // keeps the lock alive for the guard below
        std::unique_lock<std::recursive_mutex> m_lock;
    };

    LockedRefPtr() = default;
    explicit LockedRefPtr(std::unique_ptr<T> object)
        : m_block(std::make_shared<Block>())
    {
        m_block->object = std::move(object);
    }

    [[nodiscard]] Proxy Lock() const { return Proxy(m_block); }
    Proxy operator->() const { return Lock(); }
    explicit operator bool() const { return m_block != nullptr; }
    void Release() { m_block.reset(); }

private:
    std::shared_ptr<Block> m_block;
};

} // namespace orv
