#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CFontAndColorDialog.h"

#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QFontComboBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int LabelWidth = 120, LargestFont = 999;

} // namespace

std::optional<ColorRef> ParseHtmlColor(const QString& text)
{
    static const QRegularExpression s_color(u"^#?([0-9A-Fa-f]{6})$"_s);
    const QRegularExpressionMatch match = s_color.match(text);
    return match.hasMatch() ? std::optional(ToColorRef(QColor(u'#' + match.captured(1)))) : std::nullopt;
}

CFontAndColorDialog::CFontAndColorDialog(
    QWidget* owner, const album::CStyle& style, album::CSettings& settings, std::function<void(QWidget*)> preview)
    : CMirellDialog(owner, Str(266278, "Colours and fonts"), 660)
    , m_style(style)
    , m_settings(settings)
    , m_preview(std::move(preview))
    , m_colors(settings.colors)
    , m_fonts(settings.fonts)
{
    Fill();
    auto* const usual = PushButton(Str(266279, "As the style has them"));
    auto* const show = PushButton(Str(2125, "&Preview"));
    auto* const cancel = PushButton(Str(17421, "Cancel"));
    auto* const ok = PushButton(Str(17420, "OK"), ButtonKind::Default);
    SetButtons({usual, show, nullptr, cancel, ok});
    connect(usual, &QPushButton::clicked, this, [this] {
        m_colors = m_style.colors;
        m_fonts = m_style.fonts;
        Fill();
    });
    connect(show, &QPushButton::clicked, this, &CFontAndColorDialog::Preview);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);
}

// The rows write into the lists, which keep their size as long as these rows live.
void CFontAndColorDialog::Fill()
{
    delete m_form;
    m_form = new CFormPage(LabelWidth);
    if (!m_colors.empty())
        m_form->AddHeading(Str(115043, "Colours"));
    for (album::CColorSetting& color : m_colors)
        m_form->AddRow(color.description, MakeColorField(color.color, color.description));
    if (!m_fonts.empty())
        m_form->AddHeading(Str(266280, "Fonts"));
    for (album::CFontSetting& font : m_fonts) {
        auto* const family = new QFontComboBox;
        family->setAccessibleName(font.description);
        family->setEditText(font.family); // it may be one of the visitors' computers only
        family->setMinimumWidth(160);
        auto* const size = new CMirellIntegerEdit(1, LargestFont, font.size);
        size->setAccessibleName(Str(266281, "Size"));
        auto* const both = new QWidget;
        auto* const row = new QHBoxLayout(both);
        row->setContentsMargins({});
        row->setSpacing(Look::RowGap);
        row->addWidget(family, 1);
        row->addWidget(size);
        row->addWidget(MakeColorField(font.color, font.description));
        m_form->AddRow(font.description, both);
        connect(family, &QComboBox::editTextChanged, this, [&font](const QString& text) {
            if (!text.trimmed().isEmpty())
                font.family = text.trimmed();
        });
        connect(size, &CMirellIntegerEdit::valueChanged, this, [&font, size] { font.size = size->value(); });
    }
    Body()->addWidget(m_form);
}

QWidget* CFontAndColorDialog::MakeColorField(ColorRef& color, const QString& name)
{
    auto* const button = new CMirellColorButton(name, ToQColor(color));
    button->UseRecentColors();
    auto* const text = new QLineEdit(u'#' + album::FormatColor(color));
    text->setAccessibleName(Str(266282, "%1 as a colour of web pages").arg(name));
    FixTextWidth(text, 84);
    connect(button, &CMirellColorButton::ColorChanged, this, [&color, text](const QColor& chosen) {
        color = ToColorRef(chosen);
        text->setText(u'#' + album::FormatColor(color));
    });
    connect(text, &QLineEdit::textEdited, this, [&color, button](const QString& typed) {
        if (const auto parsed = ParseHtmlColor(typed)) {
            color = *parsed;
            button->SetColor(ToQColor(color));
        }
    });
    auto* const both = new QWidget;
    auto* const row = new QHBoxLayout(both);
    row->setContentsMargins({});
    row->setSpacing(Look::RowGap);
    row->addWidget(button);
    row->addWidget(text);
    row->addStretch();
    return both;
}

// The settings have the dialog's values meanwhile, and then their own again.
void CFontAndColorDialog::Preview()
{
    const auto colors = std::exchange(m_settings.colors, m_colors);
    const auto fonts = std::exchange(m_settings.fonts, m_fonts);
    m_preview(this);
    m_settings.colors = colors;
    m_settings.fonts = fonts;
}

void CFontAndColorDialog::accept()
{
    m_settings.colors = m_colors;
    m_settings.fonts = m_fonts;
    CMirellDialog::accept();
}
