#include "Common/RImage/View/CPageLoader.h"

#include "Common/PImage/Convert.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/RImage/DecoderSession.h"
#include "Common/Threads/LeftThreads.h"
#include "Common/Threads/ReleaseLater.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QThread>

#include <pthread.h>

#include <chrono>

namespace orv {

namespace {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr size_t FramesLimit = 256 << 20; // of an animation, in memory
constexpr auto RedrawEvery = 60ms;

} // namespace

class CPageLoader::CWorker {
public:
    CWorker();
    CWorker(UiPort ui, Answer answer);
    ~CWorker() { m_thread.join(); }

    void Load(PageOrder order);
    void Stop();
    void HandOver(UiPort ui, Answer answer, std::shared_ptr<CColorManager> colours);
    [[nodiscard]] bool IsBusy() const { return m_isBusy; }

    void End(); // doesn't wait
    [[nodiscard]] bool HasEnded(std::chrono::milliseconds most);
    [[nodiscard]] QString GetPath(); // of the picture that is decoded

private:
    class CJob;

    void Run();
    void Tell(ViewPage page, const QByteArray& profile, uint64_t number);
    [[nodiscard]] bool IsOutdated(uint64_t number) const { return m_number != number; }

    std::shared_ptr<std::atomic<uint64_t>> m_current = std::make_shared<std::atomic<uint64_t>>(0);
    std::atomic<uint64_t>& m_number = *m_current; // of the newest order; answers to older ones are dropped

    std::mutex m_lock; // guards what follows, up to the thread
    std::condition_variable m_changed;
    UiPort m_ui;
    std::shared_ptr<Answer> m_answer;               // null until there is a window; only its thread calls or changes it
    std::shared_ptr<CColorManager> m_screenColours; // of the window that took over
    ViewPage m_untold;                              // the latest, while nobody listens
    QByteArray m_untoldProfile;
    bool m_hasUntold = false;
    PageOrder m_order;
    QString m_path;
    bool m_hasOrder = false, m_ends = false, m_hasEnded = false;

    std::atomic<bool> m_isBusy = false;
    std::thread m_thread; // last: it uses all of the above
};

// One order on its way through the decoder.
class CPageLoader::CWorker::CJob {
public:
    CJob(CWorker& loader, PageOrder order, uint64_t number)
        : m_loader(loader)
        , m_order(std::move(order))
        , m_number(number)
    {
    }

    void Run()
    {
        Image& image = *m_order.image;
        if (!image.CanOpen())
            return Fail();
        if (image.SetCurrentPage(m_order.page) != PlugInOk)
            image.SetCurrentPage(m_order.page = 0);
        ReadFacts();
        Tell();
        m_profile = image.GetColorProfile();
        m_page.colours
            = m_order.colours ? m_order.colours->GetTransform(m_profile) : CColorTransform::Make({m_profile, {}});
        if (m_page.isAnimated && m_order.animate)
            Animate();
        else
            DecodePage();
    }

private:
    [[nodiscard]] bool IsOutdated() const { return m_loader.IsOutdated(m_number); }

    void ReadFacts()
    {
        Image& image = *m_order.image;
        m_page.formatId = image.GetFormatID();
        m_page.pageCount = image.GetPageCount();
        m_page.page = image.GetCurrentPage();
        m_page.nativeSize = {image.GetNativeWidth(), image.GetNativeHeight()};
        m_page.bitsPerPixel = image.GetBitsPerPixel();
        m_page.isDrawing = image.GetPageInfoFlags() & PageIsScalable;
        int degrees = 0;
        bool isMirrored = false;
        m_page.isTurned = image.GetRotation(degrees, isMirrored) && (degrees != 0 || isMirrored);
        const ID_PlugIn* decoder = image.GetDecoder();
        int index = 0;
        m_page.isAnimated = m_page.pageCount > 1 && decoder
            && PlugInManager::GetInstance().FindDecoder(m_page.formatId, &index) == decoder
            && decoder->GetFormats()[size_t(index)].flags & ORV_F_ANIMATED;
    }

    void Tell() { m_loader.Tell(Turned(m_page, m_order.turnDegrees), m_profile, m_number); }

    void Fail()
    {
        m_page.error = m_order.image->GetLastError();
        m_page.errorText = m_order.image->GetErrorText();
        m_page.isComplete = true;
        Tell();
    }

