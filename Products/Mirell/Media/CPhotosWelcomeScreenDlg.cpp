#include "Products/Mirell/Media/CPhotosWelcomeScreenDlg.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using orv::TextId;

namespace {

constexpr int s_width = 560, s_iconSize = 28;

constexpr struct {
    const char* icon;
    int what, how;
} s_lines[] = {
    {"images", TextId(170031, "All your pictures and videos in one place"),
        TextId(170032, "Whatever folder they lie in. Ctrl and the wheel make them larger or smaller.")},
    {"calendar3", TextId(170033, "A timeline to travel along"),
        TextId(170034, "Group them by month or year, and open the timeline at the right.")},
    {"star", TextId(170035, "Only the best, if you like"),
        TextId(170036, "The stars, labels and the tag above the list choose what you see.")},
    {"play-circle", TextId(170037, "A closer look"), TextId(170038, "A double click enlarges a picture or plays")},
};

} // namespace

CPhotosWelcomeScreenDlg::CPhotosWelcomeScreenDlg(QWidget& frame)
    : CMirellDialog(&frame, orv::Str(170030, "Welcome to Media mode"), s_width)
{
    for (const auto& [icon, what, how] : s_lines) {
        auto* const texts = new QVBoxLayout;
        texts->setSpacing(Look::Step / 2);
        texts->addWidget(Heading(orv::Str(what)));
        QLabel* const note = Note(orv::Str(how));
        note->setWordWrap(true);
        texts->addWidget(note);
        auto* const row = new QHBoxLayout;
        row->setSpacing(Look::GroupGap);
        row->addWidget(IconPicture(QString::fromLatin1(icon), s_iconSize), 0, Qt::AlignTop);
        row->addLayout(texts, 1);
        Body()->addLayout(row);
        Body()->addSpacing(Look::RowGap);
    }
    QPushButton* const begin = PushButton(orv::Str(170039, "Show my pictures"), ButtonKind::Default);
    connect(begin, &QPushButton::clicked, this, &QDialog::accept);
    SetButtons({nullptr, begin});
}
