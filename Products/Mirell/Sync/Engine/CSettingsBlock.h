// CSettingsBlock: settings as catalogs have kept them since long ago: numbers and texts at fixed places in one block.
#pragma once

#include <QByteArray>
#include <QString>
#include <QtEndian>

class CSettingsBlock {
public:
    explicit CSettingsBlock(qsizetype size)
        : m_bytes(size, '\0')
    {
    }
    explicit CSettingsBlock(const QByteArray& bytes)
        : m_bytes(bytes)
    {
    }
    [[nodiscard]] const QByteArray& GetBytes() const { return m_bytes; }

    void PutNumber(int at, uint32_t number) { qToLittleEndian(number, m_bytes.data() + at); }
    [[nodiscard]] uint32_t GetNumber(int at) const { return qFromLittleEndian<uint32_t>(m_bytes.constData() + at); }

    // Texts end with a zero within their room, which is in bytes; what is longer is cut.
    void PutText(int at, int room, const QString& text)
    {
        std::fill_n(m_bytes.data() + at, room, '\0');
        for (qsizetype i = 0; i < std::min<qsizetype>(text.size(), room / 2 - 1); ++i)
            qToLittleEndian(text[i].unicode(), m_bytes.data() + at + 2 * i);
    }
    [[nodiscard]] QString GetText(int at, int room) const
    {
        QString text;
        for (int i = 0; i < room; i += 2) {
            const auto letter = qFromLittleEndian<char16_t>(m_bytes.constData() + at + i);
            if (letter == 0)
                break;
            text += QChar(letter);
        }
        return text;
    }

private:
    QByteArray m_bytes;
};
