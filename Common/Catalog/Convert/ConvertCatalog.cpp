#include "Common/Catalog/Convert/ConvertCatalog.h"

#include "Common/Base/CodePages.h"
#include "Common/Catalog/Convert/OldWhiteBalance.h"
#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CatalogRepair.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/DefaultFields.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"
#include "Common/Metadata/Fields.h"

#include <QStringDecoder>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <set>
#include <unordered_set>

using enum CatalogResult;
using namespace Qt::StringLiterals;

namespace {

constexpr size_t RowsAtOnce = 1000;
constexpr int64_t OldImageTypeField = 14, OldImageTypeList = 2;

bool IsSubTable(std::string_view name)
{
    return std::ranges::find(SubTableNames, name) != std::end(SubTableNames);
}

bool IsText(const xbase::Field4& field)
{
    return field.type() == 'C' || field.type() == 'M';
}

class CConversion {
public:
    CConversion(const OldFormat& format, const QString& source, CDBConnectionCore& core,
        const std::function<bool(double part)>& progress, ConversionReport& report)
        : m_format(format)
        , m_version(format.hasNestedSets ? OldTable::Always : format.minor)
        , m_hasFirstDevelopTexts(format.minor == 3 && !source.contains(u"/81/"_s)) // that program didn't develop
        , m_source(source)
        , m_core(core)
        , m_tables(core.Tables())
        , m_progress(progress)
        , m_report(report)
    {
    }

    CatalogResult Run()
    {
        CATALOG_TRY(MapLists());
        for (const OldTable& table : GetOldTables()) {
            if (m_version >= table.since)
                CATALOG_TRY(TakeTable(table));
            m_done += 1.0 / double(GetOldTables().size());
        }
        CATALOG_TRY(DropHomeless());
        CATALOG_TRY(DropLooseRows(m_core, m_report.leftOut));
        CATALOG_TRY(MakeKeywords());
        CATALOG_TRY(FinishAssets());
        return m_progress(1) ? Success : Cancelled;
    }

private:
    struct Column {
        xbase::Field4 *from, *to;
    };

    CDBTableBase& Find(std::string_view name) const
    {
        const auto all = m_tables.GetAllTables();
        return **std::ranges::find(all, name, &CDBTableBase::Name);
    }

    // --- Rows

    CatalogResult TakeTable(const OldTable& table)
    {
        const auto old
            = OpenOldTable(m_oldEngine, m_source, m_format.hasNestedSets && table.oldName ? table.oldName : table.name);
        CDBTableBase& target = Find(table.name);
        const xbase::Field4* const id = old ? old->field(target.IDColumn()) : nullptr;
        const xbase::Field4* const key = id && target.Name() == "DateInfo" ? old->field("DATEINFDTE") : id;
        if (!key) {
            if (table.whenLost != OldTable::Loss::IsHarmless)
                m_report.lostTables << QString::fromUtf8(table.name) + u".dbf"_s;
            return table.whenLost == OldTable::Loss::Fails ? TableMissing : Success;
        }
        xbase::Data4& rows = target.Data();
        const std::vector<Column> columns = PairColumns(*old, target);
        if (m_format.hasNestedSets)
            FindParents(*old);

        CATALOG_TRY(target.DeleteAllRecords());
        const bool givesIDs = rows.hasAutoIncrement();
        rows.detachAutoIncrement();
        if (old->field("TS"))
            rows.detachAutoTimestamp();
        int64_t lastID = 0;
        std::unordered_set<std::string> seen;
        std::vector<uint32_t> waiting;
        const auto store = [&] {
            const int status = rows.appendRows(waiting.size(), [&](size_t i) {
                old->go(waiting[i]);
                for (const Column& column : columns)
                    CopyValue(*column.from, *column.to);
                Adapt(target, *old);
            });
            waiting.clear();
            return status == xbase::Done ? m_progress(m_done) ? Success : Cancelled : m_core.CheckKitError();
        };
        const uint32_t count = old->recCount();
        for (uint32_t i = 1; i <= count; ++i) {
            const uint32_t row = key == id ? i : count + 1 - i; // of two descriptions of a day the later one counts
            if (old->go(row) != xbase::Done || (!old->deleted() && !seen.emplace(key->ptr(), key->len()).second)) {
                ++m_report.leftOut;
                continue;
            }
            if (old->deleted() || !IsWanted(target, *old))
                continue;
            lastID = std::max(lastID, id->asLong());
            waiting.push_back(row);
            if (waiting.size() == RowsAtOnce)
                CATALOG_TRY(store());
        }
        if (!waiting.empty())
            CATALOG_TRY(store());
        rows.attachAutoValues();
        rows.unlock();
        return !givesIDs || rows.autoIncrementNext(double(lastID + 1)) == xbase::Done ? Success
                                                                                      : m_core.CheckKitError();
    }

