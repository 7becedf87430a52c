#include "reel/CFramePictures.h"

#include "Common/Metadata/RelatedPaths.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/DecoderSession.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/PathUtils.h"
#include "reel/FramePainting.h"

#include <QLoggingCategory>
#include <QRandomGenerator>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

Q_LOGGING_CATEGORY(logPictures, "orv.frames")

using Clock = std::chrono::steady_clock;

constexpr int s_mostFailures = 20; // one after the other; then it rests until it is time for the next picture

class CStopToken final : public RImage::CDecodeImageCancel {
public:
    explicit CStopToken(const std::stop_token& stop)
        : m_stop(stop)
    {
    }
    [[nodiscard]] bool IsCancelled() const override { return m_stop.stop_requested(); }

private:
    const std::stop_token& m_stop;
};

} // namespace

QImage LoadFramePicture(const QString& path, QSize area, const std::stop_token& stop)
{
    // What was developed of a camera file lies beside it.
    const QString developed = FindDevelopedPathOf(path);
    const auto image = OpenImageShared(developed.isEmpty() ? path : developed);
    DecodeParams params;
    params.width = area.width();
    params.height = area.height();
    if (image->CanOpen()) { // else decoding says why not
        params.mode = image->IsRAW() ? DecodeMode::RawPreview : DecodeMode::Thumbnail;
        if (image->GetPageInfoFlags() & PageIsScalable) // drawings are sharp at every size
            params.targetArea = area.width() * area.height();
    }
    const CStopToken cancel(stop);
    if (!image->DecodeInSteps(params, nullptr, &cancel) && image->GetLastError() != PlugInDamaged) {
        if (!stop.stop_requested())
            qCWarning(logPictures) << "can't load" << path << image->GetErrorText();
        return {};
    }
    QImage picture = ToQImage(ConvertToUsualColours(image->GetPagePreviewDIB(), image->GetColorProfile()));
    if (picture.width() <= 2 || picture.height() <= 2)
        return {};
    const QSize size = FitPictureRect(picture.size(), {{}, area}).size();
    if (picture.size() != size)
        picture = picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    return std::move(picture).convertToFormat(QImage::Format_RGB32);
}

void CFramePictures::SetArea(QSize area)
{
    if (std::exchange(m_area, area) != area && m_index >= 0)
        Load(m_index, m_path.isEmpty() ? Why::First : Why::Size);
}

void CFramePictures::ShowFolder(const FrameFolder& folder)
{
    m_folder = folder;
    m_picture = {};
    m_path.clear();
    m_list = {};
    m_index = -1;
    ++m_loadNumber;
    m_loads.QuitAll(false);
    m_isLoading = false;
    SetState(State::Reading);
    Scan(Place::First);
}

void CFramePictures::Scan(Place place)
{
    m_scans.QuitAll(false);
    m_scans.Start(u"Pictures of a frame"_s,
        [this, port = m_port, folder = m_folder, place, number = ++m_scanNumber](CThreadStore::CQuitThread& quit) {
            const Clock::time_point begin = Clock::now();
            const auto tellFirst = [&](const PictureList& some) {
                port.Post([=, this] {
                    if (number == m_scanNumber && place == Place::First)
                        TakeList(some, place);
                });
            };
            const auto result = std::make_shared<ScanResult>(ScanFolder(folder, quit.GetStopToken(), tellFirst));
            const Clock::duration time = Clock::now() - begin;
            port.Post([=, this] {
                if (number != m_scanNumber)
                    return;
                m_nextScan = Clock::now() + 20 * time; // large empty trees aren't read all day
                if (result->pictures.Count() > 0)
                    return TakeList(std::move(result->pictures), place);
                m_list = {};
                m_picture = {};
                m_path.clear();
                SetState(result->isFolderThere ? State::Empty : State::FolderIsGone);
            });
        });
}

void CFramePictures::TakeList(PictureList pictures, Place place)
{
    m_list = std::move(pictures);
    if (place == Place::First)
        m_failures = 0;
    m_index = place == Place::Kept ? m_list.FindPlace(m_lostPath) - 1 : -1;
    SetState(State::HasPictures);
    if (const int next = PickNext(); m_list.At(next) == m_path) // some were known before all were
        m_index = next;
    else
        Load(next, Why::First);
}

void CFramePictures::SetState(State state)
{
    if (std::exchange(m_state, state) != state)
        Q_EMIT StateChanged();
}

int CFramePictures::PickNext() const
{
    const int count = m_list.Count();
    if (count == 0)
        return -1;
    return m_order == FrameOrder::Random ? QRandomGenerator::global()->bounded(count) : (m_index + 1) % count;
}

void CFramePictures::GoOn()
{
    if (m_isLoading) // it takes longer than a picture is shown
        return;
    const bool isGoing = Go(Why::Time);
    if (!isGoing && m_state != State::Reading && Clock::now() > m_nextScan) // its disk may be there now
        Scan(Place::First);
}

bool CFramePictures::Go(Why why)
{
    const bool isBack = why == Why::Previous, isByHand = isBack || why == Why::Next;
    const bool isAtEnd = isBack ? m_index < 1 : m_index >= m_list.Count() - 1;
    if (m_list.Count() == 0 || (isByHand && isAtEnd && m_order == FrameOrder::ByName))
        return false;
    Load(isBack && m_order == FrameOrder::ByName ? m_index - 1 : PickNext(), why);
    return true;
}

void CFramePictures::Load(int index, Why why)
{
    const QString path = why == Why::Size ? m_path : m_list.At(index);
    m_index = index;
    m_loads.QuitAll(false);
    const auto load
        = [this, port = m_port, path, why, area = m_area, number = ++m_loadNumber](CThreadStore::CQuitThread& quit) {
              const QImage picture = LoadFramePicture(path, area, quit.GetStopToken());
              const bool isGone = picture.isNull() && !FileExists(path);
              port.Post([=, this] {
                  if (number == m_loadNumber)
                      TakePicture(path, picture, why, isGone);
              });
          };
    m_isLoading = m_loads.Start(u"Picture of a frame"_s, load) != 0;
}

void CFramePictures::TakePicture(const QString& path, const QImage& picture, Why why, bool isGone)
{
    m_isLoading = false;
    if (!picture.isNull()) {
        const bool isOther = std::exchange(m_path, path) != path;
        m_picture = picture;
        m_failures = 0;
        SetState(State::HasPictures);
        Q_EMIT PictureChanged(why == Why::Time && isOther); // the only one doesn't fade into itself
        return;
    }
    if (why == Why::Size)
        return;
    if (isGone && m_failures < 2) { // others may have gone with it
        ++m_failures;
        m_lostPath = path;
        Scan(Place::Kept);
    } else if (++m_failures >= std::min(s_mostFailures, m_list.Count()) || !Go(why)) {
        m_failures = 0;
        if (m_picture.isNull())
            SetState(State::NoneCanBeRead);
    }
}
