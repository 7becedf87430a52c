#include "Products/Mirell/Chrome/CNoticeBar.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPaintEvent>
#include <QPushButton>
#include <QToolButton>

using namespace Qt::StringLiterals;

CNoticeBar::CNoticeBar(
    CModeFrameWnd* frame, const QString& sentence, const QString& action, std::function<void()> accept)
    : QWidget(frame)
{
    setObjectName(u"NoticeBar"_s);
    auto* text = new QLabel(sentence);
    text->setTextFormat(Qt::PlainText);
    text->setWordWrap(sentence.size() > 120); // with a path in it
    QPushButton* mend = PushButton(action);
    AddButton(mend, std::move(accept));
    if (action.isEmpty())
        mend->hide();
    QToolButton* close = IconButton(u"x"_s, orv::Str(59006, "Close"));
    AddButton(close, [this] { deleteLater(); });
    const auto rememberFocus = [this, frame](const QWidget* before, QWidget* now) {
        if (frame->centralWidget() && frame->centralWidget()->isAncestorOf(now))
            m_lastInMiddle = now;
        // Qt looks for the next field when a pane closes. Nobody has gone here then: the next key is for the pictures.
        else if (isAncestorOf(now) && before && !(before->isVisible() && before->isEnabled()))
            m_lastInMiddle ? m_lastInMiddle->setFocus() : now->clearFocus();
    };
    connect(qApp, &QApplication::focusChanged, this, rememberFocus);
    rememberFocus(nullptr, frame->focusWidget());

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(Look::PaneMargin, 6, 6, 6);
    row->setSpacing(12);
    row->addWidget(IconPicture(u"info-circle"_s, 16));
    row->addWidget(text, text->wordWrap() ? 100 : 0);
    row->addWidget(mend);
    row->addStretch();
    row->addWidget(close);
    frame->menuWidget()->layout()->addWidget(this); // not a tool bar: those belong to the layout that is kept
}

// Whoever answers by keyboard goes on with the pictures. Qt would go to the next button of the caption bar.
void CNoticeBar::AddButton(QAbstractButton* button, std::function<void()> accept)
{
    connect(button, &QAbstractButton::clicked, this, [this, button, accept = std::move(accept)] {
        if (button->hasFocus() && m_lastInMiddle)
            m_lastInMiddle->setFocus();
        accept();
    });
}

bool CNoticeBar::event(QEvent* event)
{
    if (event->type() == QEvent::ShortcutOverride)
        switch (static_cast<QKeyEvent*>(event)->key()) {
        case Qt::Key_Space: // these have another meaning in the window, such as the next picture
        case Qt::Key_Return:
        case Qt::Key_Enter:
        case Qt::Key_Escape:
            event->accept();
            return true;
        default:
            break;
        }
    return QWidget::event(event);
}

// Qt leaves Enter to the buttons of dialogs.
void CNoticeBar::keyPressEvent(QKeyEvent* event)
{
    auto* const button = qobject_cast<QAbstractButton*>(focusWidget());
    if (button && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        button->click();
    else if (m_lastInMiddle && event->key() == Qt::Key_Escape)
        m_lastInMiddle->setFocus(); // it can wait
    else
        QWidget::keyPressEvent(event);
}

void CNoticeBar::AddAction(const QString& action, std::function<void()> accept)
{
    QPushButton* const button = PushButton(action);
    AddButton(button, std::move(accept));
    auto* const row = static_cast<QHBoxLayout*>(layout());
    const int place = row->count() - 2; // before the room and Close
    row->insertWidget(place, button);
    setTabOrder(row->itemAt(place - 1)->widget(), button);
}

void CNoticeBar::paintEvent(QPaintEvent* event)
{
    QPainter(this).fillRect(event->rect(), Look::Select());
}
