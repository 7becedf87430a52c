#include "Common/Catalog/Convert/ImageDatabase.h"

#include "Common/Base/CodePages.h"
#include "Common/Catalog/Convert/ImageDatabaseReader.h"
#include "Common/Catalog/Interfaces/CDBAssetInterface.h"
#include "Common/Catalog/Interfaces/CDBCategoryInterface.h"
#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Interfaces/CDBFileTypeInterface.h"
#include "Common/Catalog/Interfaces/CDBFolderInterface.h"
#include "Common/Catalog/Interfaces/CDBKeywordInterface.h"
#include "Common/Catalog/Records/ClockTime.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/FieldAccess.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"

#include <QRegularExpression>
#include <QStringDecoder>
#include <QTemporaryDir>

#include <map>

using enum CatalogResult;
using namespace Qt::StringLiterals;

namespace {

constexpr int64_t UnknownFileType = 2;

class CImageDatabaseConversion {
public:
    CImageDatabaseConversion(CDBConnection& catalog, CImageDatabaseReader& reader, bool isExtended,
        const std::function<bool(double part)>& progress, ConversionReport& report)
        : m_isExtended(isExtended)
        , m_catalog(catalog)
        , m_reader(reader)
        , m_progress(progress)
        , m_report(report)
        , m_isDone(reader.GetCount())
    {
    }

    CatalogResult TakeDisks()
    {
        for (const auto kind : {CImageDatabaseReader::LocalDisks, CImageDatabaseReader::NetworkDisks})
            for (const int disk : m_reader.GetDisks(kind))
                CATALOG_TRY(TakeDisk(disk, kind == CImageDatabaseReader::NetworkDisks));
        return AddKeywords();
    }

    CatalogResult AddKeywords()
    {
        auto& keywords = *m_catalog.Get<CDBKeywordInterface>();
        for (const auto& [folded, word] : m_keywords) {
            CDBKeywordRec keyword{.NAME = word.name};
            CATALOG_TRY(keywords.AddKeyword(0, keyword));
            CATALOG_TRY(keywords.AddAssetsToKeywords(CDBIDVector{keyword.KW_ID}, word.assetIDs));
        }
        return Success;
    }

    CatalogResult TakeDisc(const QString& label)
    {
        const std::vector<int> discs = m_reader.GetDisks(CImageDatabaseReader::RemovableDisks);
        const auto hasLabel = [&](int disc) {
            constexpr int longest = 7;
            return m_reader.GetFolder(disc).label.compare(label.left(longest) + u" 0000-0000"_s, Qt::CaseInsensitive)
                == 0;
        };
        const auto disc = discs.size() == 1 ? discs.begin() : std::ranges::find_if(discs, hasLabel);
        if (disc == discs.end())
            return CatalogNotFound;
        CDBFolderRootRec root{.NAME = label, .ROOT_TYPE = u"PhotoDisc"_s, .SYS_PATH = label};
        CATALOG_TRY(TakeRoot(*disc, root, label));
        return AddKeywords();
    }