    [[nodiscard]] DecodeParams Params() const
    {
        DecodeParams params;
        const QSize largest = LimitPixels(m_page.nativeSize, MaxShownPixels);
        QSize box = m_order.turnDegrees % 180 ? m_order.box.transposed() : m_order.box;
        if (largest != m_page.nativeSize)
            box = box.isEmpty() ? largest : box.boundedTo(largest);
        params.width = box.width();
        params.height = box.height();
        if (m_page.isDrawing && !m_order.box.isEmpty())
            params.targetArea = m_order.box.width() * m_order.box.height();
        params.mode = m_order.image->IsRAW() && m_order.useRawPreview ? DecodeMode::RawPreview : DecodeMode::Display;
        params.progress = [this](int, int) { return !IsOutdated(); };
        return params;
    }

    void TakePixels()
    {
        Image& image = *m_order.image;
        m_page.dib = image.GetDisplayDIB();
        m_page.decoded = image.GetDecodedRect();
        m_page.decodeMs = image.GetDecodeTime();
    }

    void DecodePage()
    {
        Image& image = *m_order.image;
        if (!image.BeginStepDecode(Params()))
            return Fail();
        auto shown = Clock::now();
        bool good = true;
        for (int rows = 16; good && !image.IsDecodeComplete(); rows = std::min(2 * rows, 1024)) {
            good = image.DecodeStep(rows);
            if (good && !image.IsDecodeComplete() && Clock::now() - shown > RedrawEvery) {
                shown = Clock::now();
                TakePixels();
                Tell();
            }
        }
        m_page.error = image.GetLastError();
        m_page.errorText = good ? image.GetNotice() : image.GetErrorText();
        image.EndStepDecode(true);
        TakePixels();
        if (m_page.error == PlugInDamaged && m_page.HasPixels())
            m_page.errorText += u' ' + Str(123439, "What could be read is shown.");
        m_page.isComplete = true;
        Tell();
        image.ClearPages(false); // the view holds the pixels now
    }

    // Frames are kept while they fit; longer animations are decoded anew in each round.
    void Animate()
    {
        Image& image = *m_order.image;
        std::vector<ViewPage> frames;
        std::vector<std::chrono::milliseconds> delays;
        const int rounds = image.GetLoopCount();
        size_t bytes = 0;
        auto next = Clock::now();
        for (int round = 0; (rounds == 0 || round < rounds) && !IsOutdated(); ++round) {
            if (frames.size() == size_t(m_page.pageCount)) {
                for (size_t i = 0; i < frames.size(); ++i) {
                    m_page = frames[i];
                    ShowAt(next, delays[i]);
                }
                continue;
            }
            DecodeParams params = Params();
            params.allPages = true;
            image.SetCurrentPage(0);
            if (!image.BeginStepDecode(params))
                return Fail();
            frames.clear();
            delays.clear();
            bytes = 0;
            for (int page = 0; page < m_page.pageCount && !IsOutdated(); ++page) {
                bool good = true;
                while (good && !image.IsPageLoaded(page))
                    good = image.DecodeStep(1 << 20);
                if (!good) {
                    m_page.error = image.GetLastError();
                    break; // what was readable goes on playing
                }
                m_page.page = page;
                m_page.dib = image.GetDisplayDIB(page);
                m_page.decoded = m_page.dib->GetRect();
                m_page.isComplete = true;
                image.ClearPage(page);
                const std::chrono::milliseconds delay(image.GetPageDelay(page) ? image.GetPageDelay(page) : 100);
                bytes += m_page.Bytes();
                if (bytes < FramesLimit) {
                    frames.push_back(m_page);
                    delays.push_back(delay);
                }
                ShowAt(next, delay);
            }
            image.EndStepDecode(false);
            if (m_page.error != 0) {
                m_page.pageCount = int(frames.size());
                if (frames.empty())
                    return Fail();
            }
        }
        image.ClearPages(false);
    }

    void ShowAt(Clock::time_point& next, std::chrono::milliseconds delay)
    {
        {
            std::unique_lock lock(m_loader.m_lock);
            m_loader.m_changed.wait_until(lock, next, [this] { return IsOutdated(); });
        }
        Tell();
        next = std::max(next, Clock::now() - delay) + delay;
    }

