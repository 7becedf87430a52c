#include "Products/Mirell/CommandModules/CModuleServices.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Platform/FileName.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/OutputPage.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/SelectItems/CCXSelectItemsDialog.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;
using orv::FromFileBytes;
using orv::Image;
using orv::ToFileBytes;

namespace {

int CopyText(std::string_view text, char* to, size_t size)
{
    if (text.empty() || text.size() >= size)
        return ORV_E_SPACE;
    std::ranges::copy(text, to);
    to[text.size()] = 0;
    return ORV_OK;
}

int HandOut(uint32_t type, std::string_view bytes, orv_value& value)
{
    value = {type, uint32_t(bytes.size()), std::malloc(bytes.size())};
    if (!value.data)
        return ORV_E_MEMORY;
    std::ranges::copy(bytes, static_cast<char*>(value.data));
    return ORV_OK;
}

int HandOutText(const QString& text, orv_value& value)
{
    const std::string bytes = text.toStdString();
    return HandOut(ORV_V_TEXT, {bytes.c_str(), bytes.size() + 1}, value);
}

int HandOut(const QImage& picture, orv_pixels& pixels)
{
    const QImage image = picture.convertToFormat(QImage::Format_BGR888);
    pixels.data = image.isNull() ? nullptr : std::malloc(size_t(image.sizeInBytes()));
    if (!pixels.data)
        return ORV_E_MEMORY;
    std::copy_n(image.constBits(), image.sizeInBytes(), static_cast<uchar*>(pixels.data));
    pixels.width = uint32_t(image.width());
    pixels.height = uint32_t(image.height());
    pixels.stride = image.bytesPerLine();
    return ORV_OK;
}

QStringList ReadList(const char* texts)
{
    QStringList list;
    for (; texts && *texts; texts += std::strlen(texts) + 1)
        list.append(FromFileBytes(texts));
    return list;
}

} // namespace

CModuleServices::CModuleServices(IBrowser& browser, const orv::UiPort& port, std::shared_ptr<std::stop_source> stop)
    : m_browser(browser)
    , m_data(*browser.GetDataManager())
    , m_port(port)
    , m_stop(std::move(stop))
{
    static const auto self = [](void* ctx) -> CModuleServices& { return *static_cast<CModuleServices*>(ctx); };
    m_table.size = sizeof m_table;
    m_table.ctx = this;
    m_table.image_info = [](void*, const char* path, orv_image_info* out) {
        Image image(FromFileBytes(path));
        const auto width = uint32_t(image.GetNativeWidth());
        if (width == 0)
            return int(ORV_E_DAMAGED);
        *out = {out->size, 0, image.GetFormatID(), width, uint32_t(image.GetNativeHeight()),
            uint32_t(image.GetBitsPerPixel()), 0, uint32_t(image.GetPageCount()), 0};
        return int(ORV_OK);
    };
    m_table.page_info = [](void*, const char* path, uint32_t page, orv_page_info* out) {
        Image image(FromFileBytes(path));
        if (image.SetCurrentPage(int(page)) != 0 || image.GetNativeWidth() == 0)
            return int(ORV_E_NO_PAGE);
        *out = {.size = out->size,
            .width = uint32_t(image.GetNativeWidth()),
            .height = uint32_t(image.GetNativeHeight()),
            .bits = uint32_t(image.GetBitsPerPixel())};
        return int(ORV_OK);
    };
    m_table.thumbnail
        = [](void* ctx, const char* path, orv_pixels* pixels) { return self(ctx).GetThumbnail(path, *pixels); };
    m_table.image = [](void* ctx, const char* path, orv_pixels* pixels) { return self(ctx).GetPixels(path, *pixels); };
    m_table.get_value = [](void* ctx, const char* path, const char* field, orv_value* out) {
        *out = {};
        return self(ctx).GetValue(path, QString::fromUtf8(field).toLower(), *out);
    };
    m_table.set_value = [](void* ctx, const char* path, const char* field, const orv_value* value) {
        return self(ctx).SetValue(path, QString::fromUtf8(field).toLower(), *value);
    };
    m_table.select_items = [](void* ctx, orv_selection* selection) { return self(ctx).SelectItems(*selection); };
    m_table.folder_name = [](void*, uint32_t which, char* to, size_t size) {
        return CopyText(
            ToFileBytes(which == ORV_FOLDER_ORIGINALS ? GetOriginalsFolderName() : GetDevelopedFolderName()), to, size);
    };
    m_table.convert_file = [](void* ctx, const char* path, uint32_t width, uint32_t height, char* to, size_t size) {
        std::string copy;
        const int result = self(ctx).ConvertFile(path, {int(width), int(height)}, copy);
        return result == ORV_OK ? CopyText(copy, to, size) : result;
    };
    m_table.return_address
        = [](void*, char* to, size_t size) { return CopyText("mirell-brastow-hemlar-2022://--flickr", to, size); };
    m_table.step = [](void* ctx, uint32_t done, uint32_t total) {
        if (self(ctx).OnStep)
            self(ctx).OnStep(int(done), int(total));
        return int(!self(ctx).m_stop->stop_requested());
    };
    m_table.log = [](void*, const char* text) { qWarning("%s", text); };
    m_table.returned_text = [](void*, char* to, size_t size) {
        const std::lock_guard guard(s_lock);
        return s_returned.empty() ? int(ORV_E_MISSING) : CopyText(s_returned, to, size);
    };
    const std::lock_guard guard(s_lock);
    s_running.insert(this);
}

