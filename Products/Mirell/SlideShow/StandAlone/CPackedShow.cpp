#include "CPackedShow.h"

#include "Products/Mirell/SlideShow/Engine/ShowRecords.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

#include <sys/mman.h>
#include <unistd.h>

using namespace Qt::StringLiterals;
using Entry = CSlideShowPackage::OffsetEntry;

namespace {

// A sound that several slides may share. It is unpacked when the first of them comes and goes with the last: into
// memory that has a name as long as somebody holds it, so that a killed show leaves nothing behind.
class CPackedSound {
public:
    CPackedSound(std::shared_ptr<const CSlideShowPackage> package, Entry block)
        : m_package(std::move(package))
        , m_block(std::move(block))
    {
    }

    std::shared_ptr<const QString> GetPath()
    {
        const std::lock_guard guard(m_lock);
        std::shared_ptr<const QString> path = m_path.lock();
        if (!path)
            m_path = path = Unpack();
        return path;
    }

private:
    [[nodiscard]] std::shared_ptr<const QString> Unpack() const
    {
        const auto bytes = m_package->Read(m_block);
        const int memory = bytes ? memfd_create("orv-show", MFD_CLOEXEC) : -1;
        if (memory < 0)
            return nullptr;
        std::shared_ptr<const QString> path(
            new QString(u"/proc/%1/fd/%2"_s.arg(getpid()).arg(memory)), [memory](const QString* name) {
                close(memory);
                delete name;
            });
        for (qsizetype done = 0; done < bytes->size();) {
            const ssize_t written = write(memory, bytes->constData() + done, size_t(bytes->size() - done));
            if (written <= 0)
                return nullptr;
            done += written;
        }
        return path;
    }

    const std::shared_ptr<const CSlideShowPackage> m_package;
    const Entry m_block;
    std::mutex m_lock; // guards the path
    std::weak_ptr<const QString> m_path;
};

class CPackedSlide final : public ISlideSource {
public:
    CPackedSlide(std::shared_ptr<const CSlideShowPackage> package, Entry picture, const SlideRecord& record)
        : m_package(std::move(package))
        , m_picture(std::move(picture))
        , m_record(record)
    {
    }

    [[nodiscard]] Slide Load(int /*page*/, const SlideRequest& request, const std::stop_token& /*quit*/) const override
    {
        Slide slide{.header = m_record.header, .topText = m_record.caption, .footer = m_record.footer};
        if (auto bytes = m_package->Read(m_picture)) {
            QBuffer buffer(&*bytes);
            QImageReader reader(&buffer, "JPG");
            // Made smaller while it is decoded: Qt refuses to make images of more than 64 megapixels.
            if (const QSize size = reader.size(), box = request.box;
                !box.isEmpty() && (size.width() > box.width() || size.height() > box.height()))
                reader.setScaledSize(size.scaled(box, Qt::KeepAspectRatio).expandedTo({1, 1}));
            slide.picture = reader.read().convertToFormat(QImage::Format_RGB32);
        }
        if (sound)
            slide.audioFile = sound->GetPath();
        return slide;
    }

    std::shared_ptr<CPackedSound> sound;

private:
    const std::shared_ptr<const CSlideShowPackage> m_package;
    const Entry m_picture;
    const SlideRecord m_record;
};

} // namespace

orv::Result<> CPackedShow::Open(const QString& program)
{
    m_package = std::make_shared<CSlideShowPackage>();
    if (const orv::Result<> opened = m_package->Open(program, CSlideShowPackage::Mode::Read); !opened)
        return opened;
    const std::vector<Entry>& blocks = m_package->GetEntries();
    const auto isNamed = [](const Entry& block, const char* name) { return block.name == ShowBlock::Name(name); };
    if (blocks.empty() || !isNamed(blocks[0], ShowBlock::Settings))
        return orv::Failure("there is no show in it");
    const auto stored = m_package->Read(blocks[0]);
    const auto properties = stored ? ShowProperties::FromBytes(*stored) : std::nullopt;
    if (!properties)
        return orv::Failure("the settings are damaged");
    settings = properties->settings;
    settings.playsItemSounds = true;

    std::shared_ptr<CPackedSound> sound;
    std::shared_ptr<CPackedSlide> slide;
    const auto getFlag = [&](const Entry& block) {
        const auto bytes = m_package->Read(block);
        return bytes && bytes->size() >= 4 && qFromLittleEndian<int32_t>(bytes->constData()) != 0;
    };
    for (size_t i = 1; i < blocks.size(); ++i) {
        const Entry& block = blocks[i];
        if (isNamed(block, ShowBlock::Audio)) {
            if (!getFlag(block))
                sound.reset();
            if (slide)
                slide->sound = sound;
        } else if (isNamed(block, ShowBlock::AudioData)) {
            if (getFlag(block) && i + 1 < blocks.size())
                sound = std::make_shared<CPackedSound>(m_package, blocks[++i]);
            if (slide)
                slide->sound = sound;
        } else if (i == 1 && block.name.endsWith(QByteArrayView(".wma\0", 5))) {
            m_music = CPackedSound(m_package, block).GetPath();
            if (m_music)
                settings.music = {*m_music};
        } else if (const auto record = SlideRecord::FromBytes(block.name)) {
            slide = std::make_shared<CPackedSlide>(m_package, block, *record);
            items.push_back({.path = {},
                .source = slide,
                .transitions = GetTransitionsOf(record->transition),
                .transitionMs = record->transitionMs,
                .displayMs = record->slideMs});
        }
    }
    return items.empty() ? orv::Failure("there is no picture in it") : orv::Result<>();
}
