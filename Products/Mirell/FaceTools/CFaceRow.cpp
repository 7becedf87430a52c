#include "Products/Mirell/FaceTools/CFaceRow.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FaceTools/OfferNames.h"

#include <QHBoxLayout>
#include <QPainter>
#include <QToolButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int PictureSize = 52, Margin = 4;

} // namespace

CFaceRow::CFaceRow(CFaceDetectionController& controller, FaceID id, QWidget* parent)
    : QWidget(parent)
    , m_controller(controller)
    , m_id(id)
    , m_name(new CMirellAlphanumericEdit({}, this))
    , m_confirm(IconButton(u"check-lg"_s, Str(225003, "Yes, this is the person")))
    , m_remove(IconButton(u"x-lg"_s, {}))
{
    setObjectName("FaceRow");
    setAttribute(Qt::WA_Hover);
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(PictureSize + 2 * Margin + 6, Margin, Margin, Margin);
    row->setSpacing(4);
    row->addWidget(m_name, 1);
    row->addWidget(m_confirm);
    row->addWidget(m_remove);
    setFixedHeight(PictureSize + 2 * Margin);

    m_name->setPlaceholderText(Str(225004, "Type a name"));
    m_name->setAccessibleName(Str(225002, "Name of this person"));
    m_name->setMaxLength(LongestPersonName);
    m_name->installEventFilter(this);
    connect(m_name, &CMirellAlphanumericEdit::EditEnded, this, &CFaceRow::OnEditEnded);
    connect(m_confirm, &QToolButton::clicked, this, [this] { m_controller.AnswerSuggestion(m_id, true); });
    connect(m_remove, &QToolButton::clicked, this,
        [this] { m_isSuggested ? m_controller.AnswerSuggestion(m_id, false) : m_controller.RemoveFace(m_id); });
}

void CFaceRow::Show(const ShownFace& face)
{
    const bool isTyping = m_name->hasFocus() && m_name->text() != m_shown;
    m_shown = face.name;
    m_isSuggested = face.isSuggested;
    if (!isTyping && m_name->text() != face.name) {
        MakeRoomForNames(*m_name, {face.name});
        m_name->setText(face.name);
        if (m_name->hasFocus())
            m_name->selectAll();
    }
    m_confirm->setVisible(m_isSuggested);
    const QString tip = m_isSuggested ? Str(225005, "No, this is somebody else") : Str(225006, "Remove this face");
    m_remove->setToolTip(tip);
    m_remove->setAccessibleName(tip);
    m_isInPicture = face.IsInPicture();
    setToolTip(m_isInPicture
            ? QString()
            : Str(225044, "This face can't be found in the picture any more. Its name stays until you remove it."));
    m_picture = m_controller.GetFacePicture(m_id);
    if (!m_picture.isNull()) {
        const int side = qRound(PictureSize * devicePixelRatioF());
        m_picture = m_picture.scaled(side, side, Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation);
        m_picture = m_picture.copy((m_picture.width() - side) / 2, (m_picture.height() - side) / 2, side, side);
    }
    update();
}

void CFaceRow::EditName()
{
    m_name->setFocus(Qt::TabFocusReason);
    m_name->selectAll();
}

void CFaceRow::EndEditing()
{
    if (m_name->hasFocus())
        OnEditEnded(CMirellAlphanumericEdit::EndKey::FocusLost);
}

// A suggested name as it is needs a key: a click elsewhere doesn't confirm it.
void CFaceRow::OnEditEnded(CMirellAlphanumericEdit::EndKey key)
{
    using EndKey = CMirellAlphanumericEdit::EndKey;
    if (key == EndKey::Escape)
        m_name->setText(m_shown);
    else if (key != EndKey::FocusLost || m_name->text() != m_shown) {
        m_shown = m_name->text().trimmed();
        m_controller.NameFace(m_id, m_shown);
    }
    if (key != EndKey::FocusLost)
        m_name->Resume(); // the field keeps the keyboard
    if (key == EndKey::Tab)
        Q_EMIT NextWanted();
    else if (key != EndKey::FocusLost) // after this key, which would mean something to the picture
        QMetaObject::invokeMethod(this, &CFaceRow::Left, Qt::QueuedConnection);
}

// Tab goes from name to name, Escape only leaves the field, and the names on offer are those of now.
bool CFaceRow::eventFilter(QObject* /*object*/, QEvent* event)
{
    using EndKey = CMirellAlphanumericEdit::EndKey;
    if (event->type() == QEvent::FocusIn)
        OfferNames(*m_name, m_controller.GetPersonNames());
    const bool isShortcut = event->type() == QEvent::ShortcutOverride;
    const int key = isShortcut || event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (key != Qt::Key_Tab && key != Qt::Key_Escape)
        return false;
    if (isShortcut)
        event->accept(); // not the window's
    else
        OnEditEnded(key == Qt::Key_Tab ? EndKey::Tab : EndKey::Escape);
    return true;
}

void CFaceRow::enterEvent(QEnterEvent* /*event*/)
{
    m_controller.Highlight(m_id);
}

void CFaceRow::leaveEvent(QEvent* /*event*/)
{
    m_controller.Highlight({});
}

void CFaceRow::paintEvent(QPaintEvent* /*event*/)
{
    QPainter painter(this);
    if (m_controller.GetHighlighted() == m_id)
        Look::Box(painter, rect(), Look::Hover());
    const QRect place(Margin, Margin, PictureSize, PictureSize);
    if (m_picture.isNull())
        ThemeIcon(m_isInPicture ? u"person"_s : u"crop"_s).paint(&painter, place.adjusted(14, 14, -14, -14));
    else
        painter.drawImage(place, m_picture);
}
