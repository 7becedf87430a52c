#include "Products/Mirell/People/CPeopleModePersonHeader.h"

#include "Common/ThemeLib/CMirellEdit.h"
#include "Common/ThemeLib/FitPixmap.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCompleter>
#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

using orv::Str;

namespace {

constexpr int s_side = 56, s_longestName = 60;

} // namespace

CPeopleModePersonHeader::CPeopleModePersonHeader(CPeopleModeDocument& document, CFacePictures& pictures)
    : m_document(document)
    , m_pictures(pictures)
    , m_picture(new QLabel)
    , m_name(new CMirellAlphanumericEdit({}))
{
    QToolButton* const back = IconButton(QStringLiteral("arrow-left"), Str(41440, "Back to all people"));
    m_picture->setFixedSize(s_side, s_side);
    m_name->setObjectName(QStringLiteral("PersonName"));
    m_name->setAccessibleName(Str(41701, "Name"));
    m_name->setFont(Look::Title());
    FixTextWidth(m_name, 360);
    m_name->setMinimumHeight(34);

    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(Look::PaneMargin, Look::Step * 2, Look::PaneMargin, Look::Step * 2);
    row->setSpacing(Look::PaneMargin);
    row->addWidget(back);
    row->addWidget(m_picture);
    row->addWidget(m_name);
    row->addStretch();

    connect(back, &QToolButton::clicked, this, &CPeopleModePersonHeader::BackWanted);
    connect(&document, &CPeopleModeDocument::PeopleChanged, this, &CPeopleModePersonHeader::Update);
    connect(&pictures, &CFacePictures::Arrived, this, &CPeopleModePersonHeader::Update);
    connect(m_name, &CMirellAlphanumericEdit::EditEnded, this, [this](CMirellAlphanumericEdit::EndKey key) {
        const QString name = m_name->text().trimmed();
        const bool isCancelled = key == CMirellAlphanumericEdit::EndKey::Escape;
        m_name->setModified(false);
        if (key != CMirellAlphanumericEdit::EndKey::FocusLost)
            m_name->clearFocus();
        Update();
        if (!isCancelled) // the question that may come is for afterwards
            QMetaObject::invokeMethod(
                this, [this, name] { Q_EMIT NameTyped(name); }, Qt::QueuedConnection);
    });
}

void CPeopleModePersonHeader::ShowHeaderPerson(PersonID personID)
{
    m_personID = personID;
    m_name->setModified(false);
    Update();
}

void CPeopleModePersonHeader::Update()
{
    if (!m_name->isModified()) {
        const QString name = m_document.People()->Persons().GetPersonName(m_personID).value_or(QString());
        m_name->setMaxLength(std::max(s_longestName, static_cast<int>(name.size()))); // one from a file isn't cut
        m_name->setText(name);
        m_name->setCursorPosition(0); // else of a long name only the end is seen
    }
    const QImage picture = m_pictures.Find({CFacePictures::Kind::Person, m_personID.value});
    m_picture->setAlignment(Qt::AlignCenter);
    m_picture->setPixmap(picture.isNull() ? ThemeIcon(QStringLiteral("person")).pixmap(s_side / 2)
                                          : FitPixmap(picture, {s_side, s_side}, *this));
}
