#include "Products/Mirell/Chrome/CNoticeBar.h"

#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QMainWindow>
#include <QPushButton>
#include <QToolButton>

using namespace Qt::StringLiterals;

CNoticeBar::CNoticeBar(QMainWindow* frame, const QString& sentence, const QString& action, std::function<void()> accept)
    : QToolBar(frame)
{
    setObjectName(u"NoticeBar"_s);
    setMovable(false);
    auto* text = new QLabel(sentence);
    text->setTextFormat(Qt::PlainText);
    QPushButton* mend = PushButton(action);
    connect(mend, &QPushButton::clicked, this, std::move(accept));
    QToolButton* close = IconButton(u"x"_s, orv::Str(59006));
    connect(close, &QToolButton::clicked, this, &QObject::deleteLater);

    auto* strip = new QWidget;
    auto* row = new QHBoxLayout(strip);
    row->setContentsMargins(8, 0, 0, 4);
    row->setSpacing(12);
    row->addWidget(IconPicture(u"exclamation-triangle"_s, 16));
    row->addWidget(text);
    row->addWidget(mend);
    row->addStretch();
    row->addWidget(close);
    strip->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    addWidget(strip);

    frame->addToolBarBreak();
    frame->addToolBar(this);
}
