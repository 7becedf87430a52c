#include "Common/ThemeLib/Color/CAdvancedColorPickerDialog.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "tools/control-gallery/Scenes.h"

#include <QTimer>
#include <QWidget>

#include <thread>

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

QWidget* MakeColorScene()
{
    return new CAdvancedColorPickerDialog(nullptr, QColor(0xFF8000));
}

// Works until it is cancelled.
QWidget* MakeProgressScene()
{
    auto* window = new QWidget;
    window->resize(300, 100);
    QTimer::singleShot(0, window, [window] {
        CMirellMarqueeProgressDialog::Run(window,
            {.title = u"Export"_s,
                .work =
                    [](MP_Callbacks& progress) {
                        progress.SetText(u"Picture 3 of 8"_s);
                        progress.SetPos(3, 8);
                        progress.SetText(u"Writing garden.jpg"_s, 1);
                        for (int done = 60; !progress.IsCancelled(); done = (done + 1) % 100) {
                            progress.SetPos(done, 100, 1);
                            std::this_thread::sleep_for(std::chrono::milliseconds(100));
                        }
                        return true;
                    },
                .hasSecondLine = true,
                .showDelayMs = 0});
    });
    return window;
}

QWidget* MakeScreenMessageScene()
{
    auto* window = new QWidget;
    window->resize(600, 400);
    ShowScreenMessage(window, u"Last picture"_s, std::chrono::hours(1));
    return window;
}
