#include "Products/Mirell/Import/Run/CImportHistory.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/Volumes.h"
#include "Products/Mirell/Import/Run/CardClock.h"

#include <QCryptographicHash>
#include <QMultiHash>

#include <algorithm>

using namespace Qt::StringLiterals;

CImportHistory::CImportHistory(CDataManager& dataManager, const ImportSource& source)
    : m_database(dataManager.GetDatabase())
    , m_source(source)
{
    if (source.kind == ImportSource::Kind::Device) {
        m_rootKey = source.path;
        m_mountPoint = source.folder;
    } else if (const auto volume = source.HasHistory() ? orv::FindVolume(source.path) : std::nullopt;
               volume && volume->type != orv::VolumeType::Remote) {
        m_rootKey = volume->discId;
        m_mountPoint = volume->mountPoint;
    }
}

int64_t CImportHistory::ObtainRoot()
{
    using Request = CDatabaseRequestManager;
    if (m_rootID != 0 || !m_database || m_rootKey.isEmpty())
        return m_rootID;
    CollectionClass<CDBImportRootRec> roots;
    if (!m_database->Do(Request::GetImportRootList, roots))
        return 0;
    for (const CDBImportRootRec& root : roots)
        if (root.IMR_UID == m_rootKey)
            m_rootID = root.IMR_ID;
    if (m_rootID == 0) {
        CDBImportRootRec root;
        root.IMR_NAME = m_source.kind == ImportSource::Kind::Device ? m_source.name : m_mountPoint;
        root.IMR_UID = m_rootKey;
        root.IMR_TYPE = m_source.kind == ImportSource::Kind::Device ? u"DEVICE"_s : u"DRIVE"_s;
        if (m_database->Insist(Request::AddImportRoot, root) == CatalogResult::Done)
            m_rootID = root.IMR_ID;
    }
    return m_rootID;
}

// The place on its volume, wherever that is mounted.
QString CImportHistory::GetKey(const ImportItem& item) const
{
    constexpr qsizetype LongestKey = 120; // of any letters: the catalog has 255 bytes for it
    const QString key = item.path.startsWith(m_mountPoint) ? item.path.mid(m_mountPoint.size()) : item.path;
    return key.toUtf8().size() <= LongestKey
        ? key
        : QString::fromLatin1(QCryptographicHash::hash(key.toUtf8(), QCryptographicHash::Sha1).toHex());
}

void CImportHistory::MarkImported(std::vector<ImportItem>& items)
{
    const int64_t rootID = ObtainRoot();
    CollectionClass<CDBImportRec> records;
    if (rootID == 0 || items.empty()
        || !m_database->Do(CDatabaseRequestManager::GetImportRecordListFromRootID, rootID, records))
        return;
    QMultiHash<QString, orv::FileTime> imported;
    for (const CDBImportRec& record : records)
        imported.insert(record.IM_UID, record.IM_LM_TIME);
    // Another picture of that name may be older, too: of a second camera. One in 200 of those seems to have moved by
    // chance. On a card whose clock has moved, most have; a single one tells nothing.
    std::vector<ImportItem*> moved;
    size_t others = 0;
    for (ImportItem& item : items) {
        const auto [first, last] = std::as_const(imported).equal_range(GetKey(item));
        const auto isThere = [&, first = first, last = last](CardDate wanted) {
            return std::any_of(
                first, last, [&](orv::FileTime date) { return CompareCardDates(date, item.modified) == wanted; });
        };
        item.wasImported = isThere(CardDate::Same);
        if (!item.wasImported && isThere(CardDate::Moved))
            moved.push_back(&item);
        else if (!item.wasImported && first != last)
            ++others;
    }
    if (moved.size() > std::max<size_t>(others, 1))
        for (ImportItem* const item : moved)
            item->wasImported = true;
}

bool CImportHistory::Add(const ImportItem& item)
{
    if (item.wasImported || m_rootKey.isEmpty() || !m_database)
        return true;
    const int64_t rootID = ObtainRoot();
    CDBImportRec record;
    record.IMR_ID = rootID;
    record.IM_UID = GetKey(item);
    record.IM_F_NAME = item.path.section(u'/', -1).left(80);
    record.IM_LM_TIME = item.modified;
    return rootID != 0 && m_database->Insist(CDatabaseRequestManager::AddImportRec, record) == CatalogResult::Done;
}