    std::vector<Column> PairColumns(xbase::Data4& old, CDBTableBase& target)
    {
        xbase::Data4& rows = target.Data();
        std::string leftOut; // read from the files again, in another form
        if (m_version <= 11)
            static_cast<void>(
                m_tables.Get<CDBFieldSetFieldTable>().GetColumnNameByClientID(MDSF_EXIF_STOREDMAKERNOTE, leftOut));
        // The columns of metadata fields have the fields' numbers in their names, which have changed. Their order
        // hasn't.
        const auto isFixed
            = [](const xbase::Field4& field) { return field.name() == "ASSET_ID" || field.name() == "TS"; };
        std::vector<Column> columns;
        for (int i = 0, next = 0; i < rows.fieldCount(); ++i) {
            xbase::Field4* const to = rows.field(i);
            xbase::Field4* from = nullptr;
            if (IsSubTable(target.Name()) && !isFixed(*to)) {
                while (next < old.fieldCount() && isFixed(*old.field(next)))
                    ++next;
                from = next < old.fieldCount() ? old.field(next++) : nullptr;
            } else {
                const bool isMoved = m_format.hasNestedSets && target.Name() == "Asset";
                const char* const oldName = isMoved ? GetNestedAssetColumn(to->name()) : nullptr;
                from = old.field(oldName ? std::string_view(oldName) : to->name());
            }
            if (from && to->name() != leftOut)
                columns.push_back({from, to});
            if (from && target.Name() == "Asset")
                m_assetColumns.insert(to->name());
        }
        return columns;
    }

    void CopyValue(xbase::Field4& from, xbase::Field4& to)
    {
        if (IsText(from) && IsText(to)) {
            const std::string_view text = from.type() == 'M' ? from.memo() : TrimBlanks(from.memo());
            if (m_format.texts == OldFormat::Texts::Utf8)
                to.memoAssign(text);
            else
                WriteText(to, m_decoder(QByteArrayView(text.data(), static_cast<qsizetype>(text.size()))));
        } else if (to.type() == 'I' && from.len() == 1) { // "T", "F", or empty: not known
            to.assignLong(*from.ptr() == 'T' ? 1 : *from.ptr() == 'F' ? -1 : 0);
        } else {
            to.assignField(from);
        }
    }

    // --- What the formats mean

    // Of the ones that the old table has; those that are there but mean nothing here aren't missed.
    bool IsWanted(const CDBTableBase& target, xbase::Data4& old)
    {
        const std::string& table = target.Name();
        if (table == "FolderRoot" && m_format.hasNestedSets) { // discs had no identity yet
            const QString type = ReadText(*old.field("ROOT_TYPE"));
            return type != u"CD/DVD" && type != u"Removable";
        }
        if (table == "LookupListItem" && m_format.hasNestedSets) // what it begins with meant something else
            return old.field("LUL_ID")->asLong() >= OldImageTypeList;
        if (table == "Thumb1" && m_format.fieldIDs == OldFormat::FieldIDs::Others)
            return IsOnPhotoDisc(old.field("ASSET_ID")->asLong()); // others are made anew, and better
        return true;
    }

