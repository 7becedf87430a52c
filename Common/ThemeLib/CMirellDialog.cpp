#include "Common/ThemeLib/CMirellDialog.h"

#include "Common/DesktopParts/KeysAhead.h"
#include "Common/ThemeLib/Controls/CTypingAhead.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TabOrder.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QFrame>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QStyle>
#include <QToolButton>

namespace {

// Tab follows the order in which controls were made, and a base class makes the buttons before the rest.
void PutLastInTabOrder(const QWidget& band)
{
    QWidget* const dialog = band.window();
    QWidget* last = nullptr;
    for (QWidget* stop = dialog->nextInFocusChain(); stop != dialog; stop = stop->nextInFocusChain())
        if (stop->focusPolicy() & Qt::TabFocus && !stop->focusProxy() && stop->window() == dialog
            && !band.isAncestorOf(stop))
            last = stop;
    if (last)
        PutNextInTabOrder(last, band);
}

bool IsField(const QWidget& stop)
{
    if (const auto* const choice = qobject_cast<const QRadioButton*>(&stop))
        return choice->isChecked(); // on another one, a space would choose it
    return stop.focusPolicy() & Qt::TabFocus && !qobject_cast<const QToolButton*>(&stop)
        && !qobject_cast<const QPushButton*>(&stop) && !qobject_cast<const QLabel*>(&stop);
}

// Where other rows have their label. As wide as these, also when the desktop's texts get larger meanwhile.
class CLabelRoom : public QSpacerItem {
public:
    explicit CLabelRoom(int width)
        : QSpacerItem(0, 0)
        , m_width(width)
    {
        CLabelRoom::invalidate();
    }
    void invalidate() override { changeSize(Look::ForText(m_width), 0, QSizePolicy::Fixed); }

private:
    int m_width;
};

} // namespace

CMirellDialog::CMirellDialog(QWidget* owner, const QString& title, int width)
    : QDialog(owner)
    , m_all(new QVBoxLayout(this))
    , m_body(new QVBoxLayout)
{
    setWindowTitle(title);
    resize(0, 0);
    SetDialogWidth(*this, width);
    m_all->setContentsMargins(0, 0, 0, 0);
    m_all->setSpacing(0);
    m_all->addLayout(m_body, 1);
    m_body->setSpacing(Look::RowGap);
    m_body->setContentsMargins(Look::DialogMargin, Look::DialogMargin, Look::DialogMargin, Look::DialogMargin);

    // A scroll area follows the keyboard by itself only from one of its controls to the next.
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget* /*before*/, QWidget* now) {
        if (isAncestorOf(now) && now->visibleRegion().isEmpty())
            for (QWidget* around = now; around != this; around = around->parentWidget())
                if (auto* const area = qobject_cast<QScrollArea*>(around))
                    area->ensureWidgetVisible(now);
    });
}

void CMirellDialog::SetButtons(std::initializer_list<QWidget*> buttons)
{
    auto* band = new QWidget;
    band->setAutoFillBackground(true);
    band->setBackgroundRole(QPalette::Midlight); // the colour of bars
    auto* row = new QHBoxLayout(band);
    row->setContentsMargins(Look::DialogMargin, 12, Look::DialogMargin, 12);
    row->setSpacing(8);
    for (QWidget* button : buttons)
        button ? row->addWidget(button) : row->addStretch();
    m_all->addWidget(Divider());
    m_all->addWidget(band);
    // Enter presses the button that has the keyboard: on Cancel it must not mean the action. The dialog learns of its
    // default button only from one that is inside it already.
    for (QPushButton* button : band->findChildren<QPushButton*>()) {
        const bool isDefault = button->isDefault();
        button->setAutoDefault(true);
        button->setDefault(false);
        button->setDefault(isDefault);
    }
}

QPushButton* CMirellDialog::SetAction(const QString& action)
{
    QPushButton* cancel = PushButton(orv::Str(17421, "Cancel"));
    QPushButton* button = PushButton(action, ButtonKind::Default);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(button, &QPushButton::clicked, this, &QDialog::accept);
    SetButtons({nullptr, cancel, button});
    return button;
}

void CMirellDialog::showEvent(QShowEvent* event)
{
    // The layouts of a wizard's pages still know how large their fields were before they got their style.
    if (!event->spontaneous())
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    if (!event->spontaneous() && m_all->hasHeightForWidth())
        resize(width(), std::max(height(), m_all->totalHeightForWidth(width())));
    if (!event->spontaneous())
        FitOnScreen();
    if (auto* const help = findChild<QToolButton*>("help"))
        help->setShortcut(QKeySequence::HelpContents);
    if (!event->spontaneous() && m_all->count() > 1)
        PutLastInTabOrder(*m_all->itemAt(m_all->count() - 1)->widget());
    if (!event->spontaneous() && !focusWidget()) {
        QWidget* first = FindFirstField(*this);
        for (QPushButton* button : findChildren<QPushButton*>())
            if (!first && button->isDefault() && button->isEnabled())
                first = button;
        if (first)
            first->setFocus();
    }
    if (!event->spontaneous() && CTypingAhead::IsText(focusWidget())) // no question is answered before it is read
        orv::LeadKeysTo(*this);
    if (!event->spontaneous())
        orv::LeadKeysBackFrom(*this);
    QDialog::showEvent(event);
}

