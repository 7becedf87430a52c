#include "Common/ThemeLib/MirellMessageBox.h"
#include "tools/control-gallery/Scenes.h"

#include <QTimer>
#include <QWidget>

using namespace Qt::StringLiterals;

// Asks at once; the picture shows the question.
QWidget* MakeMessageScene()
{
    QTimer::singleShot(0, [] {
        static MessageAnswer s_remembered = MessageAnswer::None;
        MirellMessageBox(nullptr,
            u"Delete 3 pictures? They move to the trash and can be brought back from there. Their keywords and "
            "ratings stay in the catalog."_s,
            MessageButtons::OkCancel, MessageIcon::Question,
            {.action = u"Delete"_s,
                .title = u"Delete"_s,
                .picture = u"trash3"_s,
                .checkText = u"Don't ask again"_s,
                .remembered = &s_remembered});
    });
    auto* window = new QWidget;
    window->resize(300, 100);
    return window;
}
