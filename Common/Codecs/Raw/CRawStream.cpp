#include "Common/Codecs/Raw/CRawStream.h"

#include <jpeglib.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace orv {

size_t CRawStream::Copy(void* to, size_t count)
{
    m_missing += std::max<INT64>(m_position + INT64(count) - size(), 0);
    if (m_position < 0 || m_position >= size())
        return 0;
    size_t done = 0;
    if (count >= m_buffer.size()) // sensor data: not through the buffer
        done = m_input.ReadAt(uint64_t(m_position), to, count);
    else
        while (done < count) {
            const INT64 at = m_position + INT64(done);
            if (at < m_bufferStart || at >= m_bufferStart + INT64(m_filled)) {
                m_bufferStart = at;
                m_filled = m_input.ReadAt(uint64_t(at), m_buffer.data(), m_buffer.size());
                if (m_filled == 0)
                    break;
            }
            const auto offset = size_t(at - m_bufferStart);
            const size_t part = std::min(count - done, m_filled - offset);
            std::memcpy(static_cast<uint8_t*>(to) + done, m_buffer.data() + offset, part);
            done += part;
        }
    m_position += INT64(done);
    return done;
}

int CRawStream::read(void* to, size_t size, size_t count)
{
    return size == 0 ? 0 : int(Copy(to, size * count) / size);
}

int CRawStream::seek(INT64 offset, int from)
{
    m_position = std::clamp<INT64>(from == SEEK_SET ? offset
            : from == SEEK_CUR                      ? m_position + offset
                                                    : size() + offset,
        0, size());
    return 0;
}

int CRawStream::get_char()
{
    uint8_t value = 0;
    return Copy(&value, 1) ? value : -1;
}

char* CRawStream::gets(char* to, int size)
{
    int count = 0;
    while (count + 1 < size) {
        const int value = get_char();
        if (value < 0)
            break;
        to[count++] = char(value);
        if (value == '\n')
            break;
    }
    if (size > 0)
        to[count] = 0;
    return count ? to : nullptr;
}

int CRawStream::scanf_one(const char* format, void* value)
{
    char word[32]{};
    int letter = get_char();
    while (letter == ' ' || letter == '\t' || letter == '\n' || letter == '\r')
        letter = get_char();
    for (size_t i = 0; i + 1 < sizeof word && letter > ' '; ++i, letter = get_char())
        word[i] = char(letter);
    if (letter >= 0)
        --m_position; // the letter behind the word
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
    return std::sscanf(word, format, value);
#pragma GCC diagnostic pop
}

// Some cameras store their sensor data as JPEG.
int CRawStream::jpeg_src(void* jpeg)
{
    auto* info = static_cast<jpeg_decompress_struct*>(jpeg);
    m_jpegBuffer.resize(size_t(size() - m_position));
    m_jpegBuffer.resize(Copy(m_jpegBuffer.data(), m_jpegBuffer.size()));
    if (m_jpegBuffer.empty())
        return -1;
    jpeg_mem_src(info, m_jpegBuffer.data(), m_jpegBuffer.size());
    return 0;
}

} // namespace orv
