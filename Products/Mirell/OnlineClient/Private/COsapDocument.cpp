#include "Products/Mirell/OnlineClient/Private/COsapDocument.h"

#include "Products/Mirell/OnlineClient/OnlineText.h"
#include "Products/Mirell/OnlineClient/Private/COnlineStorageAccessProtocol.h"

#include <QXmlStreamReader>

using namespace Qt::StringLiterals;

namespace {

constexpr size_t s_deepest = 10;

// References by number stay as they are written: they belong to the texts inside, which UnescapeOnlineText reads.
std::optional<OsapElement> ReadDocument(QString document)
{
    QXmlStreamReader reader(document.replace(u"&#"_s, u"&amp;#"_s));
    OsapElement top;
    std::vector<OsapElement*> open{&top}; // only the last one grows, so the others stay where they are
    while (!reader.atEnd()) {
        switch (reader.readNext()) {
        case QXmlStreamReader::StartElement:
            if (open.size() > s_deepest)
                return {};
            open.back()->children.push_back({.name = reader.name().toString()});
            open.push_back(&open.back()->children.back());
            break;
        case QXmlStreamReader::EndElement:
            open.pop_back();
            break;
        case QXmlStreamReader::Characters:
            open.back()->text
                += reader.isCDATA() ? reader.text().toString().replace(u"&amp;#"_s, u"&#"_s) : reader.text().toString();
            break;
        case QXmlStreamReader::DTD:
            return {}; // answers have none, and what it declares could grow without end
        default:
            break;
        }
    }
    if (reader.hasError() || top.children.size() != 1)
        return {};
    return std::move(top.children.front());
}

} // namespace

int64_t OsapElement::ToNumber() const
{
    const QStringView trimmed = QStringView(text).trimmed();
    qsizetype length = trimmed.startsWith(u'-') || trimmed.startsWith(u'+') ? 1 : 0;
    while (length < trimmed.size() && trimmed[length] >= u'0' && trimmed[length] <= u'9')
        ++length;
    return trimmed.first(length).toLongLong();
}

QByteArray OsapElement::ToBytes() const
{
    const auto decoded = QByteArray::fromBase64Encoding(text.toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    return decoded ? *decoded : QByteArray();
}

QString OsapElement::ToDecodedText() const
{
    return UnescapeOnlineText(QString::fromUtf8(ToBytes()));
}

const OsapElement* COsapCursor::Find(QStringView name)
{
    for (size_t i = m_next; i < m_parent.children.size(); ++i) {
        if (m_parent.children[i].name == name) {
            m_next = i + 1;
            return &m_parent.children[i];
        }
    }
    return nullptr;
}

const OsapElement& COsapCursor::Get(QStringView name)
{
    static const OsapElement s_none;
    const OsapElement* const found = Find(name);
    return found ? *found : s_none;
}

std::optional<OsapElement> ReadOsapResults(const QString& document, int operation)
{
    const std::optional<OsapElement> root = ReadDocument(document);
    if (!root)
        return {};
    COsapCursor cursor(*root);
    const OsapElement* const id = cursor.Find(u"protocol-id");
    const OsapElement* const results = cursor.Find(u"protocol-results");
    if (!id || !results || COnlineStorageAccessProtocol::GetOperationId(QStringView(id->text).trimmed()) != operation)
        return {};
    return *results;
}
