#include "Products/Mirell/NewPicture/CNewImageDlg.h"

#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/Presets/ToolPresets.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpressionValidator>
#include <QToolButton>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;
using Unit = CNewImageParams::DimensionUnits;

namespace {

constexpr int FieldWidth = 150, LongestName = 240;
constexpr auto s_ratiosValue = "AspectRatioSavedComboOptions"_L1;

// The list is shared with the tool that resizes the canvas.
RegKey RatiosKey()
{
    return {RegRoot::User, uR"(Software\Orv Systems\ZozuDez\Version 1.0\ResizeCanvasTool)"_s};
}

std::optional<QSize> ReadRatio(const QString& text)
{
    static const QRegularExpression s_pattern(uR"(^\s*([1-9]\d{0,4})\s*[x×:]\s*([1-9]\d{0,4})\s*$)"_s);
    const auto match = s_pattern.match(text);
    return match.hasMatch() ? std::optional(QSize(match.captured(1).toInt(), match.captured(2).toInt())) : std::nullopt;
}

} // namespace

CNewImageDlg::CNewImageDlg(QWidget* owner)
    : CMirellDialog(owner, Str(27868, "New picture"), 420)
    , m_name(new QLineEdit)
    , m_width(new CMirellNumericEdit({}))
    , m_height(new CMirellNumericEdit({}))
    , m_resolution(new CMirellNumericEdit(
          {.least = 1, .greatest = CNewImageParams::MostPixelsPerInch, .value = 1, .unit = u" ppi"_s}))
    , m_unit(new QComboBox)
    , m_ratios(new QComboBox)
    , m_depth(new QComboBox)
    , m_deleteRatio(IconButton(u"trash3"_s, Str(129069, "Delete this ratio")))
    , m_colour(new CMirellColorButton(Str(129070, "Background"), Qt::white))
{
    m_name->setMaxLength(LongestName);
    m_name->setValidator(new QRegularExpressionValidator(QRegularExpression(u"[^/]*"_s), this));
    m_unit->addItems({Str(26658, "Pixels"), Str(26659, "Inches"), Str(26660, "Centimetres")});
    m_depth->addItem(Str(27865, "8 bits per channel"), 32);
    m_depth->addItem(Str(27866, "16 bits per channel"), 64);

    auto* page = new CFormPage(110);
    page->AddRow(Str(129026, "Name"), m_name);
    page->AddRow(Str(129053, "Width"), m_width, FieldWidth);
    page->AddRow(Str(129054, "Height"), m_height, FieldWidth);
    page->AddRow(Str(129071, "Unit"), m_unit, FieldWidth);
    page->AddRow(Str(129072, "Ratio"), MakeRatios());
    page->AddRow(Str(129073, "Resolution"), m_resolution, FieldWidth);
    page->AddRow(Str(129074, "Colour depth"), m_depth);
    page->AddRow(Str(129070, "Background"), m_colour, FieldWidth);
    m_isTransparent = page->AddCheck(Str(129056, "Transparent"));
    m_action = SetAction(Str(129075, "Create"));
    m_presets = MakePresets();
    Body()->setSpacing(Look::GroupGap);
    Body()->addWidget(m_presets);
    Body()->addWidget(page);
    Listen();
    ShowValues();
    m_presets->SelectLastUsed();
    m_name->setFocus();
    m_name->selectAll();
}

CPresetControl* CNewImageDlg::MakePresets()
{
    return MakePresetControl(CORVPreset::PRESET_NEW_IMAGE, m_values, [this] {
        m_ratios->setCurrentIndex(0);
        OnRatioChosen();
        ShowValues();
    });
}

QWidget* CNewImageDlg::MakeRatios()
{
    QStringList stored{u"1 x 1"_s, u"2 x 3"_s, u"3 x 2"_s, u"3 x 5"_s, u"5 x 3"_s};
    static_cast<void>(RatiosKey().GetMultiString(s_ratiosValue, stored));
    m_ratios->addItem(Str(45301, "Any ratio"));
    for (const QString& text : stored)
        if (ReadRatio(text))
            m_ratios->addItem(text);
    m_ratios->addItem(Str(26657, "Custom…"));
    m_ratios->setAccessibleName(Str(129072, "Ratio"));
    FixTextWidth(m_ratios, FieldWidth);

    auto* field = new QWidget;
    auto* row = new QHBoxLayout(field);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(m_ratios);
    row->addWidget(m_deleteRatio);
    row->addStretch();
    field->setFocusProxy(m_ratios);
    return field;
}

