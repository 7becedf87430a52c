#include "Products/Mirell/Burn/Burning/BurnPlan.h"

#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"

#include <QCryptographicHash>
#include <QSet>

#include <map>

uint64_t BurnPlan::GetBytes(uint64_t size)
{
    constexpr uint64_t BlockSize = 2048, EntrySize = 512; // in two directories, with a checksum
    return (size + BlockSize - 1) / BlockSize * BlockSize + EntrySize;
}

void BurnPlan::Add(const File& file)
{
    files.push_back(file);
    bytes += GetBytes(file.size);
}

namespace {

// "Rome/[Originals]/a.jpg" of the shot "Rome/a" becomes "Rome/[Originals]/a_2.jpg".
QString AddNumber(const BurnPlan::File& file, int number)
{
    const qsizetype stem = file.shot.size() - file.shot.lastIndexOf(u'/') - 1;
    QString target = file.target;
    return target.insert(target.lastIndexOf(u'/') + 1 + stem, u'_' + QString::number(number));
}

} // namespace

BurnPlan MakeBurnPlan(const BurnFolder& root, Companions companions, const std::stop_token& quit)
{
    constexpr uint64_t FixedPart = 1 << 20;
    BurnPlan plan{.bytes = FixedPart};
    QHash<QString, QString> taken; // by which file, by the target in lower case
    root.ForEachFile(
        [&](const BurnFile& file, const QString& target) { taken.insert(target.toLower(), file.entry->GetPath()); });
    QHash<QString, int64_t> known;
    const CCatalogAnswers answers;
    std::map<std::pair<QString, QString>, std::vector<BurnPlan::File>> shots; // by their names on the disc and here
    root.ForEachFile([&](const BurnFile& file, const QString& target) {
        if (quit.stop_requested())
            return;
        const QString path = file.entry->GetPath();
        const auto info = orv::GetFileInfo(path);
        if (!info || info->kind != orv::FileKind::File) {
            plan.missing << path;
            return;
        }
        const QString name = orv::ReplaceFileExtension(target, {});
        std::vector<BurnPlan::File>& files = shots[{name.toLower(), orv::ReplaceFileExtension(path, {})}];
        files.push_back({path, target, info->size, name});
        if (const int64_t id = plan.isCatalogRead ? file.entry->GetAssetID(LoadMode::Catalog) : 0; id != 0)
            known.insert(path, id);
        plan.isCatalogRead = answers.AreComplete();
        if (companions == Companions::StayHere || file.entry->IsXmpFile())
            return;
        for (const RelatedPath& related : FindRelatedPaths(path)) {
            const QString place = GetRelatedNewPath(related, path, u'/' + target).mid(1);
            const auto size = orv::GetFileInfo(related.path);
            const auto isThere
                = [&](const BurnPlan::File& each) { return each.target.compare(place, Qt::CaseInsensitive) == 0; };
            if (!place.isEmpty() && size && taken.value(place.toLower()) != related.path
                && std::ranges::none_of(files, isThere))
                files.push_back({related.path, place, size->size, name, true});
        }
    });

    for (const auto& [names, files] : shots)
        for (const BurnPlan::File& file : files)
            if (QString& path = taken[file.target.toLower()]; path.isEmpty())
                path = file.path;
    const auto isOfAnother = [&](const QString& target, const QString& path, Qt::CaseSensitivity sensitivity) {
        return taken.value(target.toLower(), path).compare(path, sensitivity) != 0;
    };

    // Of two pictures whose sidecars would have one name, one gets a number, with all that belongs to it.
    for (auto& [names, files] : shots) {
        const auto targetOf = [](const BurnPlan::File& file, int number) {
            return number == 1 ? file.target : AddNumber(file, number);
        };
        int number = 1;
        while (std::ranges::any_of(files, [&](const BurnPlan::File& file) {
            const QString name = targetOf(file, number);
            return isOfAnother(name, file.path, Qt::CaseSensitive)
                || (IsRawFileName(file.path) // without a sidecar it would be described by the other's
                    && isOfAnother(SidecarPathFor(name), SidecarPathFor(file.path), Qt::CaseInsensitive));
        }))
            ++number;
        for (BurnPlan::File& file : files) {
            file.target = targetOf(file, number);
            if (number > 1)
                file.shot += u'_' + QString::number(number);
            taken.insert(file.target.toLower(), file.path);
            plan.Add(file);
            if (!file.isCompanion && known.contains(file.path))
                plan.known.push_back({known[file.path], file.target});
        }
    }
    const std::function<void(const BurnFolder&, const QString&)> addFolders
        = [&](const BurnFolder& folder, const QString& above) {
              for (const BurnFolder& each : folder.folders) {
                  plan.folders << above + each.name;
                  for (const QString& path : each.unread)
                      plan.missing << path;
                  addFolders(each, above + each.name + u'/');
              }
          };
    addFolders(root, {});
    return plan;
}

namespace {

bool HasContents(const QString& path, const QByteArray& md5)
{
    const auto file = md5.isEmpty() ? nullptr : orv::OpenFile(path).value_or(nullptr);
    QCryptographicHash hash(QCryptographicHash::Md5);
    return file && hash.addData(file.get()) && hash.result().toHex() == md5;
}

} // namespace

BurnedBefore RespectEarlierSessions(BurnPlan& plan, const std::vector<DiscEntry>& there, const std::stop_token& quit)
{
    QHash<QString, QByteArray> taken; // in lower case: other systems see no difference
    for (const DiscEntry& entry : there)
        taken.insert(entry.path.toLower(), entry.md5);
    QSet<QString> planned;
    std::map<QString, std::vector<BurnPlan::File*>> shots;
    for (BurnPlan::File& file : plan.files) {
        planned.insert(file.target.toLower());
        shots[file.shot.toLower()].push_back(&file);
    }

    QHash<QString, QString> renamed;
    QSet<QString> written;
    for (const auto& [shot, files] : shots) {
        bool isTaken = false, isSamePicture = true;
        for (const BurnPlan::File* const file : files) {
            if (quit.stop_requested())
                return {};
            const auto other = taken.constFind(file->target.toLower());
            const bool isSame = other != taken.constEnd() && HasContents(file->path, *other);
            if (isSame)
                written.insert(file->target);
            isTaken |= other != taken.constEnd() && !isSame;
            isSamePicture &= isSame || file->isCompanion;
        }
        for (int number = 2; isTaken && !isSamePicture; ++number) {
            isTaken = std::ranges::any_of(files, [&](const BurnPlan::File* file) {
                const QString target = AddNumber(*file, number).toLower();
                return taken.contains(target) || planned.contains(target);
            });
            for (BurnPlan::File* const file : isTaken ? std::vector<BurnPlan::File*>() : files) {
                const QString old = std::exchange(file->target, AddNumber(*file, number));
                written.remove(old);
                renamed.insert(old, file->target);
                planned.insert(file->target.toLower());
            }
        }
    }
    for (DiscPlace& place : plan.known)
        place.path = renamed.value(place.path, place.path);
    std::erase_if(plan.files, [&](const BurnPlan::File& file) {
        const bool isThere = written.contains(file.target);
        plan.bytes -= isThere ? BurnPlan::GetBytes(file.size) : 0;
        return isThere;
    });
    return {int(renamed.size()), int(written.size())};
}