    bool IsOnPhotoDisc(int64_t assetID)
    {
        int64_t folderID = 0;
        CDBFolderRec folder;
        CDBFolderRootRec root;
        return Succeeded(m_tables.Get<CDBAssetTable>().GetAssetFolderID(assetID, folderID))
            && Succeeded(m_tables.Get<CDBFolderTable>().GetRecord(folderID, folder))
            && Succeeded(m_tables.Get<CDBFolderRootTable>().GetRecord(folder.FOLD_RT_ID, root))
            && root.ROOT_TYPE == u"PhotoDisc";
    }

    // The last word on a new row, whose columns have their old values.
    void Adapt(CDBTableBase& target, xbase::Data4& old)
    {
        xbase::Data4& row = target.Data();
        const std::string& table = target.Name();
        if (table == "FolderRoot") {
            const CDBFolderRootRec root{.NAME = ReadText(*row.field("NAME")),
                .DISC_ID = ReadText(*row.field("DISC_ID")),
                .ROOT_TYPE = ReadText(*row.field("ROOT_TYPE"))};
            WriteText(*row.field("DB_RT_PATH"), root.GetDBRootPath());
        } else if (table == "CategoryRoot" || table == "Collection") {
            xbase::Field4& icon = *row.field("ICON_ID");
            if (m_format.hasNestedSets && table == "CategoryRoot")
                icon.assignLong(FindRootIcon(row.field("CAT_ROOTID")->asLong()));
            if (icon.asInt() > 0 && icon.asInt() < OldFormat::FirstIcon)
                icon.assignLong(icon.asInt() + m_format.iconOffset);
            else if (icon.asInt() <= 0 && table == "Collection")
                icon.assignLong(GetCollectionIcon(row.field("ATTRIBS")->asInt()));
        } else if (table == "LookupListItem") {
            xbase::Field4& list = *row.field("LUL_ID");
            if (const auto here = m_lists.find(list.asLong()); here != m_lists.end())
                list.assignLong(here->second);
        } else if (table == "LookupValueItem") {
            xbase::Field4& field = *row.field("FLD_SET_ID");
            if (m_format.fieldIDs == OldFormat::FieldIDs::TwoLessFrom234 && field.asLong() >= 234)
                field.assignLong(field.asLong() + 2);
            row.field("FSF_LLI_CB")->assign(PairKey(field.asLong(), row.field("LLITEM_ID")->asLong(), 17));
        } else if (m_format.hasNestedSets && (table == "Folder" || table == "Category")) {
            const auto parent = m_parents.find(old.recNo());
            row.field("PRNT_ID")->assignLong(parent == m_parents.end() ? 0 : parent->second);
        }
    }

    // The first category of a root had the icon of both.
    int FindRootIcon(int64_t rootID)
    {
        const auto categories = OpenOldTable(m_oldEngine, m_source, "Category");
        const xbase::Field4* const root = categories ? categories->field("CAT_ROOTID") : nullptr;
        const xbase::Field4* const icon = categories ? categories->field("ICON_ID") : nullptr;
        for (int status = root && icon ? categories->top() : -1; status == xbase::Done; status = categories->skip())
            if (!categories->deleted() && root->asLong() == rootID)
                return icon->asInt();
        return 0;
    }

    // The fields of a new catalog have their lists: the values of the old one go into these.
    CatalogResult MapLists()
    {
        if (m_format.hasNestedSets)
            m_lists[OldImageTypeList] = m_tables.Get<CDBAssetTable>().GetImageTypeList();
        const auto old = OpenOldTable(m_oldEngine, m_source, "LookupList");
        if (m_format.hasNestedSets || !old || !old->field("LUL_ID") || !old->field("NAME"))
            return Success;
        for (int status = old->top(); status == xbase::Done; status = old->skip()) {
            CDBLookupListRec list;
            const CatalogResult found
                = m_tables.Get<CDBLookupListTable>().FindRecordByName(ReadText(*old->field("NAME")), list);
            CATALOG_TRY(IgnoreNotFound(found));
            if (Succeeded(found) && !old->deleted())
                m_lists[old->field("LUL_ID")->asLong()] = list.LUL_ID;
        }
        return Success;
    }

