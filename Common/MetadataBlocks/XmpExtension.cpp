#include "Common/MetadataBlocks/Private/XmpExtension.h"

#include <md5.h>

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <vector>

namespace orv::blocks {

namespace {

constexpr std::string_view ExtensionMark = "HasExtendedXMP";
constexpr std::string_view EndOfList = "</rdf:RDF>";

struct Property {
    size_t start = 0, end = 0;
    bool isAttribute = false;

    [[nodiscard]] size_t Size() const { return end - start; }
};

struct Contents {
    std::vector<Property> properties;
    std::map<std::string, std::string> prefixes; // with their declarations
};

// Behind the tag that starts here. Its quotes may hold anything.
size_t EndOfTag(const std::string& packet, size_t at)
{
    while ((at = packet.find_first_of("\"'>", at)) != std::string::npos) {
        if (packet[at] == '>')
            return at + 1;
        if ((at = packet.find(packet[at], at + 1)) == std::string::npos)
            break;
        ++at;
    }
    return std::string::npos;
}

// False when a prefix has two meanings.
bool ListAttributes(const std::string& packet, size_t tag, size_t end, bool isDescription, Contents& contents)
{
    for (size_t at = packet.find_first_of(" \t\r\n", tag); at < end;) {
        const size_t start = packet.find_first_not_of(" \t\r\n", at);
        const size_t quote = packet.find_first_of("\"'", start);
        const size_t close = quote < end ? packet.find(packet[quote], quote + 1) : end;
        if (close >= end)
            break;
        at = close + 1;
        if (packet.compare(start, 5, "xmlns") == 0) {
            const std::string prefix = packet.substr(start, packet.find_first_of("= \t\r\n", start) - start);
            const std::string declaration = prefix + "=\"" + packet.substr(quote + 1, close - quote - 1) + '"';
            if (contents.prefixes.emplace(prefix, declaration).first->second != declaration)
                return false;
        } else if (isDescription && packet.compare(start, 4, "rdf:") != 0) {
            contents.properties.push_back({start, at, true});
        }
    }
    return true;
}

// The properties are attributes of a description or elements in it.
Contents ListContents(const std::string& packet)
{
    Contents contents;
    int depth = 0; // from the list of descriptions on
    size_t property = 0;
    for (size_t at = packet.find('<'), end = 0; at != std::string::npos; at = packet.find('<', end)) {
        end = EndOfTag(packet, at);
        if (end == std::string::npos || packet[at + 1] == '!')
            return {}; // cut off, or with comments, which nobody writes
        if (packet[at + 1] == '?')
            continue;
        const bool closes = packet[at + 1] == '/', isWhole = packet[end - 2] == '/';
        if (closes) {
            depth -= depth > 0;
        } else {
            if (depth < 2 && !ListAttributes(packet, at, end, depth == 1, contents))
                return {};
            if (depth == 2)
                property = at;
            depth += !isWhole && (depth > 0 || packet.compare(at, 8, "<rdf:RDF") == 0);
        }
        if (depth == 2 && (closes || isWhole))
            contents.properties.push_back({property, end});
    }
    return contents;
}

// Behind the tag that opens the list of descriptions.
size_t StartOfList(const std::string& packet)
{
    const size_t open = packet.find("<rdf:RDF");
    return open == std::string::npos ? open : EndOfTag(packet, open);
}

// Some programs declare the extension's namespaces around its descriptions, or only in the standard packet. Both places
// stay behind when the descriptions move. False when one of the prefixes already means something else there.
bool DeclareNamespaces(std::string& standard, const std::string& extension)
{
    const auto listAround = [](const std::string& packet, Contents& contents) {
        const size_t end = StartOfList(packet);
        for (size_t tag = packet.find('<'); tag < end; tag = packet.find('<', EndOfTag(packet, tag)))
            if (!ListAttributes(packet, tag, EndOfTag(packet, tag), false, contents))
                return false;
        return true;
    };
    Contents known, wanted;
    if (!listAround(standard, known) || !listAround(extension, wanted))
        return false;
    wanted.prefixes.merge(ListContents(standard).prefixes);
    std::string missing;
    for (const auto& [prefix, declaration] : wanted.prefixes)
        if (const auto found = known.prefixes.find(prefix); found == known.prefixes.end())
            missing += ' ' + declaration;
        else if (found->second != declaration)
            return false;
    standard.insert(StartOfList(standard) - 1, missing);
    return true;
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

void AddMark(std::string& packet, const std::string& digest)
{
    packet.insert(packet.rfind(EndOfList), MarkOf(digest));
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
    Contents contents = ListContents(packet);
    std::vector<Property>& moved = contents.properties;
    std::ranges::sort(moved, std::greater(), &Property::Size);
    size_t size = packet.size() + MarkOf(std::string(32, '0')).size();
    auto last = moved.begin();
    for (; size > limit && last != moved.end(); ++last)
        size -= last->Size();
    moved.erase(last, moved.end());

    SplitPacket split{packet, {}, {}};
    if (size > limit || packet.rfind(EndOfList) == std::string::npos) {
        split.extension = packet;
        split.standard = Wrap({}, {});
    } else {
        std::string attributes, elements;
        for (const auto& [prefix, declaration] : contents.prefixes)
            attributes += declaration + ' ';
        std::ranges::sort(moved, std::greater(), &Property::start); // from the end, so that places stay
        for (const Property& property : moved) {
            (property.isAttribute ? attributes : elements) += packet.substr(property.start, property.Size()) + ' ';
            split.standard.erase(property.start, property.Size());
        }
        split.extension = Wrap(attributes, elements);
    }
    split.digest = DigestOf(split.extension);
    AddMark(split.standard, split.digest);
    return split;
}

std::string ExtensionDigest(const std::string& standard)
{
    const size_t name = standard.find(ExtensionMark);
    const size_t value = name == std::string::npos ? name : standard.find_first_of("\"'>", name + ExtensionMark.size());
    return value == std::string::npos || value + 33 > standard.size() ? std::string() : standard.substr(value + 1, 32);
}

void NameExtension(std::string& standard, const std::string& digest)
{
    if (ExtensionDigest(standard).empty() && standard.rfind(EndOfList) != std::string::npos)
        AddMark(standard, digest);
}

std::optional<std::string> JoinXmp(const std::string& standard, const std::string& extension)
{
    std::string joined = standard;
    if (extension.empty()) {
        RemoveMark(joined);
        return joined;
    }
    std::string nothing = Wrap({}, {});
    AddMark(nothing, ExtensionDigest(standard));
    if (standard == nothing)
        return extension; // the whole packet, which may have other prefixes
    const size_t start = StartOfList(extension), end = extension.rfind(EndOfList);
    if (start == std::string::npos || end == std::string::npos || end < start || StartOfList(standard) > standard.size()
        || !DeclareNamespaces(joined, extension))
        return {};
    const size_t place = joined.rfind(EndOfList);
    if (place == std::string::npos)
        return {};
    joined.insert(place, extension, start, end - start);
    RemoveMark(joined);
    return joined;
}

std::vector<uint8_t> CompleteXmp(const std::vector<uint8_t>& packet, const std::vector<uint8_t>& older)
{
    const std::string standard(packet.begin(), packet.end()), other(older.begin(), older.end());
    const Contents present = ListContents(standard), offered = ListContents(other);
    if (present.prefixes.empty() || offered.prefixes.empty())
        return packet; // one can't be read. A property that stands there twice would make all of it unreadable.

    // Also with its namespace in place of the prefix: some have been renamed.
    const auto namesOf = [](const std::string& text, const Contents& contents, const Property& property) {
        const size_t start = property.start + (property.isAttribute ? 0 : 1);
        const std::string name = text.substr(start, text.find_first_of("= \t\r\n/>", start) - start);
        const size_t colon = std::min(name.find(':'), name.size());
        const auto prefix = contents.prefixes.find("xmlns:" + name.substr(0, colon));
        return std::pair(name,
            prefix == contents.prefixes.end() ? name
                                              : prefix->second.substr(prefix->first.size()) + name.substr(colon));
    };
    std::set<std::string> known;
    for (const Property& property : present.properties) {
        const auto [name, fullName] = namesOf(standard, present, property);
        known.insert({name, fullName});
    }
    std::string rest;
    size_t copied = 0;
    for (const Property& property : offered.properties) {
        const auto [name, fullName] = namesOf(other, offered, property);
        if (!known.contains(name) && !known.contains(fullName))
            continue;
        rest.append(other, copied, property.start - copied);
        copied = property.end;
    }
    rest.append(other, copied);
    const auto joined = JoinXmp(standard, rest);
    return joined ? std::vector<uint8_t>(joined->begin(), joined->end()) : packet;
}

} // namespace orv::blocks
