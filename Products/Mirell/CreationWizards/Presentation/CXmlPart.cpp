#include "Products/Mirell/CreationWizards/Presentation/CXmlPart.h"

#include <QStringDecoder>
#include <QXmlStreamReader>

#include <algorithm>

using namespace orv;
using namespace Qt::StringLiterals;

Result<CXmlPart> CXmlPart::Parse(const QByteArray& bytes)
{
    CXmlPart part;
    QStringDecoder decoder(QStringConverter::encodingForData(bytes).value_or(QStringConverter::Utf8));
    part.m_text = decoder(bytes);
    QXmlStreamReader reader(part.m_text);
    int open = -1;
    while (!reader.atEnd()) {
        const QXmlStreamReader::TokenType token = reader.readNext();
        const qsizetype after = reader.characterOffset(), tag = part.m_text.lastIndexOf(u'<', after - 1);
        if (token == QXmlStreamReader::StartElement) {
            part.m_elements.push_back({.name = reader.name().toString(),
                .attributes = reader.attributes(),
                .parent = open,
                .begin = tag,
                .inside = after});
            open = int(part.m_elements.size()) - 1;
        } else if (token == QXmlStreamReader::EndElement) {
            Element& element = part.m_elements[size_t(open)];
            element.insideEnd = after == element.inside ? after : tag;
            element.end = after;
            open = element.parent;
        }
    }
    if (reader.hasError() || decoder.hasError() || part.m_elements.empty())
        return Failure("no XML: " + reader.errorString().toStdString(), EBADMSG);
    return part;
}

const CXmlPart::Element* CXmlPart::Find(QStringView name) const
{
    const auto found = std::ranges::find_if(
        m_elements, [name](const Element& element) { return element.parent == 0 && element.name == name; });
    return found == m_elements.end() ? nullptr : &*found;
}

void CXmlPart::Insert(const Element& element, const QString& text, bool atBegin)
{
    const bool isClosed = element.inside == element.end; // "<p:list/>"
    if (!isClosed)
        return Replace(
            atBegin ? element.inside : element.insideEnd, atBegin ? element.inside : element.insideEnd, text);
    const QStringView tag = QStringView(m_text).mid(element.begin + 1);
    const auto ends = std::ranges::find_if(tag, [](QChar letter) { return letter.isSpace() || letter == u'/'; });
    const QStringView name = tag.left(ends - tag.begin());
    Replace(element.end - 2, element.end, u'>' + text + u"</%1>"_s.arg(name));
}

QByteArray CXmlPart::ToUtf8() const
{
    std::vector<Edit> edits = m_edits;
    std::ranges::stable_sort(edits, {}, &Edit::begin);
    QString text = u"<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n"_s;
    qsizetype at = GetRoot().begin;
    for (const Edit& edit : edits) {
        text += QStringView(m_text).mid(at, edit.begin - at);
        text += edit.text;
        at = edit.end;
    }
    return (text + m_text.mid(at)).toUtf8();
}

QString EscapeXml(const QString& text)
{
    QString clean;
    for (const char32_t letter : text.toUcs4())
        if (letter == '\t' || letter == '\n'
            || (letter >= ' ' && (letter < 0xD800 || letter > 0xDFFF) && letter != 0xFFFE && letter != 0xFFFF))
            clean += QString::fromUcs4(&letter, 1);
    return clean.toHtmlEscaped();
}