    static int GetCollectionIcon(int attributes)
    {
        return attributes & CollectionAttribute::Smart ? 18335 : attributes & CollectionAttribute::Set ? 18336 : 18334;
    }

    // Folders and categories are numbered by a walk around their tree, on the way down and on the way up again.
    void FindParents(xbase::Data4& old)
    {
        m_parents.clear();
        const bool isFolders = old.field("FOLDER_ID") != nullptr;
        xbase::Field4* const root = old.field(isFolders ? "FOLD_RT_ID" : "CAT_ROOTID");
        xbase::Field4* const id = old.field(isFolders ? "FOLDER_ID" : "CAT_ID");
        if (!root || !id || !old.field("LEFT_WALK") || !old.field("RIGHT_WALK"))
            return;
        struct Node {
            int64_t root, down, up, id;
            uint32_t row;
        };
        std::vector<Node> nodes, above;
        for (int status = old.top(); status == xbase::Done; status = old.skip())
            if (!old.deleted())
                nodes.push_back({root->asLong(), old.field("LEFT_WALK")->asLong(), old.field("RIGHT_WALK")->asLong(),
                    id->asLong(), old.recNo()});
        std::ranges::sort(nodes, {}, [](const Node& node) { return std::pair(node.root, node.down); });
        for (const Node& node : nodes) {
            while (!above.empty() && (above.back().root != node.root || above.back().up < node.up))
                above.pop_back();
            // A folder that isn't a top one has lost its parent: it goes with what is in it.
            m_parents[node.row] = !above.empty() ? above.back().id : isFolders && node.down > 1 ? INT32_MAX : 0;
            above.push_back(node);
        }
    }

    // --- When all rows are there

    CatalogResult Drop(CDBTableBase& table, const std::function<bool(xbase::Data4& row)>& test, bool& dropped)
    {
        return ChangeAllRows(m_core, table, [&](xbase::Data4& row) {
            if (!test(row) || row.deleteRec() != xbase::Done)
                return false;
            ++m_report.leftOut;
            return dropped = true;
        });
    }

    CatalogResult DropHomeless()
    {
        auto& folders = m_tables.Get<CDBFolderTable>();
        auto& roots = m_tables.Get<CDBFolderRootTable>();
        for (bool again = true; std::exchange(again, false);)
            CATALOG_TRY(Drop(
                folders,
                [&](xbase::Data4& row) {
                    return LeadsNowhere(row, "PRNT_ID", folders) || LeadsNowhere(row, "FOLD_RT_ID", roots);
                },
                again));
        bool dropped = false;
        return Drop(
            m_tables.Get<CDBAssetTable>(), [&](xbase::Data4& row) { return LeadsNowhere(row, "FOLDER_ID", folders); },
            dropped);
    }

    // Today's program finds more in the files of these.
    CatalogResult FindMakers(xbase::IdSet& assetIDs)
    {
        auto& fields = m_tables.Get<CDBFieldSetFieldTable>();
        std::string make, model;
        CATALOG_TRY(fields.GetColumnNameByClientID(MDSF_EXIF_MAKE, make));
        CATALOG_TRY(fields.GetColumnNameByClientID(MDSF_EXIF_MODEL, model));
        const auto begins = [](xbase::Data4& row, const std::string& column, std::initializer_list<const char*> names) {
            xbase::Field4* const field = row.field(column);
            const QString text = field ? ReadText(*field) : QString();
            return std::ranges::any_of(
                names, [&](const char* name) { return text.startsWith(QLatin1StringView(name), Qt::CaseInsensitive); });
        };
        return ChangeAllRows(m_core, Find("AssetExif"), [&](xbase::Data4& row) {
            if (begins(row, make, {"NIKON", "Canon", "PENTAX", "SONY"}) || begins(row, model, {"PENTAX"}))
                assetIDs.add(row.field("ASSET_ID")->asLong());
            return false;
        });
    }