    // The tables name pictures by their paths.
    CatalogResult TakeExtension(const QString& folder)
    {
        CATALOG_TRY(TakeCategories(folder));
        std::map<QString, QString> folders; // by the numbers of their paths
        ForEachRow(folder, "PATHID.DBP", {"PPATHID", "PPATHNAME"}, [&](const QStringList& row) {
            const auto share = m_shares.find(row[1].left(2).toUpper());
            folders[WithoutZeros(row[0])] = share == m_shares.end() ? row[1] : share->second + row[1].mid(2);
        });
        std::map<QString, int64_t> pictures; // by the numbers of their files
        ForEachRow(folder, "FILEID.DBD", {"FFILEID", "FPATHID", "FFILENAME"}, [&](const QStringList& row) {
            const auto place = folders.find(WithoutZeros(row[1]));
            const auto known
                = place == folders.end() ? m_pictures.end() : m_pictures.find((place->second + row[2]).toUpper());
            if (known != m_pictures.end())
                pictures[row[0]] = known->second;
        });
        std::map<int64_t, CDBIDVector> members; // of categories
        ForEachRow(folder, "CATFILE.DB3", {"C1T", "C2T"}, [&](const QStringList& row) {
            const auto category = m_categories.find(row[0].toInt());
            const auto picture = pictures.find(row[1]);
            if (category != m_categories.end() && picture != pictures.end())
                members[category->second].Add(picture->second);
        });
        std::vector<CDBAssetRec> changes;
        for (const auto& [categoryID, assetIDs] : members) {
            CATALOG_TRY(m_catalog.Get<CDBCategoryInterface>()->AddAssetsToCategory(categoryID, assetIDs));
            for (const int64_t id : assetIDs) // the files don't know of it
                changes.push_back(
                    {.ASSET_ID = id, .ORVDBUPOFF = TriState::Yes, .ChangedFields = AssetField::ORVDBUPOFF});
        }

        ForEachRow(folder, "TIMELINE.DBT", {"DFILEID", "DSFLD", "DDATE"}, [&](const QStringList& row) {
            const auto picture = pictures.find(row[0]);
            const auto part = [&](int from, int length) { return row[2].mid(from, length).toInt(); };
            const FileTime date
                = ToFileTime(CalendarTime{part(0, 4), part(4, 2), part(6, 2), part(8, 2), part(11, 2), part(14, 2)});
            if (picture != pictures.end() && row[1] == u"1" && !IsFileTimeEmpty(date))
                changes.push_back(
                    {.ASSET_ID = picture->second, .EXIFDATE = date, .ChangedFields = AssetField::EXIFDATE});
        });
        int32_t missing = 0;
        return m_catalog.Get<CDBAssetInterface>()->UpdateAssets(changes, false, false, missing);
    }

private:
    CatalogResult TakeDisk(int disk, bool isNetwork)
    {
        const CImageDatabaseReader::Folder& entry = m_reader.GetFolder(disk);
        const QString letter = (entry.path.isEmpty() ? entry.name : entry.path).section(u'\\', 0, 0);
        const QString name = isNetwork ? uR"(\\)"_s + entry.name : letter;
        if (isNetwork)
            m_shares[letter.toUpper()] = name;
        CDBFolderRootRec root{.NAME = name,
            .DISC_ID = u"%1"_s.arg(entry.serial, 8, 16, QChar(u'0')).toUpper(),
            .ROOT_TYPE = isNetwork ? u"Remote"_s : u"Local"_s,
            .SYS_PATH = name};
        return TakeRoot(disk, root, name);
    }

    CatalogResult TakeRoot(int disk, CDBFolderRootRec& root, const QString& name)
    {
        int64_t topID = 0;
        CATALOG_TRY(m_catalog.Get<CDBFolderInterface>()->AddFolderRoot(root, topID));

        struct Place {
            int folder;
            int64_t folderID;
            QString path;
        };
        for (std::vector<Place> waiting{{disk, topID, name}}; !waiting.empty();) {
            const Place place = waiting.back();
            waiting.pop_back();
            if (std::exchange(m_isDone[static_cast<size_t>(place.folder)], 1))
                continue; // a damaged tree may lead in circles
            for (const int child : m_reader.GetChildren(place.folder)) {
                const QString childName = m_reader.GetFolder(child).name;
                bool added = false;
                int64_t childID = 0;
                if (childName.isEmpty() || childName.contains(u'\\'))
                    continue;
                CATALOG_TRY(m_catalog.Get<CDBFolderInterface>()->GetChildFolderID(
                    root.FOLD_RT_ID, place.folderID, childName, MissingFolders::AreAdded, added, childID));
                waiting.push_back({child, childID, place.path + u'\\' + childName});
            }
            CATALOG_TRY(TakeItems(place.folder, root.FOLD_RT_ID, place.folderID, place.path));
            if (!m_progress(double(++m_count) / double(m_isDone.size())))
                return Cancelled;
        }
        return Success;
    }