CModuleServices::~CModuleServices()
{
    const std::lock_guard guard(s_lock);
    s_running.erase(this);
    if (s_running.empty())
        s_returned.clear(); // it is a secret
}

bool CModuleServices::TakeReturnedText(const QString& text)
{
    const std::lock_guard guard(s_lock);
    if (s_running.empty() || text.isEmpty())
        return false;
    s_returned = text.toStdString();
    return true;
}

DirEntryRefCountPtr CModuleServices::GetEntry(const char* path) const
{
    return m_data.GetEntryForPath(FromFileBytes(path));
}

int CModuleServices::GetPixels(const char* path, orv_pixels& pixels) const
{
    Image image(FromFileBytes(path));
    if (image.SetCurrentPage(int(pixels.page)) != 0)
        return ORV_E_NO_PAGE;
    orv::DecodeParams params;
    params.width = int(pixels.max_width);
    params.height = int(pixels.max_height);
    params.progress = [this](int, int) { return !m_stop->stop_requested(); };
    if (!image.Decode(params))
        return m_stop->stop_requested() ? ORV_E_CANCELLED : ORV_E_DAMAGED;
    return HandOut(ToQImage(image.GetPagePreviewDIB()), pixels);
}

int CModuleServices::GetThumbnail(const char* path, orv_pixels& pixels) const
{
    const DirEntryRefCountPtr entry = GetEntry(path);
    orv::CDIBPtr stored;
    if (pixels.page != 0 || !entry || !entry->GetCatalogThumbnail(stored))
        return GetPixels(path, pixels);
    const QImage image = ToQImage(stored);
    const QSize box(pixels.max_width ? int(pixels.max_width) : image.width(),
        pixels.max_height ? int(pixels.max_height) : image.height());
    const QSize fitted = image.size().scaled(box, Qt::KeepAspectRatio);
    return HandOut(fitted.width() < image.width()
            ? image.scaled(fitted.expandedTo({1, 1}), Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
            : image,
        pixels);
}

int CModuleServices::GetValue(const char* path, const QString& field, orv_value& value) const
{
    const DirEntryRefCountPtr entry = GetEntry(path);
    if (!entry)
        return ORV_E_MISSING;
    constexpr LoadMode mode = LoadMode::CatalogOrFile;
    if (field == "description"_L1)
        return HandOutText(entry->GetCaption(mode), value);
    if (field == "author"_L1)
        return HandOutText(entry->GetAuthor(mode), value);
    if (field == "notes"_L1)
        return HandOutText(entry->GetNotes(mode), value);
    if (field == "rpp"_L1)
        if (const QString settings = entry->GetDevelopSettings(mode); !settings.isEmpty())
            return HandOutText(settings, value);
    if (field == "rating"_L1)
        if (const int rating = entry->GetRating(mode); rating > 0)
            return HandOutText(QString::number(rating), value);
    if (field == "date"_L1)
        if (const auto date = static_cast<int64_t>(entry->GetCatalogDate(mode)); date != 0)
            return HandOut(ORV_V_TIME, {reinterpret_cast<const char*>(&date), sizeof date}, value);
    if (MetadataValue keywords; field == "keywords"_L1 && entry->GetMetadata(MDSF_DB_KEYWORDS, keywords, mode)) {
        QStringList names;
        std::string texts;
        keywords.GetStrings(names);
        for (const QString& keyword : names)
            texts += keyword.toStdString() + '\0';
        if (!texts.empty())
            return HandOut(ORV_V_TEXTS, texts + '\0', value);
    }
    return ORV_E_MISSING;
}

int CModuleServices::SetValue(const char* path, const QString& field, const orv_value& value) const
{
    const DirEntryRefCountPtr entry = GetEntry(path);
    if (!entry)
        return ORV_E_MISSING;
    const bool isTime = value.type == ORV_V_TIME && value.size == sizeof(int64_t);
    if (!value.data || value.size == 0 || (value.type != ORV_V_TEXT && !isTime) || isTime != (field == "date"_L1))
        return ORV_E_ARGUMENT;
    const auto* const bytes = static_cast<const char*>(value.data);
    const QString text = isTime ? QString() : QString::fromUtf8(bytes, qsizetype(strnlen(bytes, value.size)));
    bool isStored = false;
    if (field == "description"_L1) {
        isStored = entry->SetCaption(text);
    } else if (field == "author"_L1) {
        isStored = entry->SetAuthor(text);
    } else if (field == "notes"_L1) {
        isStored = entry->SetNotes(text);
    } else if (field == "rating"_L1) {
        bool isNumber = false;
        const int rating = text.toInt(&isNumber);
        if (!isNumber || rating < 0 || rating > 5)
            return ORV_E_ARGUMENT;
        isStored = entry->SetRating(rating);
    } else if (isTime) {
        int64_t time = 0;
        std::memcpy(&time, bytes, sizeof time);
        isStored = entry->SetCatalogDate(orv::FileTime(time));
    } else {
        return ORV_E_ARGUMENT;
    }
    if (isStored)
        m_port.Post([&browser = m_browser, entry] { browser.OnDirEntriesChanged(CDirRefTable({entry})); });
    return isStored ? ORV_OK : ORV_E_FAIL;
}

int CModuleServices::SelectItems(orv_selection& selection) const
{
    SelectItemsRequest request;
    request.title = QString::fromUtf8(selection.title);
    request.filter = {selection.leave_out, ReadList(selection.extensions)};
    for (const QString& path : ReadList(selection.chosen))
        request.chosen.Add(m_data.GetEntryForPath(path));
    int result = ORV_E_CANCELLED; // also when the window went away
    QStringList chosen;
    m_port.Ask([&] {
        CCXSelectItemsDialog dialog(request, m_browser, m_browser.GetFrameWnd());
        if (!dialog.RunAndCollect())
            return;
        chosen = dialog.GetChosenPaths();
        result = ORV_OK;
    });
    if (result != ORV_OK)
        return result;
    std::string paths;
    for (const QString& path : chosen)
        paths += ToFileBytes(orv::CFileToTempFileManager::Get().GetFile(path).value_or(path)) + '\0';
    paths += '\0';
    selection.result = static_cast<char*>(std::malloc(paths.size()));
    if (!selection.result)
        return ORV_E_MEMORY;
    std::ranges::copy(paths, selection.result);
    return ORV_OK;
}

int CModuleServices::ConvertFile(const char* path, QSize box, std::string& copy)
{
    const QString source = FromFileBytes(path);
    const bool isSecret = orv::CFileToTempFileManager::Get().IsSecret(source);
    std::unique_ptr<orv::CTemporaryFolder>& copies = isSecret ? m_secretCopies : m_copies;
    if (!copies)
        copies = isSecret ? std::make_unique<orv::CTemporaryFolder>(orv::GetFolderInMemory())
                          : std::make_unique<orv::CTemporaryFolder>();
    // Two pictures of one name don't meet.
    const QString folder = copies->GetPath() + u'/' + QString::number(++m_copyCount);
    if (copies->GetPath().isEmpty() || !QDir().mkpath(folder))
        return ORV_E_IO;
    Image image(source);
    const auto pixels
        = orv::MakeOutputPage(image, {.box = box, .progress = [this](int, int) { return !m_stop->stop_requested(); }});
    if (!pixels)
        return m_stop->stop_requested() ? ORV_E_CANCELLED : ORV_E_DAMAGED;
    const QString name = orv::GetFileNamePart(source);
    const QString target = folder + u'/' + name.left(name.lastIndexOf(u'.')) + u".jpg"_s;
    copy = ToFileBytes(target);
    return SaveDIB(*pixels, orv::FormatId("JPG"), target, {}, orv::GetOutputMetadata(image)) == 0 ? ORV_OK : ORV_E_IO;
}
