#include "Products/Mirell/Online/Share/CEmailEditCtrl.h"

#include "Common/ThemeLib/Controls/CChip.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QScrollArea>
#include <QTimer>

using orv::Str;

CEmailEditCtrl::CEmailEditCtrl()
    : m_field(new QLineEdit)
    , m_chips(new CChipList(m_field))
    , m_lines(new QScrollArea)
{
    m_field->setMinimumWidth(180);
    m_field->setAccessibleName(Str(5375, "Recipients"));
    m_field->setPlaceholderText(Str(295191, "E-mail address"));
    m_field->installEventFilter(this);
    m_lines->setFrameShape(QFrame::NoFrame);
    m_lines->setFocusPolicy(Qt::NoFocus);
    m_lines->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_lines->setWidgetResizable(true);
    m_lines->setWidget(m_chips);
    FitHeight();
    auto* const room = new QVBoxLayout(this);
    room->setContentsMargins(0, 0, 0, 0);
    room->addWidget(m_lines);
    setFocusProxy(m_field);
    connect(m_chips, &CChipList::RemoveClicked, this, [this](int index) {
        m_recipients.erase(m_recipients.begin() + index);
        Show();
    });
}

void CEmailEditCtrl::Add(const std::vector<Recipient>& recipients)
{
    for (const Recipient& recipient : recipients)
        if (!std::ranges::any_of(m_recipients, [&](const Recipient& other) {
                return other.address.compare(recipient.address, Qt::CaseInsensitive) == 0;
            }))
            m_recipients.push_back(recipient);
    Show();
}

std::vector<Recipient> CEmailEditCtrl::GetRecipients()
{
    TakeTyped();
    return m_recipients;
}

void CEmailEditCtrl::Edit(const Recipient& recipient)
{
    TakeTyped();
    std::erase(m_recipients, recipient);
    Show();
    m_field->setText(recipient.address);
    m_field->setFocus();
    m_field->selectAll();
}

void CEmailEditCtrl::TakeTyped()
{
    const std::vector<Recipient> typed = ReadRecipients(m_field->text());
    if (typed.empty())
        return;
    m_field->clear();
    Add(typed);
}

void CEmailEditCtrl::Show()
{
    std::vector<CChipList::Item> items;
    for (const Recipient& recipient : m_recipients) { // of two with one name, the addresses tell which is which
        const bool isOnly = std::ranges::count(m_recipients, recipient.name, &Recipient::name) == 1;
        items.push_back({isOnly ? recipient.name : recipient.address, recipient.address});
    }
    m_chips->SetItems(items);
    FitHeight();
    QTimer::singleShot(0, this, [this] { m_lines->ensureWidgetVisible(m_field); }); // then the chips have their places
}

// The window grows with the first lines; more of them scroll.
void CEmailEditCtrl::FitHeight()
{
    constexpr int Most = 4 * (Look::RowHeight + 6);
    m_lines->setFixedHeight(std::min(m_chips->heightForWidth(width()), Most));
}

void CEmailEditCtrl::resizeEvent(QResizeEvent* /*event*/)
{
    FitHeight();
}

bool CEmailEditCtrl::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::FocusOut && static_cast<QFocusEvent*>(event)->reason() != Qt::PopupFocusReason)
        TakeTyped();
    if (event->type() != QEvent::KeyPress)
        return QWidget::eventFilter(object, event);
    const auto* const key = static_cast<QKeyEvent*>(event);
    const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    const bool isInName = m_field->text().count(u'"') % 2 != 0;
    if ((isEnter || key->text() == u";" || key->text() == u",") && !isInName && !m_field->text().trimmed().isEmpty()) {
        TakeTyped();
        return true; // the next Enter means the dialog
    }
    if (key->key() == Qt::Key_Backspace && m_field->text().isEmpty() && !m_recipients.empty()) {
        Edit(Recipient(m_recipients.back()));
        return true;
    }
    return QWidget::eventFilter(object, event);
}
