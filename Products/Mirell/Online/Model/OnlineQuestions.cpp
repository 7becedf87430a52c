#include "Products/Mirell/Online/Model/OnlineQuestions.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

FileQuestion::File Describe(const QString& heading, const CollidingFile& file)
{
    FileQuestion::File card{heading, file.thumbnail, u"file-earmark-image"_s, {}};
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
    // Enter keeps both files as they are.
    return AskFileQuestion(owner,
        {.text = Str(295181, "There is already a file named “%1”.").arg(name),
            .choices
            = {{TextId(122053, "Skip"), FileOpAnswer::Skip}, {TextId(122052, "Replace"), FileOpAnswer::Replace}},
            .files = {Describe(Str(120106, "In the folder"), there), Describe(Str(120107, "New"), incoming)},
            .mayRepeat = mayRepeat});
}

bool MayDeleteOnline(QWidget* owner, int count, const QString& folder)
{
    const QString text = !folder.isEmpty() ? Str(21900, "Delete the folder “%1” and everything in it from").arg(folder)
        : count == 1                       ? Str(21955, "Delete this file from the online storage?")
                                           : Str(21904, "Delete these %1 items from the online storage?").arg(count);
    return MirellMessageBox(owner, text, MessageButtons::OkCancel, MessageIcon::Warning,
               {.action = Str(122044, "Delete"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}