QWidget* CMirellDialog::FindFirstField(const QWidget& content) const
{
    for (QWidget* stop = nextInFocusChain(); stop != this; stop = stop->nextInFocusChain())
        if (content.isAncestorOf(stop) && stop->isEnabled() && stop->isVisibleTo(&content) && IsField(*stop))
            return stop;
    return nullptr;
}

// On a small screen the content scrolls: the buttons must be seen.
void CMirellDialog::FitOnScreen()
{
    constexpr int Title = 40; // which the desktop adds
    constexpr int ShortList = 200;
    // Without a place from last time it goes to its owner's screen, which its window learns only later.
    const bool hasPlace = testAttribute(Qt::WA_Moved);
    const QScreen* const there = hasPlace || !parentWidget() ? screen() : parentWidget()->screen();
    const QRect room = there->availableGeometry().adjusted(0, Title, 0, 0);
    QSize least = m_all->totalMinimumSize(); // which may be more than the window was given
    if (least.height() > room.height()) {
        for (auto* const list : findChildren<QAbstractItemView*>()) // these scroll by themselves
            list->setMinimumHeight(std::min(list->minimumHeight(), ShortList));
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        least = m_all->totalMinimumSize();
    }
    const QSize wanted = size().expandedTo(least);
    if (wanted.boundedTo(room.size()) == wanted)
        return;
    if (least.boundedTo(room.size()) != least && m_all->indexOf(m_body) >= 0) {
        QWidget* const focus = focusWidget();
        m_all->removeItem(m_body);
        m_body->setParent(nullptr);
        auto* content = new QWidget;
        content->setLayout(m_body);
        auto* scroll = new QScrollArea;
        scroll->setFrameShape(QFrame::NoFrame);
        scroll->setFocusPolicy(Qt::NoFocus);
        scroll->setWidgetResizable(true);
        scroll->setWidget(content);
        m_all->insertWidget(0, scroll, 1);
        scroll->show();
        m_all->activate();
        if (!hasPlace) // the bar takes none of the content's width
            resize(width() + scroll->verticalScrollBar()->sizeHint().width(), height());
        if (focus)
            focus->setFocus();
    }
    setGeometry(QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size().boundedTo(room.size()), room));
}

CFormPage::CFormPage(int labelWidth, QWidget* parent)
    : QWidget(parent)
    , m_labelWidth(labelWidth)
    , m_rows(new QVBoxLayout(this))
{
    m_rows->setContentsMargins(0, 0, 0, 0);
    m_rows->setSpacing(Look::RowGap);
}

void CFormPage::AddHeading(const QString& text)
{
    if (m_rows->count())
        m_rows->addSpacing(Look::GroupGap - Look::RowGap);
    m_rows->addWidget(Heading(text));
}

void CFormPage::AddRow(const QString& label, QWidget* field, int width)
{
    auto* text = new QLabel(label);
    FixTextWidth(text, m_labelWidth);
    text->setBuddy(field);
    if (field->accessibleName().isEmpty())
        field->setAccessibleName(QString(label).remove(u'&'));

    auto* row = new QHBoxLayout;
    row->setSpacing(0);
    // In line with the first line of a field that has several.
    const auto* const lines = qobject_cast<QVBoxLayout*>(field->layout());
    const bool hasLines = lines && !lines->isEmpty(), isText = qobject_cast<QLabel*>(field);
    const int firstLine = (hasLines ? lines->itemAt(0)->sizeHint() : field->sizeHint()).height();
    const bool isTall = !isText && firstLine > 2 * Look::ControlHeight;
    if (hasLines || isTall)
        text->setFixedHeight(isTall ? Look::ControlHeight : firstLine);
    row->addWidget(text, 0, hasLines || isTall || isText ? Qt::AlignTop : Qt::Alignment());
    row->addWidget(field, width ? 0 : 1);
    if (width) {
        FixTextWidth(field, width);
        row->addStretch();
    }
    m_rows->addLayout(row);
}

QCheckBox* CFormPage::AddCheck(const QString& text, bool isOn)
{
    auto* box = new QCheckBox(text);
    box->setChecked(isOn);
    auto* row = new QHBoxLayout;
    row->addItem(new CLabelRoom(m_labelWidth));
    row->addWidget(box);
    row->addStretch();
    m_rows->addLayout(row);
    return box;
}

void CFormPage::AddNote(const QString& text)
{
    auto* row = new QHBoxLayout;
    row->addItem(new CLabelRoom(m_labelWidth));
    row->addWidget(Note(text), 1);
    m_rows->addLayout(row);
}
