#include "Common/RImage/WriteMetadata.h"

#include "Common/Metadata/CKnownFile.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/PathUtils.h"

using namespace Qt::StringLiterals;

namespace orv {

using enum MetadataWriteResult;

namespace {

bool MayChange(const QString& path)
{
    return !IsReadOnly(path) && IsFolderWritable(GetParentPath(path));
}

// Items without a place of their own in the format go into its XMP packet.
std::shared_ptr<CMetadataList> FoldIntoXmp(
    const QString& path, const CMetadataList& items, const NativeMetadata& native)
{
    auto list = std::make_shared<CMetadataList>(items);
    const bool foldsIptc = !native.iptc && items.HasKind(MetadataKind::Iptc);
    if (!foldsIptc && !items.HasKind(MetadataKind::Own))
        return list;
    const IptcMetadata iptc = items.GetIptc();
    const OrvMetadata own = items.GetOwn();
    list->RemoveKind(MetadataKind::Own);
    if (foldsIptc)
        list->RemoveKind(MetadataKind::Iptc);
    list->AddMissing(*Image(path).GetMetadataList(0, {MetadataKind::Xmp}));
    list = BuildMetadataList(list.get(), {.iptc = foldsIptc ? &iptc : nullptr, .own = &own}, native);
    if (list && !list->HasKind(MetadataKind::Xmp))
        list->Add(std::make_shared<CMetadataItem>(MetadataKind::Xmp, QByteArray()));
    return list;
}

MetadataWriteResult WriteIntoFile(
    const QString& path, const CMetadataList& items, const MetadataSupport& support, const PlugInProgress& progress)
{
    CFileReplacement replacement(path); // first: from now on it notices when others change the file
    const auto old = replacement.Open() ? OpenFile(path).value_or(nullptr) : nullptr;
    if (!old)
        return CantWrite;
    const auto before = GetFileInfo(path);
    const auto list = FoldIntoXmp(path, items, support.Native());
    if (!list)
        return Failed;
    std::vector<PlugInBlob> blobs;
    for (const auto& item : *list)
        blobs.push_back({BlockKindOf(item->Kind()), 0, item->Bytes()});
    const IE_PlugIn* writer = PlugInManager::GetInstance().FindMetadataWriter(support.format);
    const int result = writer->SetBlobs(support.format, old->handle(), replacement.Descriptor(), blobs, progress);
    if (result != PlugInOk)
        return result == PlugInCantWrite ? CantWrite : Failed;
    if (!replacement.Commit())
        return CantWrite;
    if (const auto now = GetFileInfo(path); before && now)
        CKnownFile::OnMetadataWritten(*before, *now);
    return Written;
}

} // namespace

bool MetadataSupport::Writes(const Guid& kind) const
{
    const unsigned block = kind == MetadataKind::Own ? unsigned(kXmp) : BlockKindOf(kind);
    return block && blobs >> block & 1;
}

NativeMetadata MetadataSupport::Native() const
{
    const auto has = [this](unsigned kind) { return (nativeBlobs >> kind & 1) != 0; };
    return {has(kExif), has(kIptc), has(kXmp)};
}

std::optional<MetadataSupport> QueryMetadataSupport(const QString& path)
{
    const PlugInManager& plugIns = PlugInManager::GetInstance();
    uint32_t code = plugIns.GetFormatIdForPath(path);
    if (code == FormatId("TIFF") && Image(path).IsRAW())
        code = plugIns.GetFormatIdForExtension(u"cr2"_s);
    int index = 0;
    const IE_PlugIn* writer = plugIns.FindMetadataWriter(code, &index);
    if (!writer)
        return {};
    const PlugInFormat& format = writer->GetFormats()[size_t(index)];
    return MetadataSupport{code, format.blobs, format.nativeBlobs, writer->IsFile(RawModuleName)};
}

bool CanWriteMetadataKind(const QString& path, const Guid& kind)
{
    const auto support = QueryMetadataSupport(path);
    return support && support->Writes(kind) && FileExists(path)
        && MayChange(support->isRaw ? SidecarPathFor(path) : path);
}

MetadataWriteResult WriteMetadataListToFile(
    const QString& path, const CMetadataList& items, const PlugInProgress& progress)
{
    const auto support = QueryMetadataSupport(path);
    if (!support)
        return NoEncoder;
    CMetadataList blocks = items;
    blocks.RemoveKind(MetadataKind::MakerNote); // no block: it says where one lay
    if (!std::ranges::all_of(blocks, [&](const auto& item) { return support->Writes(item->Kind()); }))
        return KindRefused;
    if (!FileExists(path))
        return NoFile;
    if (!MayChange(support->isRaw ? SidecarPathFor(path) : path))
        return CantWrite;
    if (support->isRaw)
        return WriteSidecarList(path, blocks) ? Written : CantWrite;
    return WriteIntoFile(path, blocks, *support, progress);
}

MetadataWriteResult WriteMetadataItem(const QString& path, CMetadataList::Item item)
{
    CMetadataList list;
    list.Add(std::move(item));
    return WriteMetadataListToFile(path, list);
}

MetadataWriteResult WriteTextMetadataItem(const QString& path, const QString& comment)
{
    return WriteMetadataItem(path, std::make_shared<CStringMetadataItem>(MetadataKind::Comment, comment));
}

std::shared_ptr<CMetadataList> CollectMetadataFields(
    const CMetadataList* list, const MetadataChanges& changes, const QString& targetPath)
{
    const auto support = QueryMetadataSupport(targetPath);
    return BuildMetadataList(list, changes, support ? support->Native() : NativeMetadata{false, false, true});
}

} // namespace orv
