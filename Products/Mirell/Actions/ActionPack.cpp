#include "Products/Mirell/Actions/ActionPack.h"

#include "Common/Archives/CZipReader.h"
#include "Common/Archives/CZipWriter.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Actions/CActionCategoryManager.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr uint64_t s_mostActionBytes = 2ull << 30, s_mostCategoriesBytes = 16 << 20;
const QString s_categoriesName = u"Export.json"_s;

// By the GUIDs of the pack. What was read first stays.
QHash<QString, QString> ReadCategories(const CZipReader& zip)
{
    QHash<QString, QString> categories;
    for (const CZipReader::Member& member : zip.GetMembers())
        if (!member.isLink && PathHasExtension(member.name, u"json"_s))
            if (const auto document = zip.Read(member, s_mostCategoriesBytes)) {
                QHash<QString, QString> own = CActionCategoryManager::ReadPackageCategories(*document);
                own.insert(categories);
                categories = std::move(own);
            }
    return categories;
}

} // namespace

Result<ActionPackImport> ImportActionPack(CActionScriptManager& actions, const QString& path,
    const std::optional<QString>& category, const Progress& progress)
{
    CZipReader zip;
    if (const Result<> opened = zip.Open(path); !opened)
        return tl::unexpected(opened.error());
    const QHash<QString, QString> packed = category ? QHash<QString, QString>() : ReadCategories(zip);
    ActionPackImport result;
    QHash<QString, QString> filed;
    const auto count = int(zip.GetMembers().size());
    for (int done = 0; const CZipReader::Member& member : zip.GetMembers()) {
        if (progress && !progress(done++, count)) {
            for (const QString& guid : result.added)
                (void)actions.Remove(guid);
            return Failure("cancelled", ECANCELED);
        }
        if (member.isLink || !PathHasExtension(member.name, ActionFileExtension.toString()))
            continue;
        const Result<QByteArray> file = zip.Read(member, s_mostActionBytes);
        Result<CActionScriptManager::Imported> imported = Failure("unread");
        if (file)
            imported = actions.ImportActionFile(*file, member.name);
        else
            imported = Failure(file.error().message, ActionFileDamaged);
        if (!imported) {
            result.failed << u"“%1”: %2"_s.arg(
                ReplaceFileExtension(member.name, {}), DescribeActionFileFailure(imported.error()));
        } else if (imported->outcome == CActionScriptManager::Import::IsThere) {
            ++result.skipped;
        } else {
            result.added << imported->guid;
            if (const QString name = category ? *category : packed.value(imported->sourceGuid); !name.isEmpty())
                filed[imported->guid] = name;
        }
    }
    if (const Result<> written = actions.Categories().MoveActions(filed); !filed.isEmpty() && !written)
        result.categoriesProblem = DescribeActionFileFailure(written.error());
    return result;
}

Result<QStringList> ExportActionPack(CActionScriptManager& actions, const QStringList& guids, const QString& path,
    PackCategories categories, const Progress& progress)
{
    CZipWriter zip;
    QStringList missing, packed, names;
    for (const QString& guid : guids) {
        const ActionPtr action = actions.Find(guid);
        if (!action)
            continue;
        if (!FileExists(action->path)) {
            missing << action->GetName();
            continue;
        }
        QString name = GetFileNamePart(action->path); // those of the two folders may be called the same
        for (int number = 1; names.contains(name, Qt::CaseInsensitive); ++number)
            name = AppendExtension(
                u"%1(%2)"_s.arg(action->GetName(), QString::number(number)), ActionFileExtension.toString());
        names << name;
        packed << guid;
        zip.AddFile(name, action->path);
    }
    if (packed.isEmpty())
        return Failure("none of the actions is there", ENOENT);
    if (categories == PackCategories::With)
        zip.Add(s_categoriesName, actions.Categories().ExportCategories(packed));
    const auto isCancelled = [&progress] { return progress && !progress(0, 1); };
    if (const Result<> written = zip.Write(path, IfThere::Fail, isCancelled); !written)
        return tl::unexpected(written.error());
    return missing;
}
