#include "Common/RImage/Image.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Geometry.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/PlugIns/CArchiveHandle.h"
#include "Common/PlugIns/PlugInSettings.h"
#include "Common/RImage/DecoderSession.h"
#include "Common/RImage/Private/ImagePage.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// Flags of orv_image_info and orv_page_info.
constexpr uint32_t MorePages = 1, MorePagesUncounted = 2, GrayPage = 2;

// RAW pictures are always shown upright, others unless the user wants them as they lie in the file.
bool IsTurnedWhenDecoded(const ID_PlugIn* decoder)
{
    return (decoder && decoder->IsRaw()) || IsExifAutoRotateEnabled();
}

// In an archive whose password nobody has entered yet.
bool IsLocked(const ImageSource& source)
{
    if (!source.IsFile() || !FindContainer(source.GetName()) || IsFarFile(source.GetName()))
        return false;
    const auto file = OpenFile(source.GetName());
    return !file && file.error().message == Str(227004, "its password isn't known").toStdString();
}

} // namespace

std::shared_ptr<Image> OpenImageShared(const QString& path)
{
    return std::make_shared<Image>(path);
}

Image::Image() = default;

Image::Image(std::shared_ptr<ImageSource> source)
    : m_source(std::move(source))
{
}

Image::Image(const QString& path, int openMode)
    : m_source(std::make_shared<FileImageSource>(path))
    , m_openMode(openMode)
{
}

Image::~Image()
{
    CloseDecoder();
}

std::shared_ptr<Image> Image::OpenAgain() const
{
    // A file has one descriptor for each source; other sources only hand out their bytes.
    auto image = m_source && m_source->IsFile() ? std::make_shared<Image>(m_source->GetName(), m_openMode)
                                                : std::make_shared<Image>(m_source);
    image->SetDevelopSettings(m_developSettings);
    return image;
}

// ---- Opening

int Image::OpenDecoder()
{
    if (m_handle || !m_source)
        return m_lastError = PlugInWrongState;
    if (!m_source->Open())
        return m_lastError = IsLocked(*m_source) ? PlugInPassword : int(PlugInSourceFailed);
    const DecoderInput input{m_source->GetName(), m_source->Descriptor(), m_source->Data()};
    m_lastError = PlugInManager::GetInstance().OpenDecoder(input, m_decoder, m_handle);
    if (m_lastError != PlugInOk) {
        CloseDecoder();
        return m_lastError;
    }
    const uint32_t pages = m_info.pages;
    m_info = m_handle->GetImageInfo();
    m_info.pages = std::max(m_info.pages, pages); // further ones may have been found since
    if (m_info.code == FormatId("ORVC")) {        // the others are layers: LayeredFile.h
        m_info.pages = 1;
        m_info.flags &= ~MorePages;
    }
    return m_lastError = ReadPageInfo(0);
}

void Image::CloseDecoder()
{
    const std::lock_guard guard(m_lock);
    m_session.reset();
    m_handle.reset();
    if (m_source)
        m_source->Close();
}

void Image::ReadInfoOnce()
{
    if (m_infoRead || m_handle || !m_source)
        return;
    OpenDecoder();
    CloseDecoder();
    m_infoRead = true;
}

bool Image::CanOpen()
{
    if (m_handle)
        return true;
    const int result = OpenDecoder();
    CloseDecoder();
    m_infoRead = true;
    return result == PlugInOk;
}

int Image::ReadPageInfo(int page)
{
    while (int(m_pages.size()) <= page) {
        if (!m_handle)
            return PlugInWrongState;
        if (!m_pages.empty() && m_info.code == FormatId("ORVC"))
            return PlugInNoPage;
        auto record = std::make_unique<Page>();
        if (const int result = m_handle->GetPageInfo(uint32_t(m_pages.size()), record->info))
            return result;
        record->isTurned = IsTurnedWhenDecoded(m_decoder);
        if (m_pages.empty())
            FindDevelopment(*record);
        m_pages.push_back(std::move(record));
        m_info.pages = std::max(m_info.pages, uint32_t(m_pages.size()));
    }
    return PlugInOk;
}

int Image::ReadAllPageInfo()
{
    if (const int result = OpenDecoder()) {
        CloseDecoder();
        return result;
    }
    for (int page = 0; ReadPageInfo(page) == PlugInOk; ++page) { }
    CloseDecoder();
    m_allPageInfoRead = true;
    return PlugInOk;
}

int Image::SetCurrentPage(int page)
{
    CloseDecoder();
    if (page < 0)
        return PlugInNoPage;
    if (page >= int(m_pages.size())) {
        const bool found = OpenDecoder() == PlugInOk && ReadPageInfo(page) == PlugInOk;
        CloseDecoder();
        if (!found)
            return m_lastError = PlugInNoPage;
    }
    m_currentPage = page;
    return PlugInOk;
}

QString Image::GetSourceName() const
{
    return m_source ? m_source->GetName() : QString();
}