void CNewImageDlg::Listen()
{
    const auto on = [this](auto* control, auto signal, std::function<void()> take) {
        connect(control, signal, this, [this, take] {
            take();
            OnChanged();
        });
    };
    on(m_name, &QLineEdit::textEdited, [this] { m_values.fileName = m_name->text(); });
    on(m_width, &CMirellNumericEdit::ValueChanged, [this] { OnSideEdited(Qt::Horizontal); });
    on(m_height, &CMirellNumericEdit::ValueChanged, [this] { OnSideEdited(Qt::Vertical); });
    on(m_resolution, &CMirellNumericEdit::ValueChanged, [this] {
        m_values.pixelsPerInch = m_resolution->GetInt(); // a size in inches stays, and gets other pixels
        m_values.width = m_values.ToPixels(m_width->GetValue());
        m_values.height = m_values.ToPixels(m_height->GetValue());
    });
    connect(m_resolution, &QAbstractSpinBox::editingFinished, this, &CNewImageDlg::ShowValues);
    on(m_unit, &QComboBox::activated, [this] {
        m_values.unit = Unit(m_unit->currentIndex());
        ShowSize();
    });
    on(m_ratios, &QComboBox::activated, [this] { OnRatioChosen(); });
    on(m_deleteRatio, &QToolButton::clicked, [this] {
        m_ratios->removeItem(m_ratios->currentIndex());
        m_ratios->setCurrentIndex(0);
        OnRatioChosen();
    });
    on(m_depth, &QComboBox::activated, [this] { m_values.bitDepth = m_depth->currentData().toInt(); });
    on(m_colour, &CMirellColorButton::ColorChanged, [this] { m_values.fillColour = ToColorRef(m_colour->GetColor()); });
    on(m_isTransparent, &QCheckBox::clicked, [this] { m_values.isTransparent = m_isTransparent->isChecked(); });
}

void CNewImageDlg::ShowValues()
{
    for (int* side : {&m_values.width, &m_values.height})
        *side = std::clamp(*side, 1, CNewImageParams::LongestSide);
    m_values.pixelsPerInch = std::clamp(m_values.pixelsPerInch, 1, CNewImageParams::MostPixelsPerInch);
    m_name->setText(m_values.fileName);
    m_unit->setCurrentIndex(int(m_values.unit));
    m_resolution->SetValue(m_values.pixelsPerInch);
    m_depth->setCurrentIndex(m_values.bitDepth == 64);
    m_colour->SetColor(ToQColor(m_values.fillColour));
    m_isTransparent->setChecked(m_values.isTransparent);
    ShowSize();
    OnChanged();
}

void CNewImageDlg::ShowSize()
{
    const double perUnit = m_values.GetPixelsPerUnit();
    const bool isPixels = m_values.unit == Unit::Pixels;
    for (const auto& [edit, pixels] : {std::pair{m_width, m_values.width}, {m_height, m_values.height}}) {
        edit->SetRules({.least = isPixels ? 1 : 0.001,
            .greatest = CNewImageParams::LongestSide / perUnit,
            .decimals = isPixels ? 0 : 3});
        edit->SetValue(pixels / perUnit);
    }
}

void CNewImageDlg::OnChanged()
{
    const auto fits = [](int side) { return side >= 1 && side <= CNewImageParams::LongestSide; };
    m_action->setEnabled(!m_values.fileName.trimmed().isEmpty() && fits(m_values.width) && fits(m_values.height));
    m_colour->setEnabled(!m_values.isTransparent);
    m_deleteRatio->setEnabled(m_ratio.has_value());
    m_presets->RefreshModifiedMark();
}

void CNewImageDlg::OnSideEdited(Qt::Orientation side)
{
    const bool isWidth = side == Qt::Horizontal;
    int &edited = isWidth ? m_values.width : m_values.height, &other = isWidth ? m_values.height : m_values.width;
    edited = m_values.ToPixels((isWidth ? m_width : m_height)->GetValue());
    if (!m_ratio)
        return;
    other = std::clamp(qRound(isWidth ? edited * *m_ratio : edited / *m_ratio), 1, CNewImageParams::LongestSide);
    (isWidth ? m_height : m_width)->SetValue(other / m_values.GetPixelsPerUnit());
}

void CNewImageDlg::OnRatioChosen()
{
    if (const int last = m_ratios->count() - 1; m_ratios->currentIndex() == last) {
        std::optional<QString> typed = u"1 x 1"_s;
        do
            typed = AskForName(this, {Str(129072, "Ratio"), Str(129076, "Width × height"), Str(129077, "Add"), *typed});
        while (typed && !ReadRatio(*typed));
        if (const auto own = ReadRatio(typed.value_or(QString())))
            m_ratios->insertItem(last, u"%1 x %2"_s.arg(own->width()).arg(own->height()));
        m_ratios->setCurrentIndex(typed ? last : 0);
    }
    const std::optional<QSize> sides = ReadRatio(m_ratios->currentText());
    m_ratio = sides ? std::optional(double(sides->height()) / sides->width()) : std::nullopt;
    if (m_ratio)
        OnSideEdited(m_values.height < m_values.width ? Qt::Vertical : Qt::Horizontal);
}

void CNewImageDlg::done(int result)
{
    QStringList ratios;
    for (int item = 0; item < m_ratios->count(); ++item)
        ratios << m_ratios->itemText(item);
    ratios.insert(1, Str(26654, "Original ratio")); // the canvas tool's own entry
    RatiosKey().SetMultiString(s_ratiosValue, ratios);
    m_presets->StoreLastUsed();
    CMirellDialog::done(result);
}
