#include "Products/Mirell/CreationWizards/Frame/PageFiles.h"

#include "Common/PImage/CDIB.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Machine.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/OutputPage.h"
#include "Common/Threads/CMemoryGate.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <atomic>
#include <mutex>
#include <set>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

class CPageFileMaker {
public:
    CPageFileMaker(const PageFilesOrder& order, const Progress& progress)
        : m_order(order)
        , m_progress(progress)
        , m_made(size_t(order.pictures.GetCount()))
    {
    }

    Result<std::vector<PageFile>> Run()
    {
        const int count = m_order.pictures.GetCount();
        OnSeveralThreads(std::min(GetProcessorCount(), count), [this, count] {
            for (int picture = m_next++; picture < count && GoesOn(); picture = m_next++) {
                if (const Result<> made = Make(picture); !made)
                    Fail(made.error());
                ++m_done;
            }
        });
        if (m_failure)
            return tl::unexpected(*m_failure);
        if (!m_unreadable.empty())
            return NameUnreadable();
        std::vector<PageFile> files;
        for (std::vector<PageFile>& pages : m_made)
            std::ranges::move(pages, std::back_inserter(files));
        return files;
    }

private:
    [[nodiscard]] bool GoesOn()
    {
        if (!m_hasEnded && m_progress && !m_progress(m_done, m_order.pictures.GetCount()))
            Fail({.message = "cancelled", .code = ECANCELED});
        return !m_hasEnded;
    }

    void Fail(const Error& error)
    {
        const std::lock_guard lock(m_lock);
        if (!m_failure)
            m_failure = error;
        m_hasEnded = true;
    }

    Result<> Make(int picture)
    {
        const DirEntryRefCountPtr entry = m_order.pictures[picture];
        const auto refuse = [&](int error) -> Result<> {
            if (m_order.skips) {
                m_made[size_t(picture)] = {{.picture = picture}};
                return {};
            }
            if (error == PlugInNoMemory)
                return Failure(Str(266060, "“%1” needs more memory than there is, so nothing was written.")
                                   .arg(entry->GetDisplayName())
                                   .toStdString(),
                    ENOMEM);
            const std::lock_guard lock(m_lock);
            m_unreadable.insert(picture);
            return {};
        };
        const std::shared_ptr<Image> image = entry->GetImage();
        if (!image || !image->CanOpen())
            return refuse(image ? image->GetLastError() : PlugInOk);
        const int pageCount = m_order.allPages ? CountOutputPages(*image) : 1;
        for (int page = 0; page < pageCount && GoesOn(); ++page) {
            image->SetCurrentPage(page);
            const CMemoryGate::CPlace room(m_memory, EstimateBytes(*image));
            const Result<CDIBPtr> pixels = MakeOutputPage(*image,
                {.page = page,
                    .box = IsInVain() ? QSize(TrySide, TrySide) : GetBox(*image),
                    .progress = [this](int, int) { return GoesOn(); }});
            if (m_hasEnded)
                break;
            if (!pixels)
                return refuse(pixels.error().code);
            if (IsInVain())
                continue;
            const QString path = PathCombine(m_order.folder.GetPath(), u"%1-%2.jpg"_s.arg(picture).arg(page));
            const int saved = SaveDIB(*pixels, FormatId("JPG"), path, m_order.jpegOptions);
            if (saved == PlugInNoMemory)
                return refuse(saved);
            if (saved != PlugInOk)
                return tl::unexpected(ExplainTemporaryFolder(saved == PlugInDiskFull ? ENOSPC : EIO));
            m_made[size_t(picture)].push_back({picture, page, pageCount, (*pixels)->GetSize(), path});
        }
        return {};
    }

    // Once there is an unreadable one, the others are only tried, quickly: people want to know of all at once.
    [[nodiscard]] bool IsInVain()
    {
        const std::lock_guard lock(m_lock);
        return !m_unreadable.empty();
    }
    Result<std::vector<PageFile>> NameUnreadable() const
    {
        constexpr size_t most = 20;
        QStringList names;
        for (const int picture : m_unreadable)
            names.append(ToDisplayName(m_order.pictures[picture]->GetPath()));
        if (names.size() == 1)
            return Failure(
                Str(266004, "“%1” can't be read, so nothing was written. The file").arg(names[0]).toStdString(),
                EBADMSG);
        if (names.size() > qsizetype(most))
            names = names.first(most) << u"…"_s;
        return Failure((Str(266059, "%1 pictures can't be read, so nothing was written.")
                               .arg(QLocale().toString(qulonglong(m_unreadable.size())))
                           + u'\n' + names.join(u'\n'))
                           .toStdString(),
            EBADMSG);
    }

    // JPEG files end there: a longer panorama is made smaller.
    [[nodiscard]] QSize GetBox(Image& image) const
    {
        constexpr int mostSide = 65500;
        if (std::max(image.GetNativeWidth(), image.GetNativeHeight()) <= mostSide)
            return m_order.box;
        const auto side = [](int wanted) { return wanted > 0 ? wanted : mostSide; };
        return {side(m_order.box.width()), side(m_order.box.height())};
    }

    // Decoded, converted and written: about three copies of its pixels.
    static uint64_t EstimateBytes(Image& image)
    {
        const uint64_t bytesPerPixel = image.IsRAW() || image.IsHighBitDepth() ? 24 : 10;
        return uint64_t(std::max(image.GetNativeWidth(), 1)) * uint64_t(std::max(image.GetNativeHeight(), 1))
            * bytesPerPixel;
    }

    static constexpr int TrySide = 64;
    static constexpr uint64_t s_mostMemory = uint64_t(1) << 30;

    const PageFilesOrder& m_order;
    const Progress& m_progress;
    CMemoryGate m_memory{std::min(GetMachineFacts().memoryFree / 2, s_mostMemory)};
    std::atomic<int> m_next = 0, m_done = 0;
    std::atomic<bool> m_hasEnded = false;
    std::vector<std::vector<PageFile>> m_made; // each by one thread
    std::mutex m_lock;                         // guards what follows
    std::set<int> m_unreadable;
    std::optional<Error> m_failure;
};

} // namespace

Result<std::vector<PageFile>> MakePageFiles(const PageFilesOrder& order, const Progress& progress)
{
    if (order.folder.GetPath().isEmpty())
        return tl::unexpected(ExplainTemporaryFolder(order.folder.GetError()));
    return CPageFileMaker(order, progress).Run();
}

Error ExplainTemporaryFolder(int reason)
{
    return {.message = Str(167119, "The pages can't be written to the folder")
                           .arg(ToDisplayName(GetKnownFolder(KnownFolder::Temporary)), qt_error_string(reason))
                           .toStdString(),
        .code = reason};
}
