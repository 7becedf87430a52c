#include "Products/Mirell/SlideShow/Engine/ShowRecords.h"

#include "Common/Utils/FontRecord.h"
#include "Common/Utils/QtValues.h"

#include <QtEndian>

using namespace orv;

namespace {

// Numbers of 32 bits, texts in UTF-16 with a zero behind them, and fonts.
class CRecordWriter {
public:
    CRecordWriter& Put(int number)
    {
        char stored[4];
        qToLittleEndian(int32_t(number), stored);
        bytes.append(stored, 4);
        return *this;
    }
    CRecordWriter& Put(const QColor& colour) { return Put(int(ToColorRef(colour))); }
    CRecordWriter& Put(const QString& text)
    {
        const QString shown = text.left(text.indexOf(QChar(0)));
        for (const QChar letter : shown + QChar(0)) {
            char stored[2];
            qToLittleEndian(letter.unicode(), stored);
            bytes.append(stored, 2);
        }
        return *this;
    }
    CRecordWriter& Put(const SlideText& text)
    {
        Put(text.colour).Put(int(text.hasBox)).Put(text.boxColour).Put(int(text.align));
        bytes += FontRecord::Of(text.font).ToBytes();
        return *this;
    }

    QByteArray bytes;
};

class CRecordReader {
public:
    explicit CRecordReader(const QByteArray& bytes)
        : m_bytes(bytes)
    {
    }
    int Number()
    {
        const QByteArray stored = Take(4);
        return isWhole ? qFromLittleEndian<int32_t>(stored.constData()) : 0;
    }
    QColor Colour() { return ToQColor(ColorRef(Number())); }
    QString Text()
    {
        QString text;
        for (;;) {
            const QByteArray stored = Take(2);
            const char16_t letter = isWhole ? qFromLittleEndian<char16_t>(stored.constData()) : u'\0';
            if (!letter)
                return text;
            text += QChar(letter);
        }
    }
    SlideText Style()
    {
        SlideText text;
        text.isOn = true;
        text.colour = Colour();
        text.hasBox = Number();
        text.boxColour = Colour();
        text.align = SlideTextAlign(std::clamp(Number(), 0, 2));
        text.font = FontRecord::FromBytes(Take(FontRecord::Size)).ToFont();
        return text;
    }

    bool isWhole = true;

private:
    QByteArray Take(int size)
    {
        isWhole = isWhole && m_bytes.size() - m_at >= size;
        return isWhole ? m_bytes.sliced(std::exchange(m_at, m_at + size), size) : QByteArray();
    }

    const QByteArray m_bytes;
    qsizetype m_at = 0;
};

} // namespace

QByteArray ShowProperties::ToBytes() const
{
    CRecordWriter record;
    record.Put(int(settings.look.enlargesPictures)).Put(0).Put(int(settings.autoHide)).Put(int(settings.repeat));
    record.Put(int(settings.order)).Put(settings.look.background).Put(0);
    record.Put(int(settings.isManual)).Put(int(settings.endsAtInput));
    record.Put(settings.look.header).Put(settings.look.footer).Put(settings.look.topText).Put(int(music));
    return record.bytes;
}

std::optional<ShowProperties> ShowProperties::FromBytes(const QByteArray& bytes)
{
    CRecordReader record(bytes);
    ShowProperties show;
    SlideShowSettings& settings = show.settings;
    settings.look.enlargesPictures = record.Number();
    record.Number();
    settings.autoHide = record.Number();
    settings.repeat = record.Number();
    settings.order = SlideOrder(std::clamp(record.Number(), 0, 2));
    settings.look.background = record.Colour();
    record.Number();
    settings.isManual = record.Number();
    settings.endsAtInput = record.Number();
    settings.look.header = record.Style();
    settings.look.footer = record.Style();
    settings.look.topText = record.Style();
    show.music = ShowMusic(std::clamp(record.Number(), 0, 4));
    settings.musicPlay = show.music == ShowMusic::InFull ? MusicPlay::Once
        : show.music == ShowMusic::Repeated              ? MusicPlay::RoundAfterRound
                                                         : MusicPlay::WithEachRound;
    return record.isWhole ? std::optional(show) : std::nullopt;
}

QByteArray SlideRecord::ToBytes() const
{
    CRecordWriter record;
    record.Put(transition).Put(transitionName).Put(slideMs).Put(transitionMs).Put(header).Put(footer).Put(caption);
    return record.bytes;
}

std::optional<SlideRecord> SlideRecord::FromBytes(const QByteArray& bytes)
{
    CRecordReader record(bytes);
    SlideRecord slide;
    slide.transition = record.Number();
    slide.transitionName = record.Text();
    slide.slideMs = record.Number();
    slide.transitionMs = record.Number();
    slide.header = record.Text();
    slide.footer = record.Text();
    slide.caption = record.Text();
    return record.isWhole ? std::optional(slide) : std::nullopt;
}

std::vector<SlideTransition> GetTransitionsOf(int stored)
{
    std::vector<SlideTransition> transitions;
    for (int index = 0; const auto& [text, transition] : SlideTransitionNames)
        if (stored == SlideRecord::AnyTransition || stored == index++)
            transitions.push_back(transition);
    return transitions;
}
