#include "Products/Mirell/Uploaders/UploaderCatalog.h"

#include <QXmlStreamReader>

#include <map>

using namespace Qt::StringLiterals;

namespace {

// Three numbers, or none.
QVersionNumber ReadVersion(const QString& text)
{
    qsizetype end = 0;
    const QVersionNumber version = QVersionNumber::fromString(text, &end);
    return version.segmentCount() == 3 && end == text.size() ? version : QVersionNumber();
}

bool IsModuleName(const QString& name)
{
    return name.endsWith(u".apl", Qt::CaseInsensitive) && !name.startsWith(u'.') && !name.contains(u'/')
        && !name.contains(u'\\') && name.size() < 100;
}

} // namespace

std::optional<std::vector<UploaderPlugInInfo>> ReadUploaderCatalog(const QByteArray& document)
{
    QXmlStreamReader reader(document);
    if (!reader.readNextStartElement() || reader.name().compare(u"PlugIns", Qt::CaseInsensitive) != 0)
        return {};
    std::vector<UploaderPlugInInfo> entries;
    while (reader.readNextStartElement()) {
        if (reader.name() != u"PlugIn") {
            reader.skipCurrentElement();
            continue;
        }
        std::map<QString, QString> values; // the first of each name counts
        while (reader.readNextStartElement()) {
            const QString name = reader.name().toString();
            values.try_emplace(name, reader.readElementText(QXmlStreamReader::SkipChildElements).trimmed());
        }
        UploaderPlugInInfo entry{.name = values[u"Name"_s],
            .displayName = values[u"DisplayName"_s],
            .download = QUrl(values[u"DownloadLocation"_s], QUrl::StrictMode),
            .help = QUrl(values[u"HelpFileLocation"_s], QUrl::StrictMode),
            .info = QUrl(values[u"InfoLocation"_s], QUrl::StrictMode),
            .version = ReadVersion(values[u"Version"_s]),
            .isAlwaysCurrent = values[u"Version"_s] == u"100",
            .isInfoOnly = values[u"IsInfoOnly"_s].compare(u"TRUE", Qt::CaseInsensitive) == 0,
            .sha256 = QByteArray::fromHex(values[u"Sha256"_s].toLatin1())};
        if (entry.displayName.isEmpty())
            entry.displayName = entry.name;
        const bool saysNoHash = values[u"Sha256"_s].isEmpty();
        if (entry.isInfoOnly
            || (IsModuleName(entry.name) && entry.download.scheme() == u"https"
                && (saysNoHash || entry.sha256.size() == 32)))
            entries.push_back(std::move(entry));
    }
    return reader.hasError() ? std::nullopt : std::optional(std::move(entries));
}
