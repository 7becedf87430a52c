// CPacket: a message between a program and its helper: numbers, records and texts one after the other, and open files.
//
// The reader checks every step against the end: a helper that a broken picture has confused may send anything.
#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace orv {

// An open file that is closed with its last owner.
class CPassedFile {
public:
    CPassedFile() = default;
    explicit CPassedFile(int descriptor)
        : m_descriptor(descriptor)
    {
    }
    CPassedFile(CPassedFile&& other) noexcept
        : m_descriptor(other.Take())
    {
    }
    CPassedFile& operator=(CPassedFile&& other) noexcept
    {
        std::swap(m_descriptor, other.m_descriptor);
        return *this;
    }
    ~CPassedFile();

    [[nodiscard]] int Get() const { return m_descriptor; }
    [[nodiscard]] int Take()
    {
        const int descriptor = m_descriptor;
        m_descriptor = -1;
        return descriptor;
    }
    explicit operator bool() const { return m_descriptor >= 0; }

private:
    int m_descriptor = -1;
};

class CPacket {
public:
    template<typename Record>
    CPacket& Put(const Record& record)
    {
        static_assert(std::is_trivially_copyable_v<Record>);
        m_bytes.resize(m_bytes.size() + sizeof record);
        std::memcpy(&m_bytes[m_bytes.size() - sizeof record], &record, sizeof record);
        return *this;
    }
    CPacket& PutBytes(std::span<const uint8_t> bytes)
    {
        Put(uint64_t(bytes.size()));
        m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end());
        return *this;
    }
    CPacket& PutText(std::string_view text)
    {
        return PutBytes({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    }

    CPacket& PutRest(std::span<const uint8_t> bytes) // to be read with GetRest, or piece by piece
    {
        m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end());
        return *this;
    }

    // What lies behind the end reads as zeros or nothing; IsBroken then tells.
    template<typename Record>
    Record Get()
    {
        static_assert(std::is_trivially_copyable_v<Record>);
        Record record{};
        if (const auto bytes = Next(sizeof record); !bytes.empty())
            std::memcpy(&record, bytes.data(), sizeof record);
        return record;
    }
    [[nodiscard]] std::span<const uint8_t> GetBytes() { return Next(Get<uint64_t>()); }
    [[nodiscard]] std::string GetText()
    {
        const auto bytes = GetBytes();
        return {bytes.begin(), bytes.end()};
    }
    [[nodiscard]] std::span<const uint8_t> GetRest() { return Next(m_bytes.size() - m_position); }
    [[nodiscard]] bool IsBroken() const { return m_broken; }
    [[nodiscard]] bool IsEmpty() const { return m_bytes.empty(); }

    std::vector<CPassedFile> files; // received ones; closed with the packet

private:
    friend class CChannel;

    std::span<const uint8_t> Next(uint64_t count)
    {
        if (count > m_bytes.size() - m_position) {
            m_broken = true;
            m_position = m_bytes.size();
            return {};
        }
        const auto bytes = std::span<const uint8_t>(m_bytes).subspan(m_position, size_t(count));
        m_position += size_t(count);
        return bytes;
    }

    std::vector<uint8_t> m_bytes;
    size_t m_position = 0;
    bool m_broken = false;
};

} // namespace orv