    CWorker& m_loader;
    PageOrder m_order;
    uint64_t m_number;
    ViewPage m_page;
    QByteArray m_profile;
};

CPageLoader::CWorker::CWorker(UiPort ui, Answer answer)
    : m_ui(std::move(ui))
    , m_answer(std::make_shared<Answer>(std::move(answer)))
    , m_thread([this] { Run(); })
{
}

CPageLoader::CWorker::CWorker()
    : m_thread([this] { Run(); })
{
}

void CPageLoader::CWorker::HandOver(UiPort ui, Answer answer, std::shared_ptr<CColorManager> colours)
{
    {
        const std::lock_guard guard(m_lock);
        m_ui = std::move(ui);
        if (!m_answer)
            m_answer = std::make_shared<Answer>();
        *m_answer = std::move(answer); // also for what is posted already
        m_screenColours = std::move(colours);
    }
    m_changed.notify_all();
}

void CPageLoader::CWorker::Tell(ViewPage page, const QByteArray& profile, uint64_t number)
{
    std::unique_lock lock(m_lock);
    if (IsOutdated(number))
        return;
    m_hasUntold = !m_answer;
    m_untold = m_hasUntold ? page : ViewPage();
    m_untoldProfile = profile;
    if (m_hasUntold)
        return;
    const UiPort ui = m_ui;
    const auto answer = m_answer;
    const auto colours = m_screenColours;
    lock.unlock();
    if (colours)
        page.colours = colours->GetTransform(profile);
    ui.Post([page, answer, current = m_current, number] {
        if (*current == number)
            (*answer)(page);
    });
}

void CPageLoader::CWorker::End()
{
    {
        const std::lock_guard guard(m_lock);
        m_ends = true;
        ++m_number;
    }
    m_changed.notify_all();
}

bool CPageLoader::CWorker::HasEnded(std::chrono::milliseconds most)
{
    std::unique_lock lock(m_lock);
    return m_changed.wait_for(lock, most, [this] { return m_hasEnded; });
}

QString CPageLoader::CWorker::GetPath()
{
    const std::lock_guard guard(m_lock);
    return m_path;
}

void CPageLoader::CWorker::Load(PageOrder order)
{
    {
        const std::lock_guard guard(m_lock);
        m_order = std::move(order);
        m_screenColours.reset(); // the order names them
        m_hasUntold = false;
        m_hasOrder = true;
        m_isBusy = true;
        ++m_number;
    }
    m_changed.notify_all();
}

void CPageLoader::CWorker::Stop()
{
    {
        const std::lock_guard guard(m_lock);
        m_order = {};
        m_hasOrder = m_hasUntold = false;
        ++m_number;
    }
    m_changed.notify_all();
}

void CPageLoader::CWorker::Run()
{
    pthread_setname_np(pthread_self(), "ImageView");
    std::unique_lock lock(m_lock);
    for (;;) {
        m_isBusy = m_hasOrder;
        m_changed.wait(lock, [this] { return m_hasOrder || m_ends || (m_hasUntold && m_answer); });
        if (m_ends) {
            m_hasEnded = true;
            m_changed.notify_all();
            return;
        }
        if (!m_hasOrder) { // it was ready before the window
            const ViewPage page = std::move(m_untold);
            const QByteArray profile = m_untoldProfile;
            const uint64_t number = m_number;
            lock.unlock();
            Tell(page, profile, number);
            lock.lock();
            continue;
        }
        m_hasOrder = false;
        m_path = m_order.image->GetSourceName();
        CJob job(*this, std::move(m_order), m_number);
        m_order = {};
        lock.unlock();
        job.Run();
        lock.lock();
    }
}

// ---- the one that others know

CPageLoader::CPageLoader(UiPort ui, Answer answer)
    : m_worker(std::make_shared<CWorker>(std::move(ui), std::move(answer)))
{
}

CPageLoader::CPageLoader()
    : m_worker(std::make_shared<CWorker>())
{
}

CPageLoader::~CPageLoader()
{
    m_worker->End();
    while (!m_worker->HasEnded(1s)) // others end much sooner
        if (IsSilent(m_worker->GetPath())) {
            LeaveThread();
            ReleaseLater(std::move(m_worker)); // once the disk answers
            return;
        }
}

void CPageLoader::Load(PageOrder order)
{
    m_worker->Load(std::move(order));
}

void CPageLoader::Stop()
{
    m_worker->Stop();
}

void CPageLoader::HandOver(UiPort ui, Answer answer, std::shared_ptr<CColorManager> colours)
{
    m_worker->HandOver(std::move(ui), std::move(answer), std::move(colours));
}

bool CPageLoader::IsBusy() const
{
    return m_worker->IsBusy();
}

EarlyPage DecodeEarly(const QString& path, PageOrder how)
{
    // Qt takes the first thread that it meets for the main one: that must not be the loader.
    QThread::currentThread();
    EarlyPage early{OpenImageShared(path), how.box, std::make_unique<CPageLoader>()};
    how.image = early.image;
    early.loader->Load(std::move(how));
    return early;
}

} // namespace orv
