#include "Common/MetadataBlocks/Private/XmpExtension.h"

#include <md5.h>

#include <vector>

namespace orv::blocks {

namespace {

constexpr std::string_view ExtensionMark = "HasExtendedXMP";
constexpr std::string_view EndOfList = "</rdf:RDF>";

struct Span {
    size_t start = 0, end = 0;
};

// One of our simple properties, <mirell:name>text</mirell:name>: the longest, when there is one above 1000 bytes.
std::optional<Span> FindLongestOwnText(const std::string& packet)
{
    std::optional<Span> longest;
    for (size_t at = packet.find("<mirell:"); at != std::string::npos; at = packet.find("<mirell:", at + 1)) {
        const size_t open = packet.find('>', at);
        const size_t close = open == std::string::npos ? open : packet.find('<', open);
        if (close == std::string::npos || packet.compare(close, 9, "</mirell:") != 0)
            continue; // a list or an empty element
        const Span span{at, packet.find('>', close) + 1};
        if (span.end - span.start > std::max<size_t>(1000, longest ? longest->end - longest->start : 0))
            longest = span;
    }
    return longest;
}

std::string NamespaceOf(const std::string& packet, const std::string& prefix)
{
    const std::string key = "xmlns:" + prefix + "=";
    const size_t at = packet.find(key);
    if (at == std::string::npos || at + key.size() >= packet.size())
        return {};
    const char quote = packet[at + key.size()];
    const size_t end = packet.find(quote, at + key.size() + 1);
    return end == std::string::npos ? std::string() : packet.substr(at, end + 1 - at);
}

std::string Wrap(const std::string& attributes, const std::string& content)
{
    return R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">)"
           R"(<rdf:Description rdf:about="" )"
        + attributes + ">" + content + "</rdf:Description></rdf:RDF></x:xmpmeta>";
}

std::string DigestOf(const std::string& text)
{
    char digest[MD5_DIGEST_STRING_LENGTH] = {};
    MD5Data(reinterpret_cast<const uint8_t*>(text.data()), text.size(), digest);
    std::string letters = digest;
    for (char& letter : letters)
        if (letter >= 'a')
            letter = static_cast<char>(letter - 'a' + 'A');
    return letters;
}

std::string MarkOf(const std::string& digest)
{
    return R"(<rdf:Description rdf:about="" xmlns:xmpNote="http://ns.adobe.com/xmp/note/" xmpNote:HasExtendedXMP=")"
        + digest + R"("/>)";
}

// Without the mark of an extension that is no longer there, whether it stands as an attribute or as an element.
void RemoveMark(std::string& packet)
{
    const size_t name = packet.find(ExtensionMark);
    if (name == std::string::npos)
        return;
    size_t start = packet.find_last_of(" \t\r\n<", name);
    const size_t value = name + ExtensionMark.size();
    if (start == std::string::npos || value >= packet.size())
        return;
    size_t end = std::string::npos;
    if (packet[start] == '<') {
        end = packet.find('>', packet.find("</", value));
    } else if (const size_t quote = packet.find_first_of("\"'", value); quote != std::string::npos) {
        end = packet.find(packet[quote], quote + 1);
    }
    if (end != std::string::npos)
        packet.erase(start, end + 1 - start);
}

} // namespace

SplitPacket SplitXmp(const std::string& packet, size_t limit)
{
    SplitPacket split{packet, {}, {}};
    std::string moved;
    const size_t markSize = MarkOf(std::string(32, '0')).size();
    while (split.standard.size() + markSize > limit) {
        const auto span = FindLongestOwnText(split.standard);
        if (!span)
            break;
        moved += split.standard.substr(span->start, span->end - span->start);
        split.standard.erase(span->start, span->end - span->start);
    }

    size_t end = split.standard.rfind(EndOfList);
    if (split.standard.size() + markSize > limit || end == std::string::npos) {
        split.extension = packet;
        split.standard = Wrap({}, {});
        end = split.standard.rfind(EndOfList);
    } else {
        split.extension = Wrap(NamespaceOf(packet, "mirell"), moved);
    }
    split.digest = DigestOf(split.extension);
    split.standard.insert(end, MarkOf(split.digest));
    return split;
}

std::string ExtensionDigest(const std::string& standard)
{
    const size_t name = standard.find(ExtensionMark);
    const size_t value = name == std::string::npos ? name : standard.find_first_of("\"'>", name + ExtensionMark.size());
    return value == std::string::npos || value + 33 > standard.size() ? std::string() : standard.substr(value + 1, 32);
}

std::optional<std::string> JoinXmp(const std::string& standard, const std::string& extension)
{
    const size_t open = extension.find("<rdf:RDF");
    const size_t start = open == std::string::npos ? open : extension.find('>', open);
    const size_t end = extension.rfind(EndOfList);
    const size_t place = standard.rfind(EndOfList);
    if (start == std::string::npos || end == std::string::npos || end < start || place == std::string::npos)
        return {};
    std::string joined = standard;
    joined.insert(place, extension, start + 1, end - start - 1);
    RemoveMark(joined);
    return joined;
}

} // namespace orv::blocks