    // Folders have theirs among those of their parent, which are there already.
    CatalogResult TakeItems(int folder, int64_t rootID, int64_t folderID, const QString& path)
    {
        const auto items = m_reader.ReadItems(folder);
        if (!items) {
            ++m_report.leftOut;
            return Success;
        }
        std::vector<CDBAssetRec> records;
        std::vector<const CImageDatabaseReader::Item*> sources;
        for (const auto& item : *items) {
            QStringList levels = item.name.split(u'\\', Qt::SkipEmptyParts); // discs have all their files in one list
            if (levels.isEmpty() || item.name.contains(u':') || levels.contains(u"..")) // which would lead elsewhere
                continue;
            const QString name = levels.takeLast();
            int64_t place = folderID;
            for (const QString& level : levels) {
                bool added = false;
                CATALOG_TRY(m_catalog.Get<CDBFolderInterface>()->GetChildFolderID(
                    rootID, place, level, MissingFolders::AreAdded, added, place));
            }
            using namespace AssetField;
            CDBAssetRec record{.FILE_TP_ID = FindFileType(name),
                .FOLDER_ID = place,
                .SIZE = item.size,
                .SORT_ORDER = item.place,
                .WIDTH = item.width,
                .HEIGHT = item.height,
                .BPP = item.bitsPerPixel,
                .NUM_PAGES = item.pages,
                .ORVDBUPOFF = ToTriState(!(item.caption + item.notes + item.author + item.keywords).isEmpty()),
                .ORVDATE = m_isExtended ? ToClockTime(item.date) : item.date,
                .NAME = name,
                .CAPTION = item.caption,
                .AUTHOR = item.author,
                .NOTES = item.notes};
            record.OnlyWhenAdded = SIZE | WIDTH | HEIGHT | BPP | NUM_PAGES | ORVDBUPOFF;
            record.ChangedFields = record.OnlyWhenAdded | SORT_ORDER | ORVDATE | CAPTION | AUTHOR | NOTES;
            records.push_back(std::move(record));
            sources.push_back(&item);
        }
        int32_t missing = 0;
        CATALOG_TRY(m_catalog.Get<CDBAssetInterface>()->UpdateAssets(records, true, false, missing));
        for (size_t i = 0; i < records.size(); ++i) {
            m_pictures[(path + u'\\' + sources[i]->name).toUpper()] = records[i].ASSET_ID;
            static const QRegularExpression s_blanks(u"[ \t\r\n]+"_s), s_end(u"_+$"_s);
            for (QString word : sources[i]->keywords.split(s_blanks, Qt::SkipEmptyParts))
                if (word.replace(u';', u'_').replace(u',', u'_').remove(s_end); !word.isEmpty())
                    m_keywords.try_emplace(word.toCaseFolded(), Word{word, {}})
                        .first->second.assetIDs.Add(records[i].ASSET_ID);
        }
        return Success;
    }

    int64_t FindFileType(const QString& name)
    {
        const QString extension = orv::GetExtension(name).toUpper();
        const auto [known, isNew] = m_fileTypes.try_emplace(extension, UnknownFileType);
        CollectionClass<CDBFileTypeRec> types;
        if (isNew && !extension.isEmpty()
            && Succeeded(m_catalog.Get<CDBFileTypeInterface>()->GetFileTypeList(extension, types))
            && types.GetCount() > 0)
            known->second = types.GetAt(0).FILE_TP_ID;
        return known->second;
    }

    // "000000012000000034000000000…": the one with the number 34 in that with 12.
    CatalogResult TakeCategories(const QString& folder)
    {
        constexpr int digits = 9, mostLevels = 24;
        auto& categories = *m_catalog.Get<CDBCategoryInterface>();
        std::map<QString, QString> names;
        ForEachRow(folder, "CATID.DB1", {"CCATID", "CCATNAME"},
            [&](const QStringList& row) { names[WithoutZeros(row[0])] = row[1]; });
        std::vector<std::pair<QStringList, int>> rows;
        ForEachRow(folder, "CATPATH.DB2", {"CCATCOMP", "CCATPID"}, [&](const QStringList& row) {
            QStringList levels;
            for (int i = 0; i < mostLevels; ++i)
                if (const QString level = WithoutZeros(row[0].mid(i * digits, digits)); !level.isEmpty())
                    levels << level;
                else
                    break;
            if (!levels.isEmpty())
                rows.emplace_back(levels, row[1].toInt());
        });
        if (rows.empty())
            return Success;
        CDBCategoryRootRec root{.NAME = u"Mirell 5.x"_s};
        std::map<QStringList, int64_t> added;
        CATALOG_TRY(categories.AddCategoryRoot(root, true, added[{}]));
        std::ranges::stable_sort(rows, {}, [](const auto& row) { return row.first.size(); }); // parents first
        for (const auto& [levels, number] : rows) {
            const auto parent = added.find(levels.first(levels.size() - 1));
            const auto name = names.find(levels.last());
            if (parent == added.end() || name == names.end()) {
                ++m_report.leftOut;
                continue;
            }
            CDBCategoryRec category{.CAT_ROOTID = root.CAT_ROOTID, .NAME = name->second};
            CATALOG_TRY(categories.AddCategory(parent->second, category));
            m_categories[number] = added[levels] = category.CAT_ID;
        }
        return Success;
    }