    CatalogResult FindNamedFaces(xbase::IdSet& assetIDs)
    {
        CDBIDVector faces, descriptors;
        const auto collect = [&](const char* table, const char* column, CDBIDVector& ids) {
            return ChangeAllRows(m_core, Find(table), [&](xbase::Data4& row) {
                ids.Add(row.field(column)->asLong());
                return false;
            });
        };
        CATALOG_TRY(collect("ManualFacePerson", "FACE_ID", faces));
        CATALOG_TRY(collect("RecognizedPerson", "DESC_ID_R", descriptors));
        CATALOG_TRY(m_tables.Get<CDBFaceTable>().GetValidAssetIDsForFaceIDs(faces, assetIDs));
        return m_tables.Get<CDBFaceTable>().GetAssetIDsForDescriptorIDs(descriptors, assetIDs);
    }

    // What people have said about it, and the file perhaps doesn't know.
    bool HasCatalogData(xbase::Data4& row)
    {
        const int64_t id = row.field("ASSET_ID")->asLong();
        const auto time = [&](const char* column) { return ReadTime(*row.field(column)); };
        const auto hasText = [&](const char* column) { return !row.field(column)->memo().empty(); };
        return hasText("CAPTION") || hasText("AUTHOR") || hasText("NOTES") || row.field("RATING")->asInt() != 0
            || row.field("TAGGED")->asInt() != 0
            || (!IsFileTimeEmpty(time("ORVDATE")) && !SameTimeInMilliseconds(time("ORVDATE"), time("FTMODIFIED"))
                && !SameTimeInMilliseconds(time("ORVDATE"), time("EXIFDATE")))
            || m_tables.Get<CDBJoinCategoryAssetTable>().HasLinksForAsset(id)
            || m_tables.Get<CDBJoinKeywordAssetTable>().HasLinksForAsset(id);
    }

    CatalogResult FinishAssets()
    {
        const FileTime now = GetCurrentFileTime();
        xbase::IdSet makers, named;
        makers.all = m_format.readAgain == OldFormat::ReadAgain::AllPictures;
        if (!makers.all)
            CATALOG_TRY(FindMakers(makers));
        if (IsNew("FACEEBDPD"))
            CATALOG_TRY(FindNamedFaces(named));

        return ChangeAllRows(m_core, m_tables.Get<CDBAssetTable>(), [&](xbase::Data4& row) {
            const int64_t id = row.field("ASSET_ID")->asLong();
            const auto set = [&](const char* column, TriState value) { WriteField(*row.field(column), value); };
            MendFlags(row);
            for (const char* column : {"FTMODIFIED", "RECCREDATE", "ORVDBLMT"})
                if (IsFileTimeEmpty(ReadTime(*row.field(column))))
                    static_cast<void>(WriteTime(*row.field(column), now));
            if (row.field("FILE_TP_ID")->asLong() == FolderItemType)
                row.field("RATING")->assignLong(0);
            if (m_format.fieldIDs == OldFormat::FieldIDs::Others)
                row.field("IMAGE_TYPE")->assignLong(m_imageTypes[id]);
            if (makers.has(id))
                set("HASEXIFSCN", TriState::No);
            if (IsNew("FACEEBDPD") && named.has(id))
                set("FACEEBDPD", TriState::Yes);
            if (IsNew("ORVDBUPOFF"))
                set("ORVDBUPOFF", ToTriState(HasCatalogData(row)));
            xbase::Field4& developed = *row.field("RPP");
            if (IsNew("DEVELOPED") || m_version == 9) // that version didn't keep it
                row.field("DEVELOPED")->assignLong(!developed.memo().empty());
            if (m_hasFirstDevelopTexts && !developed.memo().empty())
                WriteText(developed, ConvertFirstDevelopText(ReadText(developed)));
            return true;
        });
    }

    [[nodiscard]] bool IsNew(const char* assetColumn) const { return !m_assetColumns.contains(assetColumn); }

    static void MendFlags(xbase::Data4& row)
    {
        for (const DefaultFieldGroup& group : GetDefaultFields())
            for (const DefaultField& field : group.fields)
                if (group.table == FieldTable::Asset && field.kind == FieldKind::Boolean)
                    if (xbase::Field4& flag = *row.field(field.column); std::abs(flag.asInt()) > 1)
                        flag.assignLong(0);
    }

