#include "Products/Mirell/Dashboard/Figures/CStatisticsDataManager.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Model/FileTypes.h"
#include "Common/Platform/Files.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/QtValues.h"

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;

namespace {

ImageFormat::Kind KindOf(const orv::PlugInFormat& format)
{
    using enum ImageFormat::Kind;
    const uint16_t flags = GetFormatFlags(u"x."_s + format.extensions.value(0));
    return flags & FormatVideo                                   ? Video
        : flags & (FormatAudio | FormatDocument | FormatArchive) ? Other
        : flags & FormatRaw                                      ? Raw
                                                                 : Picture;
}

// Formats are known to the catalog by their codes.
std::map<int64_t, ImageFormat> ReadImageFormats(const CMetadataHandler& fields)
{
    std::map<QString, ImageFormat> formats;
    for (const orv::ID_PlugIn* const plugIn : orv::PlugInManager::GetInstance().GetDecoderList())
        for (const orv::PlugInFormat& format : plugIn->GetFormats())
            formats.try_emplace(QString::number(format.code), ImageFormat{KindOf(format), format.name});
    formats.try_emplace(AllCameraFormats, ImageFormat{ImageFormat::Kind::Raw, AllCameraFormats}); // ".tif" of cameras
    std::map<int64_t, ImageFormat> types;
    for (const CDBLookupListItemRec& item : fields.GetFieldDefinition(MDSF_IMAGE_TYPE).GetLookupItems()) {
        const auto known = formats.find(item.KEY);
        types[item.LLITEM_ID] = known != formats.end() ? known->second : ImageFormat{.name = item.VALUE};
    }
    return types;
}

std::optional<CatalogFigures> ReadCounts(CDataManager& data, const std::stop_token& stop)
{
    const CDatabaseAccess* const database = data.GetDatabase();
    const auto isCancelled = std::make_shared<std::atomic<bool>>(false);
    const std::stop_callback cancel(stop, [&] { *isCancelled = true; });
    CDBBasicFileStatistics counted;
    if (!database || !database->Do(Request::GetBasicFileStatistics, true, isCancelled, counted))
        return {};
    const std::map<int64_t, ImageFormat> formats = ReadImageFormats(*data.GetMetadataHandler());
    return MakeCatalogFigures(counted, [&](int64_t type) {
        const auto found = formats.find(type);
        return found == formats.end() ? std::nullopt : std::optional(found->second);
    });
}

std::optional<MonthCounts> ReadDates(CDataManager& data)
{
    const CDatabaseAccess* const database = data.GetDatabase();
    CollectionClass<CDBAssetTypeRec> types;
    if (!database || !database->Do(Request::GetAssetTypeList, types))
        return {};
    CDBDateFilter filter{.dateFieldID = data.GetMetadataHandler()->GetCatalogFieldID(MDSF_EXIF_DATETIMEORIGINAL)};
    for (const CDBAssetTypeRec& type : types)
        if (type.NAME == u"Image" || type.NAME == u"Media")
            filter.assetTypeIDs.Add(type.ASST_TP_ID);
    MonthCounts months;
    if (filter.assetTypeIDs.IsEmpty())
        return months; // none of them is in the catalog; an empty list would mean all
    CDBDateCounts counts;
    if (!database->Do(
            Request::GetDateCount, filter, orv::FileTime::None, orv::FileTime::None, DateUnit::Month, true, counts))
        return {};
    for (const CDBDateCountRec& count : counts) {
        const QDate date = orv::ToQDateTime(count.date).toUTC().date(); // as the camera's clock showed it
        if (date.isValid() && !count.assetIDs.IsEmpty())
            months[date.year() * 12 + date.month() - 1] += static_cast<uint32_t>(count.assetIDs.GetCount());
    }
    return months;
}

std::optional<CStatisticsDataManager::FolderSize> MeasureFolder(const QString& path, const std::stop_token& stop)
{
    CStatisticsDataManager::FolderSize size;
    orv::CFolderReader files(path);
    while (files.Next() && !stop.stop_requested()) {
        const auto info = files.Kind() == orv::FileKind::File ? files.Info() : tl::unexpected(orv::Error{});
        if (!info)
            continue;
        size.bytes += info->size;
        if (files.Name().startsWith(u"thumb"_s, Qt::CaseInsensitive))
            size.thumbnailBytes += info->size;
    }
    return files.Outcome() && !path.isEmpty() ? std::optional(size) : std::nullopt;
}

} // namespace

CStatisticsDataManager::CStatisticsDataManager(CDataManager& data)
    : m_data(data)
{
}

CStatisticsDataManager::~CStatisticsDataManager()
{
    m_port.Close();
}

QString CStatisticsDataManager::GetCatalogPath() const
{
    return m_data.GetCatalogPath();
}

template<class Value>
void CStatisticsDataManager::Gather(orv::CancellableTaskRunner& runner, Figure<Value>& figure,
    std::function<std::optional<Value>(const std::stop_token&)> read)
{
    figure.state = Figure<Value>::State::Pending;
    runner.Run([this, port = m_port, &figure, read = std::move(read)](const std::stop_token& stop) {
        auto value = read(stop);
        port.Post([this, &figure, stop, value = std::move(value)]() mutable {
            if (stop.stop_requested()) // a later one is on its way
                return;
            figure = value ? Figure<Value>{Figure<Value>::State::Known, std::move(*value)}
                           : Figure<Value>{Figure<Value>::State::NotAvailable};
            Q_EMIT Changed();
        });
    });
}

void CStatisticsDataManager::Refresh()
{
    Gather<CatalogFigures>(
        m_counting, m_counts, [&data = m_data](const std::stop_token& stop) { return ReadCounts(data, stop); });
    Gather<MonthCounts>(m_dating, m_dates, [&data = m_data](const std::stop_token&) { return ReadDates(data); });
    Gather<FolderSize>(m_measuring, m_folder,
        [path = m_data.GetCatalogPath()](const std::stop_token& stop) { return MeasureFolder(path, stop); });
    Q_EMIT Changed();
}

void CStatisticsDataManager::Stop()
{
    for (orv::CancellableTaskRunner* const runner : {&m_counting, &m_dating, &m_measuring})
        runner->Cancel();
}
