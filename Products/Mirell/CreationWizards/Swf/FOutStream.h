// FOutStream: bytes and bits as Flash movies have them.
#pragma once

#include <QByteArray>

#include <bit>
#include <cstdint>
#include <cstdlib>
#include <initializer_list>

class FOutStream {
public:
    void Bits(int64_t value, int count) // the highest first
    {
        while (count-- > 0) {
            m_pending = uint8_t(m_pending << 1 | (value >> count & 1));
            if (++m_used == 8)
                Align();
        }
    }
    void Align()
    {
        if (m_used)
            m_bytes.append(char(m_pending << (8 - m_used)));
        m_pending = 0;
        m_used = 0;
    }
    void Number(uint64_t value, int bytes) // the lowest byte first; begins a byte
    {
        Align();
        for (int i = 0; i < bytes; ++i)
            m_bytes.append(char(value >> 8 * i));
    }
    void Text(const QByteArray& text) // with a zero behind it
    {
        Align();
        m_bytes.append(text).append('\0');
    }
    void Append(const FOutStream& other) // which ends with a whole byte
    {
        Align();
        m_bytes.append(other.m_bytes);
    }

    // So many bits hold each of them, with its sign.
    [[nodiscard]] static int CountBits(std::initializer_list<int64_t> values)
    {
        uint64_t largest = 0;
        for (const int64_t value : values)
            largest |= uint64_t(std::llabs(value));
        return std::bit_width(largest) + 1;
    }

    [[nodiscard]] const QByteArray& Bytes() const { return m_bytes; }

private:
    friend class FMovie;

    QByteArray m_bytes;
    uint8_t m_pending = 0;
    int m_used = 0; // bits of it
};
