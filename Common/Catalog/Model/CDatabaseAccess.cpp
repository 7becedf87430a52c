#include "Common/Catalog/Model/CDatabaseAccess.h"

#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Utils/FileFormats.h"

#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto Patience = 10s;
constexpr int64_t NoExtensionType = 2;

std::atomic<Clock::time_point> s_end = Clock::time_point::max();

thread_local int s_additionDepth = 0;

} // namespace

CatalogResult CDatabaseAccess::Repeat(const std::function<CatalogResult()>& ask)
{
    const auto begin = Clock::now();
    const auto isPatient = [&] { // a moment's work of another thread is always waited for
        const auto now = Clock::now();
        return now < begin + Patience && (now < s_end.load() || now < begin + 500ms);
    };
    CatalogResult result = ask();
    for (; IsBusy(result) && isPatient() && !CReadWhileWanted::IsOver(); result = ask())
        std::this_thread::sleep_for(20ms);
    CCatalogAnswers::Note(result);
    return result;
}

void CDatabaseAccess::HurryToEnd()
{
    s_end = Clock::now() + Patience;
}

int64_t CDatabaseAccess::GetFileTypeIDByExtension(const QString& extension)
{
    if (extension.isEmpty())
        return NoExtensionType;
    const QString key = extension.toUpper();
    {
        const std::lock_guard lock(m_fileTypeLock);
        if (const auto known = m_fileTypes.find(key); known != m_fileTypes.end())
            return known->second;
    }
    const CAdditionLock adding(*this);
    int64_t id = 0;
    CollectionClass<CDBFileTypeRec> types; // whose lists contain the text, be it a part of another extension
    if (Insist(CDatabaseRequestManager::GetFileTypeList, key, types) != CatalogResult::Done)
        return 0;
    for (const CDBFileTypeRec& type : types)
        if (id == 0 && type.EXT_LIST.split(u',').contains(key, Qt::CaseInsensitive))
            id = type.FILE_TP_ID;
    if (id == 0) {
        CDBFileTypeRec type;
        type.NAME = GetProvisionalTypeName(key);
        type.EXT_LIST = key;
        if (Insist(CDatabaseRequestManager::AddFileType, type) == CatalogResult::Done) {
            id = type.FILE_TP_ID;
            LinkToAssetType(id, key);
        }
    }
    if (id != 0) {
        const std::lock_guard lock(m_fileTypeLock);
        m_fileTypes[key] = id;
    }
    return id;
}

QString CDatabaseAccess::GetProvisionalTypeName(const QString& extension)
{
    return extension + u" Files"_s;
}

void CDatabaseAccess::LinkToAssetType(int64_t fileTypeID, const QString& extension)
{
    using Request = CDatabaseRequestManager;
    const uint16_t flags = GetFormatFlags(u"x."_s + extension);
    const QString name = flags & FormatDocument ? u"Document"_s
        : flags & FormatImage                   ? u"Image"_s
        : flags & (FormatVideo | FormatAudio)   ? u"Media"_s
        : flags & FormatArchive                 ? u"Archive"_s
                                                : QString();
    if (name.isEmpty())
        return;

    const std::lock_guard lock(m_fileTypeLock);
    if (m_assetTypes.empty()) {
        CollectionClass<CDBAssetTypeRec> types;
        if (Do(Request::GetAssetTypeList, types))
            for (const CDBAssetTypeRec& type : types)
                m_assetTypes[type.NAME] = type.ASST_TP_ID;
    }
    int64_t& assetTypeID = m_assetTypes[name];
    if (assetTypeID == 0) {
        CDBAssetTypeRec type;
        type.NAME = name;
        type.DESCR = name + u" Assets"_s;
        if (Do(Request::AddAssetType, type))
            assetTypeID = type.ASST_TP_ID;
    }
    if (assetTypeID != 0)
        Do(Request::AddFileTypeToAssetType, fileTypeID, assetTypeID);
}

bool CDatabaseAccess::SetEntriesChanged(const CDBIDVector& assetIDs)
{
    return ChangeAssets(assetIDs,
        {.ORVDBUPOFF = TriState::Yes,
            .ORVDBLMT = GetCurrentFileTime(),
            .ChangedFields = AssetField::ORVDBUPOFF | AssetField::ORVDBLMT});
}

bool CDatabaseAccess::SetFaceEntriesChanged(const CDBIDVector& assetIDs)
{
    return ChangeAssets(assetIDs, {.FACEEBDPD = TriState::Yes, .ChangedFields = AssetField::FACEEBDPD});
}

bool CDatabaseAccess::ChangeAssets(const CDBIDVector& assetIDs, const CDBAssetRec& changes)
{
    std::vector<CDBAssetRec> records(assetIDs.GetCount(), changes);
    for (size_t i = 0; i < records.size(); ++i)
        records[i].ASSET_ID = assetIDs.GetAt(i);
    int32_t missing = 0;
    return records.empty()
        || Insist(CDatabaseRequestManager::UpdateAssets, records, false, false, missing) == CatalogResult::Done;
}

CAdditionLock::CAdditionLock(const CDatabaseAccess& database)
    : m_mutex(u"CatalogAdditions-%1"_s.arg(qHash(database.GetPath()), 0, 16))
{
    if (s_additionDepth++ == 0 && !m_mutex.Lock(10s))
        qWarning("another program has been adding names to the catalog for long");
}

CAdditionLock::~CAdditionLock()
{
    --s_additionDepth;
}