void Image::SetSourceName(const QString& name)
{
    if (m_source)
        m_source->SetName(name);
}

QString Image::GetErrorText() const
{
    const bool isOnline = IsBelowFolder(GetSourceName(), GetOnlineFolder());
    const QString own = m_decoder ? m_decoder->GetErrorText(m_lastError) : QString(),
                  name = ToDisplayName(GetFileNamePart(GetSourceName())),
                  text = isOnline ? Str(295501, "This file is in the online storage. Download it first.")
        : own.isEmpty()           ? Str(TextOfPlugInError(m_lastError))
                                  : own;
    return name.isEmpty() || m_lastError == PlugInOk ? text : Str(123436, "“%1”: %2").arg(name, text);
}

QString Image::GetNotice()
{
    ReadInfoOnce();
    return GetPageInfoFlags() & ORV_P_PREVIEW_ONLY ? Str(123437, "This camera is newer than the program.") : QString();
}

// ---- The image

uint32_t Image::GetFormatID()
{
    if (!m_infoRead && m_source && m_source->IsFormatFromName())
        return PlugInManager::GetInstance().GetFormatIdForPath(m_source->GetName());
    ReadInfoOnce();
    return m_info.code ? m_info.code : FormatIdUnknown;
}

int Image::GetPageCount()
{
    ReadInfoOnce();
    return int(m_info.pages);
}

uint32_t Image::GetHeaderValue()
{
    ReadInfoOnce();
    return m_info.flags;
}

bool Image::HasInfoFlag1()
{
    return GetHeaderValue() & MorePages;
}

bool Image::HasInfoFlag2()
{
    return GetHeaderValue() & MorePagesUncounted;
}

bool Image::IsRAW()
{
    ReadInfoOnce();
    return m_decoder && m_decoder->IsRaw();
}

bool Image::IsSVGDecoder()
{
    ReadInfoOnce();
    return m_decoder && m_decoder->GetFormats().size() == 1 && m_decoder->GetFormats()[0].code == FormatId("SVG");
}

bool Image::IsLayeredDocument()
{
    return GetFormatID() == FormatId("ORVC");
}

bool Image::IsAlphaCapableFormat()
{
    const uint32_t id = GetFormatID();
    return id == FormatId("ORVC") || id == FormatId("TIFF") || id == FormatId("PNG");
}

bool Image::IsAnimated()
{
    const int index = GetPageCount() > 1 && m_decoder ? m_decoder->FindFormat(m_info.code) : -1;
    return index >= 0 && m_decoder->GetFormats()[size_t(index)].flags & ORV_F_ANIMATED;
}

int Image::GetLoopCount()
{
    ReadInfoOnce();
    const Page* page = FindPage(0);
    return page ? int(page->info.loops) : 0;
}

// ---- Pages

Image::Page* Image::FindPage(int page) const
{
    const auto index = size_t(page < 0 ? m_currentPage : page);
    return index < m_pages.size() ? m_pages[index].get() : nullptr;
}

int Image::GetWidth(int page)
{
    ReadInfoOnce();
    const Page* record = FindPage(page);
    return record ? record->DecodedSize().width() : 0;
}

int Image::GetHeight(int page)
{
    ReadInfoOnce();
    const Page* record = FindPage(page);
    return record ? record->DecodedSize().height() : 0;
}

int Image::GetNativeWidth(int page)
{
    ReadInfoOnce();
    const Page* record = FindPage(page);
    return record ? record->NativeSize().width() : 0;
}

int Image::GetNativeHeight(int page)
{
    ReadInfoOnce();
    const Page* record = FindPage(page);
    return record ? record->NativeSize().height() : 0;
}

int Image::GetBitsPerPixel(int page)
{
    ReadInfoOnce();
    const Page* record = FindPage(page);
    return record ? int(record->info.bits * record->info.samples) : 0;
}

int Image::GetPageBitCount(int page) const
{
    const Page* record = FindPage(page);
    return record && record->Decoded() ? record->Decoded()->GetBitCount() : 0;
}

uint32_t Image::GetPageInfoFlags(int page) const
{
    const Page* record = FindPage(page);
    return record ? record->info.flags : 0;
}

bool Image::IsPageGreyscale(int page) const
{
    return GetPageInfoFlags(page) & GrayPage;
}

bool Image::IsHighBitDepth(int page) const
{
    const Page* record = FindPage(page);
    return record && record->info.bits > 8;
}

bool Image::GetPageValue(int page) const
{
    const Page* record = FindPage(page);
    return record && record->isFromPreview;
}

bool Image::IsPageQuarterRotated(int page) const
{
    const Page* record = FindPage(page);
    return record && record->isDecoded && record->LiesOnItsSide();
}

bool Image::IsPageNotAutoRotated(int page) const
{
    const Page* record = FindPage(page);
    return record && !record->isTurned;
}

QString Image::GetPageLabel(int page) const
{
    const Page* record = FindPage(page);
    return record
        ? QString::fromUtf8(record->info.label, qsizetype(qstrnlen(record->info.label, sizeof record->info.label)))
        : QString();
}

