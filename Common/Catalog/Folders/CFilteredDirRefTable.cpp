#include "Common/Catalog/Folders/CFilteredDirRefTable.h"

#include "Common/RImage/Image.h"
#include "Common/RImage/LayeredFile.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"

using namespace Qt::StringLiterals;

namespace {

constexpr uint32_t FormatCriteria = FilterKnownFormat | FilterNotLayered | FilterReadableLayers;

bool HasReadableLayers(const IDirEntry& entry)
{
    const auto image = entry.GetImage();
    return image && orv::GetLayerKindsOfFile(image->GetSourceName());
}

bool HasOnePageByName(const IDirEntry& entry)
{
    const QString extension = orv::GetExtension(entry.GetName()).toLower();
    return extension == u"jpg" || extension == u"jpeg" || extension == u"bmp"
        || (entry.IsRaw() && extension != u"tif" && extension != u"tiff");
}

bool MatchesFormat(const IDirEntry& entry, uint32_t mask, FilterBy by)
{
    if (entry.IsFolder())
        return false;
    bool isKnown = GetFormatFlags(entry.GetName()) & (FormatImage | FormatVideo | FormatAudio | FormatDocument);
    bool isLayered = orv::PathHasExtension(entry.GetName(), u"orvc"_s);
    if (by == FilterBy::Contents && !entry.GetWidth(LoadMode::Loaded)) { // else a decoder has read it before
        const auto image = entry.GetImage();
        isKnown = image && image->GetFormatID() != 0;
        isLayered = isKnown && image->IsLayeredDocument();
        if (!isKnown)
            return mask & FilterNotLayered;
    }
    if (mask & FilterKnownFormat && !isKnown)
        return false;
    return !isLayered || (!(mask & FilterNotLayered) && (!(mask & FilterReadableLayers) || HasReadableLayers(entry)));
}

bool Matches(const IDirEntry& entry, uint32_t mask, FilterBy by)
{
    if (entry.IsScanned())
        by = FilterBy::Contents;
    const auto isInArchive = [&] {
        const DirEntryRefCountPtr folder = entry.GetParent();
        const FolderKind kind = folder ? folder->GetFolderKind() : FolderKind::None;
        return kind == FolderKind::Archive || kind == FolderKind::PrivateArchive;
    };
    const auto hasOnePage = [&] {
        return by == FilterBy::Contents ? entry.GetPageCount(LoadMode::CatalogOrFile) == 1
                                        : !entry.IsFolder() && HasOnePageByName(entry);
    };
    // What costs nothing comes first.
    return (!(mask & FilterImage) || entry.IsImage()) && (!(mask & FilterNoMedia) || !entry.IsMedia())
        && (!(mask & FilterNoDocument) || !entry.IsDocumentFormat()) && (!(mask & FilterNotInArchive) || !isInArchive())
        && (!(mask & FilterWritable) || !entry.IsReadOnly())
        && (!(mask & FormatCriteria) || MatchesFormat(entry, mask, by)) && (!(mask & FilterSinglePage) || hasOnePage());
}

} // namespace

CFilteredDirRefTable::CFilteredDirRefTable(uint32_t mask, FilterBy by, Callback callback)
    : m_mask(mask)
    , m_by(by)
    , m_callback(std::move(callback))
{
}

bool CFilteredDirRefTable::MatchesMask(const IDirEntry& entry, uint32_t mask, FilterBy by, const Callback& callback)
{
    const bool passes = Matches(entry, mask, by);
    return callback ? callback(entry, passes) : passes;
}

uint32_t CFilteredDirRefTable::NewCriteriaBits(uint32_t oldMask, FilterBy oldBy, uint32_t mask, FilterBy by)
{
    const bool looksCloser = oldBy == FilterBy::Extension && by == FilterBy::Contents;
    return (mask & ~oldMask) | (looksCloser ? oldMask & FilterImage : 0);
}

CDirRefTable CFilteredDirRefTable::FilterTable(const CDirRefTable& source, uint32_t mask, FilterBy by) const
{
    return mask == 0 ? source
                     : source.Filter([&](const IDirEntry& entry) { return MatchesMask(entry, mask, by, m_callback); });
}

bool CFilteredDirRefTable::AddEntry(const DirEntryRefCountPtr& entry, Test test)
{
    return InsertAt(m_table.GetCount(), entry, test);
}

bool CFilteredDirRefTable::InsertAt(int index, const DirEntryRefCountPtr& entry, Test test)
{
    if (!entry || (test == Test::Yes && !MatchesMask(*entry, m_mask, m_by, m_callback)))
        return false;
    if (test == Test::No)
        m_mask = 0;
    m_table.InsertAt(index, entry);
    return true;
}

void CFilteredDirRefTable::AddTable(const CDirRefTable& table, Test test)
{
    if (test == Test::No && !table.IsEmpty())
        m_mask = 0;
    m_table.AppendTable(FilterTable(table, m_mask, m_by));
}

void CFilteredDirRefTable::Merge(const CFilteredDirRefTable& other, Test test)
{
    if (test == Test::No && !other.m_table.IsEmpty())
        m_mask &= other.m_mask;
    const uint32_t unknown = test == Test::No ? 0 : NewCriteriaBits(other.m_mask, other.m_by, m_mask, m_by);
    m_table.AppendTable(FilterTable(other.m_table, unknown, m_by));
}

int CFilteredDirRefTable::FilterInto(CDirRefTable& destination, uint32_t mask, FilterBy by) const
{
    const CDirRefTable passed = FilterTable(m_table, NewCriteriaBits(m_mask, m_by, mask, by), by);
    destination.AppendTable(passed);
    return m_table.GetCount() - passed.GetCount();
}

int CFilteredDirRefTable::Refine(uint32_t mask, FilterBy by)
{
    CDirRefTable passed;
    const int rejected = FilterInto(passed, mask, by);
    m_table = std::move(passed);
    m_mask |= mask;
    return rejected;
}
