#include "Products/Mirell/OnlineClient/BlockStateArray.h"

#include <QtEndian>

QByteArray BlockStateArray::Export() const
{
    QByteArray bytes(static_cast<qsizetype>(m_states.size() * sizeof(int32_t)), '\0');
    for (size_t block = 0; block < m_states.size(); ++block)
        qToLittleEndian<int32_t>(IsDone(block), bytes.data() + block * sizeof(int32_t));
    return bytes;
}

bool BlockStateArray::Import(QByteArrayView bytes)
{
    m_states.assign(static_cast<size_t>(bytes.size()) / sizeof(int32_t), State::Pending);
    for (size_t block = 0; block < m_states.size(); ++block) {
        if (qFromLittleEndian<int32_t>(bytes.data() + block * sizeof(int32_t)) == 1)
            MarkDone(block);
    }
    return !m_states.empty();
}
