#include "Products/Mirell/SlideShow/CSlideTextField.h"

#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include <QActionGroup>
#include <QColorDialog>
#include <QFontDialog>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QMenu>
#include <QToolButton>

using orv::Str;

CSlideTextField::CSlideTextField(const QString& name, SlideText text)
    : m_text(std::move(text))
    , m_edit(new QLineEdit(m_text.text))
{
    auto* line = new QHBoxLayout(this);
    line->setContentsMargins(0, 0, 0, 0);
    m_edit->setClearButtonEnabled(true);
    m_edit->setAccessibleName(name);
    setFocusProxy(m_edit);
    auto* fields = IconButton(QStringLiteral("tag"), Str(122731));
    auto* look = IconButton(QStringLiteral("type"), Str(122732));
    auto* menu = new QMenu(look);
    FillLook(*menu);
    line->addWidget(m_edit, 1);
    line->addWidget(fields);
    line->addWidget(look);
    connect(m_edit, &QLineEdit::editingFinished, this, &CSlideTextField::Changed);
    connect(fields, &QToolButton::clicked, this, &CSlideTextField::InsertFields);
    connect(
        look, &QToolButton::clicked, menu, [look, menu] { menu->popup(look->mapToGlobal(QPoint(0, look->height()))); });
}

SlideText CSlideTextField::GetText() const
{
    SlideText text = m_text;
    text.text = m_edit->text();
    return text;
}

void CSlideTextField::FillLook(QMenu& menu)
{
    menu.addAction(Str(122733), this, &CSlideTextField::ChooseFont);
    menu.addAction(Str(122734), this, [this] { ChooseColour(m_text.colour, Str(122734)); });
    menu.addSeparator();
    QAction* box = menu.addAction(Str(122735));
    box->setCheckable(true);
    QAction* boxColour = menu.addAction(Str(122736), this, [this] { ChooseColour(m_text.boxColour, Str(122736)); });
    connect(box, &QAction::toggled, boxColour, &QAction::setEnabled);
    boxColour->setEnabled(false);
    box->setChecked(m_text.hasBox);
    connect(box, &QAction::toggled, this, [this](bool on) {
        m_text.hasBox = on;
        Q_EMIT Changed();
    });
    menu.addSeparator();
    auto* places = new QActionGroup(&menu);
    for (const auto& [text, align] :
        {std::pair(718, Qt::AlignLeft), std::pair(720, Qt::AlignHCenter), std::pair(719, Qt::AlignRight)}) {
        QAction* place = places->addAction(menu.addAction(Str(text)));
        place->setCheckable(true);
        place->setChecked(align == m_text.align);
        connect(place, &QAction::triggered, this, [this, align = align] {
            m_text.align = align;
            Q_EMIT Changed();
        });
    }
}

void CSlideTextField::InsertFields()
{
    CMultiplePropertyPickerDialog picker(window(), Str(122731), [](const FieldInfo&) { return true; });
    if (picker.exec() != QDialog::Accepted)
        return;
    QStringList placeholders;
    for (const METADATA_TAG field : picker.GetFields())
        placeholders.append(GetFieldPlaceholder(field));
    m_edit->insert(placeholders.join(u' '));
    m_edit->setFocus();
    Q_EMIT Changed();
}

void CSlideTextField::ChooseFont()
{
    bool isChosen = false;
    const QFont font
        = QFontDialog::getFont(&isChosen, m_text.font, window(), Str(122733), QFontDialog::DontUseNativeDialog);
    if (!isChosen)
        return;
    m_text.font = font;
    Q_EMIT Changed();
}

void CSlideTextField::ChooseColour(QColor& colour, const QString& title)
{
    const QColor chosen = QColorDialog::getColor(colour, window(), title, QColorDialog::DontUseNativeDialog);
    if (!chosen.isValid())
        return;
    colour = chosen;
    Q_EMIT Changed();
}
