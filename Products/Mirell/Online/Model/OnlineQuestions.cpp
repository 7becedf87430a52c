#include "Products/Mirell/Online/Model/OnlineQuestions.h"

#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDeadlineTimer>
#include <QThreadPool>

#include <mutex>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr QSize s_pictureBox(320, 240);
constexpr auto s_patience = 1500ms; // with a service that is slow

std::array<QImage, 2> LoadPictures(QWidget* owner, const DirEntryRefCountPtr& one, const DirEntryRefCountPtr& other)
{
    struct Shared { // a late worker still has it
        std::mutex lock;
        std::array<QImage, 2> pictures;
        int left = 2;
    };
    const auto shared = std::make_shared<Shared>();
    for (const size_t i : {0, 1})
        QThreadPool::globalInstance()->start([shared, i, entry = i == 0 ? one : other] {
            const QImage picture = entry ? MakeThumbnail(*entry, s_pictureBox, {}) : QImage();
            const std::lock_guard guard(shared->lock);
            shared->pictures[i] = picture;
            --shared->left;
        });
    CMirellGenericProgress wait(owner, {}, int(2 * s_patience.count())); // it is over before it would be seen
    wait.WaitUntil([shared, end = QDeadlineTimer(s_patience)] {
        const std::lock_guard guard(shared->lock);
        return shared->left == 0 || end.hasExpired();
    });
    const std::lock_guard guard(shared->lock);
    return shared->pictures;
}

FileQuestion::File Describe(const QString& heading, const CollidingFile& file, const QImage& picture)
{
    FileQuestion::File card{heading, picture, u"file-earmark-image"_s, {}};
    if (file.size > 0)
        card.facts << orv::FormatByteSize(uint64_t(file.size));
    if (file.modified.isValid())
        card.facts << orv::FormatDateTime(file.modified);
    return card;
}

} // namespace

FileDecision AskOnlineCollision(
    QWidget* owner, const QString& name, const CollidingFile& there, const CollidingFile& incoming, bool mayRepeat)
{
    const auto [old, coming] = LoadPictures(owner, there.entry, incoming.entry);
    // Enter keeps both files as they are.
    return AskFileQuestion(owner,
        {.text = Str(295181, "There is already a file named “%1”.").arg(name),
            .choices
            = {{TextId(122053, "Skip"), FileOpAnswer::Skip}, {TextId(122052, "Replace"), FileOpAnswer::Replace}},
            .files
            = {Describe(Str(120106, "In the folder"), there, old), Describe(Str(120107, "New"), incoming, coming)},
            .mayRepeat = mayRepeat});
}
