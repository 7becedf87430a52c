#include "Products/Mirell/Online/Frame/COnlineFrameStartingView.h"

#include "Common/ThemeLib/CMirellEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QPointer>
#include <QPushButton>

using namespace Qt::StringLiterals;
using orv::Str;

COnlineFrameStartingView::COnlineFrameStartingView()
    : m_room(new QVBoxLayout(this))
{
}

void COnlineFrameStartingView::Show(QWidget* content, QWidget* focus)
{
    const bool hadFocus = isAncestorOf(QApplication::focusWidget());
    delete std::exchange(m_content, content);
    if (content)
        m_room->addWidget(content);
    setFocusProxy(focus);
    if (focus && (hadFocus || isVisible()))
        focus->setFocus();
}

void COnlineFrameStartingView::ShowNothing()
{
    Show(nullptr, nullptr);
}

void COnlineFrameStartingView::ShowAddressField(const QString& address)
{
    auto* const form = new QWidget;
    auto* const row = new QHBoxLayout(form);
    row->setContentsMargins(0, 0, 0, 0);
    auto* const field = new CMirellEdit;
    field->setObjectName(u"OnlineAddress"_s);
    field->setAccessibleName(Str(295101, "Address"));
    field->setPlaceholderText(u"storage.example"_s);
    field->setFixedWidth(280);
    field->setText(address);
    QPushButton* const connectButton = PushButton(Str(295102, "Connect"), ButtonKind::Default);
    const auto take = [this, field = QPointer(field)] {
        if (!field)
            return;
        if (!field->text().trimmed().isEmpty())
            Q_EMIT AddressTyped(field->text().trimmed());
        else
            field->setFocus();
    };
    connect(field, &QLineEdit::returnPressed, this, take, Qt::QueuedConnection); // this form may go meanwhile
    connect(connectButton, &QPushButton::clicked, this, take, Qt::QueuedConnection);
    row->addWidget(field);
    row->addWidget(connectButton);
    Show(EmptyState(u"cloud"_s, Str(22948, "Store and share your pictures online"),
             Str(295103, "Enter the address of your online storage. Until then, nothing leaves this computer."), form),
        field);
}

void COnlineFrameStartingView::ShowOpenElsewhere()
{
    QPushButton* const go = PushButton(Str(295105, "Go to that window"), ButtonKind::Default);
    connect(go, &QPushButton::clicked, this, &COnlineFrameStartingView::OtherWindowWanted, Qt::QueuedConnection);
    Show(EmptyState(u"window-stack"_s, Str(295104, "Your online storage is open in another window"),
             Str(295106, "Only one window at a time shows it."), go),
        go);
}

void COnlineFrameStartingView::ShowUnavailable(const QString& why)
{
    auto* const ways = new QWidget;
    auto* const row = new QHBoxLayout(ways);
    row->setContentsMargins(0, 0, 0, 0);
    QPushButton* const other = PushButton(Str(295107, "Change the address"));
    QPushButton* const again = PushButton(Str(21992, "Try again"), ButtonKind::Default);
    // They go while they are pressed.
    connect(other, &QPushButton::clicked, this, &COnlineFrameStartingView::OtherAddressWanted, Qt::QueuedConnection);
    connect(again, &QPushButton::clicked, this, &COnlineFrameStartingView::RetryWanted, Qt::QueuedConnection);
    row->addWidget(other);
    row->addWidget(again);
    Show(EmptyState(u"cloud-slash"_s, Str(21991, "The online storage isn't available"), why, ways), again);
}
