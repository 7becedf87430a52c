#include "Common/MetadataBlocks/Private/PhotoshopResources.h"

#include <md5.h>

#include <algorithm>
#include <array>

namespace orv::blocks {

namespace {

constexpr uint16_t IptcId = 0x0404, IptcDigestId = 0x0425;

struct Resource {
    uint16_t id = 0;
    size_t start = 0, data = 0, size = 0, end = 0; // the data, and the whole with header and filling
};

// A resource: "8BIM", number, name with its length and filled to an even size, size, data filled likewise.
std::optional<std::vector<Resource>> ListResources(const Bytes& bytes)
{
    std::vector<Resource> resources;
    size_t at = 0;
    while (bytes.size() - at >= 12) {
        if (bytes[at] == 0) { // some writers fill up with zeros
            ++at;
            continue;
        }
        Resource resource;
        resource.start = at;
        resource.id = Load16(&bytes[at + 4], true);
        const size_t name = 1 + bytes[at + 6];
        const size_t sizeAt = at + 6 + name + name % 2;
        if (sizeAt + 4 > bytes.size())
            return {};
        resource.data = sizeAt + 4;
        resource.size = Load32(&bytes[sizeAt], true);
        if (resource.size > bytes.size() - resource.data)
            return {};
        resource.end = resource.data + resource.size;
        if (resource.size % 2 && resource.end < bytes.size() && bytes[resource.end] != '8') // not all writers fill
            ++resource.end;
        at = resource.end;
        resources.push_back(resource);
    }
    return resources;
}

std::array<uint8_t, MD5_DIGEST_LENGTH> Digest(const uint8_t* bytes, size_t count)
{
    std::array<uint8_t, MD5_DIGEST_LENGTH> digest{};
    MD5_CTX context;
    MD5Init(&context);
    MD5Update(&context, bytes, count);
    MD5Final(digest.data(), &context);
    return digest;
}

void AppendResource(Bytes& to, uint16_t id, const uint8_t* data, size_t size)
{
    Append(to, "8BIM");
    Append16(to, id, true);
    Append16(to, 0, true); // no name
    Append32(to, static_cast<uint32_t>(size), true);
    to.insert(to.end(), data, data + size);
    if (size % 2)
        to.push_back(0);
}

// A dataset: 0x1C, record, number, size, value. Whatever follows the last plain one is a piece of its own.
std::vector<std::span<const uint8_t>> SplitDatasets(std::span<const uint8_t> rest)
{
    std::vector<std::span<const uint8_t>> pieces;
    while (rest.size() >= 5 && rest[0] == 0x1C) {
        const size_t size = rest[3] & 0x80 ? rest.size() : std::min<size_t>(5 + Load16(&rest[3], true), rest.size());
        pieces.push_back(rest.first(size));
        rest = rest.subspan(size);
    }
    return pieces;
}

// Some programs add a segment of their own instead of changing the one that is there.
void JoinDatasets(Bytes& all, std::span<const uint8_t> further)
{
    const auto present = SplitDatasets(all);
    Bytes joined;
    for (const auto piece : present)
        joined.insert(joined.end(), piece.begin(), piece.end());
    for (const auto piece : SplitDatasets(further))
        if (std::ranges::none_of(present, [piece](auto other) { return std::ranges::equal(other, piece); }))
            joined.insert(joined.end(), piece.begin(), piece.end());
    all = std::move(joined);
}

} // namespace

std::optional<IptcResource> FindIptc(const Bytes& bytes, const Bytes& elsewhere)
{
    const auto resources = ListResources(bytes);
    if (!resources)
        return {};
    const auto find = [&](uint16_t id) {
        return std::find_if(resources->begin(), resources->end(), [id](const auto& one) { return one.id == id; });
    };
    IptcResource found;
    if (const auto iptc = find(IptcId); iptc != resources->end()) {
        const uint8_t* data = bytes.data() + iptc->data;
        found.datasets.assign(data, data + iptc->size);
        for (auto further = iptc + 1; further != resources->end(); ++further)
            if (further->id == IptcId)
                JoinDatasets(found.datasets, {bytes.data() + further->data, further->size});
    }
    // A common converter writes only the first quarter into the format's own place.
    const bool isCut = !found.datasets.empty() && elsewhere.size() == found.datasets.size() / 4 + 1
        && std::equal(elsewhere.begin(), elsewhere.end(), found.datasets.begin());
    Bytes filled = found.datasets; // the check sum leaves out the zeros that some writers put behind the datasets
    filled.resize(std::max(filled.size(), elsewhere.size()));
    if (!elsewhere.empty() && !isCut && (found.datasets.empty() || filled != elsewhere))
        found.datasets = elsewhere;
    if (found.datasets.empty())
        return {};
    if (const auto digest = find(IptcDigestId); digest != resources->end() && digest->size == MD5_DIGEST_LENGTH) {
        const auto computed = Digest(found.datasets.data(), found.datasets.size());
        found.isOlderThanXmp = std::equal(computed.begin(), computed.end(), bytes.data() + digest->data);
    }
    return found;
}

std::optional<Bytes> ReplaceIptc(const Bytes& bytes, const IptcResource& iptc, bool isCopy)
{
    const auto resources = ListResources(bytes);
    if (!resources)
        return {};
    Bytes result;
    const Bytes& datasets = iptc.datasets;
    if (!datasets.empty() && (!isCopy || std::ranges::count(*resources, IptcId, &Resource::id)))
        AppendResource(result, IptcId, datasets.data(), datasets.size());
    if (!datasets.empty() && iptc.isOlderThanXmp) {
        const auto digest = Digest(datasets.data(), datasets.size());
        AppendResource(result, IptcDigestId, digest.data(), digest.size());
    }
    const bool keepsDigest = !datasets.empty() && !iptc.isOlderThanXmp;
    for (const Resource& resource : *resources)
        if (resource.id != IptcId && (resource.id != IptcDigestId || keepsDigest)) {
            result.insert(result.end(), bytes.begin() + static_cast<ptrdiff_t>(resource.start),
                bytes.begin() + static_cast<ptrdiff_t>(resource.end));
            result.resize(result.size() + result.size() % 2);
        }
    return result;
}

} // namespace orv::blocks
