#include "Products/Mirell/Burn/Burning/BurnPlan.h"

#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/Files.h"

#include <QSet>

void BurnPlan::Add(const QString& path, const QString& target, uint64_t size)
{
    constexpr uint64_t BlockSize = 2048, EntrySize = 512; // in two directories, with a checksum
    files.push_back({path, target, size});
    bytes += (size + BlockSize - 1) / BlockSize * BlockSize + EntrySize;
}

BurnPlan MakeBurnPlan(const BurnFolder& root, Companions companions, const std::stop_token& quit)
{
    constexpr uint64_t FixedPart = 1 << 20;
    BurnPlan plan{.bytes = FixedPart};
    QSet<QString> targets; // in lower case
    root.ForEachFile([&](const BurnFile&, const QString& path) { targets.insert(path.toLower()); });
    root.ForEachFile([&](const BurnFile& file, const QString& target) {
        if (quit.stop_requested())
            return;
        const QString path = file.entry->GetPath();
        const auto info = orv::GetFileInfo(path);
        if (!info || info->kind != orv::FileKind::File) {
            plan.missing << path;
            return;
        }
        plan.Add(path, target, info->size);
        if (const int64_t id = file.entry->GetAssetID(LoadMode::Catalog); id != 0)
            plan.known.push_back({id, target});
        if (companions == Companions::StayHere || file.entry->IsXmpFile())
            return;
        for (const RelatedPath& related : FindRelatedPaths(path)) {
            const QString place = GetRelatedNewPath(related, path, u'/' + target).mid(1);
            const auto size = orv::GetFileInfo(related.path);
            if (place.isEmpty() || !size || targets.contains(place.toLower()))
                continue;
            targets.insert(place.toLower());
            plan.Add(related.path, place, size->size);
        }
    });
    const std::function<void(const BurnFolder&, const QString&)> addFolders
        = [&](const BurnFolder& folder, const QString& above) {
              for (const BurnFolder& each : folder.folders) {
                  plan.folders << above + each.name;
                  addFolders(each, above + each.name + u'/');
              }
          };
    addFolders(root, {});
    return plan;
}
