#include "Common/ZozuDez/Tools/Text/CTextToolBarControls.h"

#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Tools/Drawing/CDrawingControls.h"
#include "Common/ZozuDez/Tools/Text/CTextTool.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

#include <QComboBox>
#include <QFontDatabase>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QComboBox* MakeList(const QString& name, int characters)
{
    auto* list = new QComboBox;
    list->setAccessibleName(name);
    list->setToolTip(name);
    list->setFocusPolicy(Qt::TabFocus);
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    list->setMinimumContentsLength(characters);
    return list;
}

void SetFace(TextFormatProps& format, const QString& family, const QString& face)
{
    const auto isCalled = [&](QStringView word) { return face.contains(word, Qt::CaseInsensitive); };
    const int weight = QFontDatabase::weight(family, face);
    format.fontFamily = family;
    format.fontWeight = weight > 0 ? weight : 400;
    format.fontStyle = QFontDatabase::italic(family, face) ? FontStyle::Italic : FontStyle::Normal;
    format.fontStretch = isCalled(u"Condensed") || isCalled(u"Narrow") ? 3 : isCalled(u"Expanded") ? 7 : 5;
}

// The place in the list of the face that is most like the format.
int NearestFace(const QStringList& faces, const TextFormatProps& format)
{
    const auto difference = [&](const QString& face) {
        TextFormatProps other;
        SetFace(other, format.fontFamily, face);
        const bool leansOtherwise = (other.fontStyle == FontStyle::Normal) != (format.fontStyle == FontStyle::Normal);
        return std::abs(other.fontWeight - format.fontWeight)
            + 1000 * (std::abs(other.fontStretch - format.fontStretch) + leansOtherwise);
    };
    return int(std::ranges::min_element(faces, {}, difference) - faces.begin());
}

} // namespace

CTextToolBarControls::CTextToolBarControls(CTextTool& tool)
    : m_tool(tool)
{
    AddFont();
    AddSizeAndColour();
    AddStyles();
    AddLayout();
    Add(MakeBarButton(u"tag"_s, Str(219027, "Insert metadata"), [this] {
        m_tool.InsertMetadataFields();
        ReturnKeyboard();
    }));
}

void CTextToolBarControls::Follow(const std::function<void(const TextStyle&)>& show)
{
    show(m_tool.GetStyle());
    connect(&m_tool, &CTextTool::StyleChanged, this, [this, show] { show(m_tool.GetStyle()); });
}

void CTextToolBarControls::ReturnKeyboard() const
{
    if (m_tool.GetView())
        m_tool.GetView()->setFocus();
}

void CTextToolBarControls::AddFont()
{
    QComboBox *families = MakeList(Str(219028, "Font"), 14), *faces = MakeList(Str(219029, "Style of the font"), 8);
    families->addItems(QFontDatabase::families());
    Add(families);
    Add(faces);
    Follow([=](const TextStyle& style) {
        const QString& family = style.format.fontFamily;
        families->setPlaceholderText(family); // one that this machine lacks keeps its name
        families->setCurrentIndex(families->findText(family));
        const QStringList names = QFontDatabase::styles(family);
        faces->clear();
        faces->addItems(names);
        faces->setEnabled(!names.isEmpty());
        faces->setCurrentIndex(NearestFace(names, style.format));
    });
    connect(families, &QComboBox::textActivated, this, [this](const QString& family) {
        m_tool.ChangeFormat([&](TextFormatProps& format) { format.fontFamily = family; });
        ReturnKeyboard();
    });
    connect(faces, &QComboBox::textActivated, this, [this](const QString& face) {
        m_tool.ChangeFormat([face, family = m_tool.GetStyle().format.fontFamily](
                                TextFormatProps& format) { SetFace(format, family, face); });
        ReturnKeyboard();
    });
}

void CTextToolBarControls::AddSizeAndColour()
{
    auto* size
        = new CMirellNumericEdit({.least = 1, .greatest = 10'000, .value = 1, .unit = u" px"_s, .wholeDigits = 5});
    size->setAccessibleName(Str(219001, "Size"));
    auto* colour = new CMirellColorButton(Str(219030, "Colour of the text"), m_tool.GetStyle().format.color);
    Add(size);
    Add(colour);
    Follow([=](const TextStyle& style) {
        if (size->GetInt() != qRound(style.format.fontSize))
            size->SetValue(style.format.fontSize);
        colour->SetColor(style.format.color);
    });
    connect(size, &CMirellNumericEdit::ValueChanged, this, [this](double pixels) {
        m_tool.ChangeFormat([&](TextFormatProps& format) { format.fontSize = float(pixels); });
    });
    connect(size, &CMirellNumericEdit::editingFinished, this, [this, size] {
        if (size->hasFocus()) // when the Enter that ended it is over
            QMetaObject::invokeMethod(
                this, [this] { ReturnKeyboard(); }, Qt::QueuedConnection);
    });
    connect(colour, &CMirellColorButton::ColorChanged, this,
        [this](QColor chosen) { m_tool.ChangeFormat([&](TextFormatProps& format) { format.color = chosen; }); });
    connect(colour, &CMirellColorButton::EditEnded, this, &CTextToolBarControls::ReturnKeyboard);
}

void CTextToolBarControls::AddStyles()
{
    const auto toggle = [this](const QString& icon, const QString& tip, bool TextFormatProps::*property) {
        QToolButton* button = MakeBarButton(icon, tip);
        button->setCheckable(true);
        connect(button, &QToolButton::clicked, this, [this, property](bool isOn) {
            m_tool.ChangeFormat([&](TextFormatProps& format) { format.*property = isOn; });
        });
        Follow([=](const TextStyle& style) { button->setChecked(style.format.*property); });
        return button;
    };
    AddButtons({toggle(u"type-bold"_s, Str(219031, "Bold"), &TextFormatProps::fakeBold),
        toggle(u"type-italic"_s, Str(219032, "Italic"), &TextFormatProps::fakeItalic),
        toggle(u"type-underline"_s, Str(219033, "Underline"), &TextFormatProps::underline)});
}

void CTextToolBarControls::AddLayout()
{
    const auto align = [this](const QString& icon, const QString& tip, TextAlignment alignment) {
        QToolButton* button = MakeBarButton(icon, tip, [this, alignment] { m_tool.SetAlignment(alignment); });
        button->setCheckable(true);
        Follow([=](const TextStyle& style) { button->setChecked(style.alignment == alignment); });
        return button;
    };
    AddButtons({align(u"text-left"_s, Str(219015, "Align left"), TextAlignment::Leading),
        align(u"text-center"_s, Str(219034, "Centre the lines"), TextAlignment::Center),
        align(u"text-right"_s, Str(219016, "Align right"), TextAlignment::Trailing),
        align(u"justify"_s, Str(219035, "Justify"), TextAlignment::Justified)});

    QComboBox* types = MakeList(Str(219036, "Kind of text"), 8);
    types->addItems({Str(219037, "At a point"), Str(219038, "In a box"),
        Str(219039, "On a path")}); // as TextRenderType counts them
    Add(types);
    Follow([=](const TextStyle& style) { types->setCurrentIndex(int(style.type)); });
    connect(types, &QComboBox::activated, this, [this](int type) {
        m_tool.SetLayerType(TextRenderType(type));
        ReturnKeyboard();
    });
}

} // namespace orv