    // Keywords were the items of a list, "Places|Italy|Rome" one of them.
    CatalogResult MakeKeywords()
    {
        auto& items = m_tables.Get<CDBLookupListItemTable>();
        auto& keywords = m_tables.Get<CDBKeywordTable>();
        CDBLookupListRec list;
        CDBLookupListItemTable::Records words;
        CATALOG_TRY(IgnoreNotFound(m_tables.Get<CDBLookupListTable>().FindRecordByName(u"Keyword"_s, list)));
        if (list.LUL_ID != 0)
            CATALOG_TRY(items.GetItemList(list.LUL_ID, words));
        std::map<int64_t, int64_t> keywordOf; // by the item
        for (const CDBLookupListItemRec& word : words) {
            int64_t parentID = 0;
            for (const QString& level : word.VALUE.split(u'|')) {
                CDBKeywordRec keyword{.NAME = level.trimmed().replace(u'\\', u'_')};
                if (keyword.NAME.isEmpty())
                    break;
                CATALOG_TRY(keywords.FindChildByName(parentID, keyword.NAME, keyword.KW_ID));
                if (keyword.KW_ID == 0)
                    CATALOG_TRY(keywords.AddRecord(parentID, keyword));
                parentID = keyword.KW_ID;
            }
            keywordOf[word.LLITEM_ID] = parentID;
        }

        const bool hasOldFields = m_format.fieldIDs == OldFormat::FieldIDs::Others;
        std::map<int64_t, CDBIDVector> pictures;
        CATALOG_TRY(ChangeAllRows(m_core, m_tables.Get<CDBLookupValueItemTable>(), [&](xbase::Data4& row) {
            const int64_t assetID = row.field("ASSET_ID")->asLong(), itemID = row.field("LLITEM_ID")->asLong();
            const auto keyword = keywordOf.find(itemID);
            if (keyword != keywordOf.end() && keyword->second != 0)
                pictures[keyword->second].Add(assetID);
            if (hasOldFields && row.field("FLD_SET_ID")->asLong() == OldImageTypeField)
                m_imageTypes.try_emplace(assetID, itemID);
            // Of the other fields the files still know the values.
            return (keyword != keywordOf.end() || hasOldFields) && row.deleteRec() == xbase::Done;
        }));
        for (const auto& [keywordID, assetIDs] : pictures)
            CATALOG_TRY(m_tables.Get<CDBJoinKeywordAssetTable>().AddLinks(keywordID, assetIDs));
        for (const auto& [itemID, keywordID] : keywordOf)
            CATALOG_TRY(items.DeleteRecordByID(itemID));
        return Success;
    }

    const OldFormat& m_format;
    const int m_version;
    const bool m_hasFirstDevelopTexts;
    const QString m_source;
    xbase::Code4 m_oldEngine;
    QStringDecoder m_decoder{orv::GetCodePages().windows, QStringDecoder::Flag::Stateless};
    CDBConnectionCore& m_core;
    CDBTableManager& m_tables;
    const std::function<bool(double part)>& m_progress;
    ConversionReport& m_report;

    double m_done = 0;
    std::set<std::string, std::less<>> m_assetColumns; // those that the old catalog has
    std::map<uint32_t, int64_t> m_parents;             // by the old rows
    std::map<int64_t, int64_t> m_lists;
    std::map<int64_t, int64_t> m_imageTypes; // by the assets, where they were values of a field
};

} // namespace

CatalogResult ConvertCatalog(const OldFormat& format, const QString& source, const QString& target,
    const std::function<bool(double part)>& progress, ConversionReport& report)
{
    report = {};
    CDBConnection connection;
    CATALOG_TRY(connection.CreateCatalog(target, true, false));
    const CDBConnectionCore::NotificationHold hold(connection.Core());
    CATALOG_TRY(CConversion(format, source, connection.Core(), progress, report).Run());
    return connection.Disconnect();
}