int Image::GetPageDelay(int page) const
{
    const Page* record = FindPage(page);
    return record ? int(record->info.delay_ms) : 0;
}

double Image::GetPageScaleX(int page)
{
    ReadInfoOnce();
    const Page* record = FindPage(page);
    if (!record || record->NativeSize().isEmpty())
        return 1;
    const QSize decoded = record->DecodedSize();
    const int width = record->rotation % 180 ? decoded.height() : decoded.width();
    return double(width) / record->NativeSize().width();
}

double Image::GetPageScaleY(int page)
{
    ReadInfoOnce();
    const Page* record = FindPage(page);
    if (!record || record->NativeSize().isEmpty())
        return 1;
    const QSize decoded = record->DecodedSize();
    const int height = record->rotation % 180 ? decoded.width() : decoded.height();
    return double(height) / record->NativeSize().height();
}

double Image::GetPageScale(int page)
{
    return (GetPageScaleX(page) + GetPageScaleY(page)) / 2;
}

// ---- Pixels

bool Image::IsPageLoaded(int page) const
{
    const Page* record = FindPage(page);
    return record && record->isDecoded;
}

bool Image::IsPageFullSize(int page) const
{
    const Page* record = FindPage(page);
    if (!record || !record->isDecoded)
        return false;
    const QSize decoded = record->DecodedSize();
    return (record->rotation % 180 ? decoded.transposed() : decoded) == record->NativeSize();
}

CDIBPtr Image::GetPageDIB(int page) const
{
    const Page* record = FindPage(page);
    return record ? record->deepDib : CDIBPtr();
}

CDIBPtr Image::GetPagePreviewDIB(int page) const
{
    const Page* record = FindPage(page);
    return record ? record->dib : CDIBPtr();
}

CDIBPtr Image::GetDisplayDIB(int page) const
{
    const Page* record = FindPage(page);
    return record ? record->Decoded() : CDIBPtr();
}

bool Image::MakePageDisplayDIB(int page)
{
    Page* record = FindPage(page);
    if (!record || record->deepDib.IsEmpty() || record->dib)
        return false;
    record->dib = IP_ConvertPixelFormat(record->deepDib, FormatBGR24);
    return !record->dib.IsEmpty();
}

bool Image::AttachDIB(const CDIBPtr& dib, QSize nativeSize)
{
    if (dib.IsEmpty())
        return false;
    if (m_pages.empty()) {
        m_pages.push_back(std::make_unique<Page>());
        m_currentPage = 0;
    }
    const QSize size = nativeSize.isEmpty() ? dib->GetSize() : nativeSize;
    Page& page = *FindPage(-1);
    page = {};
    page.info.width = uint32_t(size.width());
    page.info.height = uint32_t(size.height());
    page.info.bits = uint32_t(std::min(dib->GetBitCount(), 8));
    page.info.samples = dib->GetBitCount() < 9 ? 1 : 3;
    page.info.orientation = 1;
    page.isDecoded = true;
    (dib->Is16BitPerChannel() ? page.deepDib : page.dib) = dib;
    MakePageDisplayDIB(-1);

    m_info = {};
    m_info.code = FormatIdAttached;
    m_info.width = page.info.width;
    m_info.height = page.info.height;
    m_info.bits = page.info.bits;
    m_info.samples = page.info.samples;
    m_info.pages = 1;
    m_infoRead = m_allPageInfoRead = true;
    m_currentPage = 0;
    return true;
}

bool Image::RotatePage(int degrees)
{
    Page* page = FindPage(-1);
    if (!page || page->dib.IsEmpty() || degrees % 90 != 0 || degrees % 360 == 0)
        return false;
    const CDIBPtr turned = IP_Rotate90(page->dib, degrees);
    const CDIBPtr deep = page->deepDib ? IP_Rotate90(page->deepDib, degrees) : CDIBPtr();
    if (turned.IsEmpty() || (page->deepDib && deep.IsEmpty()))
        return false;
    page->dib = turned;
    page->deepDib = deep;
    page->rotation = (page->rotation + degrees % 360 + 360) % 360;
    return true;
}

int Image::GetCurrentPageRotation() const
{
    const Page* page = FindPage(-1);
    return page && page->dib ? page->rotation : 0;
}

void Image::ClearPage(int page)
{
    if (Page* record = FindPage(page)) {
        record->dib.Reset();
        record->deepDib.Reset();
        record->raw.reset();
        record->isDecoded = record->isFromPreview = false;
        record->rotation = 0;
    }
}

int Image::ClearPages(bool dropRecords)
{
    CloseDecoder();
    for (int page = 0; page < int(m_pages.size()); ++page)
        ClearPage(page);
    if (dropRecords && m_source) {
        m_pages.clear();
        m_info = {};
        m_infoRead = m_allPageInfoRead = false;
        m_decoder = nullptr;
        m_currentPage = 0;
    }
    return int(m_pages.size());
}

} // namespace orv