    static QString WithoutZeros(const QString& number)
    {
        static const QRegularExpression s_zeros(u"^0+"_s);
        return QString(number).remove(s_zeros);
    }

    // The engine knows tables by their extension.
    void ForEachRow(const QString& folder, const char* table, const std::vector<const char*>& columns,
        const std::function<void(const QStringList& row)>& take)
    {
        const QTemporaryDir place;
        const QString name = orv::ReplaceFileExtension(QString::fromLatin1(table), {});
        xbase::Code4 engine;
        const auto rows
            = orv::CreateLink(orv::PathCombine(folder, QString::fromLatin1(table)), place.filePath(name + u".dbf"_s))
            ? OpenOldTable(engine, place.path(), name.toLatin1())
            : nullptr;
        std::vector<xbase::Field4*> fields;
        for (const char* column : columns)
            fields.push_back(rows ? rows->field(column) : nullptr);
        if (std::ranges::find(fields, nullptr) != fields.end()) {
            m_report.lostTables << QString::fromLatin1(table);
            return;
        }
        QStringDecoder decoder(orv::GetCodePages().windows, QStringDecoder::Flag::Stateless);
        for (int status = rows->top(); status == xbase::Done; status = rows->skip()) {
            QStringList row;
            for (xbase::Field4* field : fields)
                row << QString(decoder(QByteArrayView(field->ptr(), static_cast<qsizetype>(field->len())))).trimmed();
            if (!rows->deleted())
                take(row);
        }
    }

    struct Word {
        QString name; // as it was first written
        CDBIDVector assetIDs;
    };

    const bool m_isExtended; // that version kept the pictures' dates in UTC
    CDBConnection& m_catalog;
    CImageDatabaseReader& m_reader;
    const std::function<bool(double part)>& m_progress;
    ConversionReport& m_report;

    std::vector<char> m_isDone; // by folder
    size_t m_count = 0;
    std::map<QString, int64_t> m_fileTypes, m_pictures; // by extension; by path, in capitals
    std::map<QString, QString> m_shares;                // by the letters that they had
    std::map<QString, Word> m_keywords;                 // letter case doesn't count
    std::map<int, int64_t> m_categories;                // by the number that pictures have
};

} // namespace

bool IsImageDatabase(const QString& path)
{
    return orv::PathHasExtension(path, u"ddf"_s) && CImageDatabaseReader().Open(path);
}

static CatalogResult Convert(const QString& path, const QString& target,
    const std::function<bool(double part)>& progress, ConversionReport& report,
    const std::function<CatalogResult(CImageDatabaseConversion&)>& take)
{
    report = {};
    CImageDatabaseReader reader;
    if (!reader.Open(path))
        return CatalogNotFound;
    CDBConnection catalog;
    CATALOG_TRY(catalog.CreateCatalog(target, true, false));
    const CDBConnectionCore::NotificationHold hold(catalog.Core());
    const QString extension = orv::PathCombine(orv::GetParentPath(path), u"ExtendedDB"_s);
    const bool isExtended = orv::IsFolder(extension);
    CImageDatabaseConversion conversion(catalog, reader, isExtended, progress, report);
    CATALOG_TRY(take(conversion));
    if (isExtended)
        CATALOG_TRY(conversion.TakeExtension(extension));
    return catalog.Disconnect();
}

CatalogResult ConvertImageDatabase(const QString& path, const QString& target,
    const std::function<bool(double part)>& progress, ConversionReport& report)
{
    return Convert(path, target, progress, report, [](auto& conversion) { return conversion.TakeDisks(); });
}

CatalogResult ConvertDiscDatabase(const QString& path, const QString& label, const QString& target,
    const std::function<bool(double part)>& progress, ConversionReport& report)
{
    return Convert(path, target, progress, report, [&](auto& conversion) { return conversion.TakeDisc(label); });
}
