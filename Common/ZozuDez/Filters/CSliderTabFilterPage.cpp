#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Blend/BlendMode.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Colour/CSubtractExplicit.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Controls/CMirellLabel.h"
#include "Common/ThemeLib/Controls/CMirellNumericEdit.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/TextSize.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/AngleControl.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/IDialogFilterCB.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Filtering/FilterRun.h"
#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"
#include "Common/ZozuDez/Session/IFilterCB.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QRandomGenerator>
#include <QToolButton>
#include <QVBoxLayout>

namespace orv {

using namespace Qt::StringLiterals;

namespace {

using Page = CSliderTabFilterPage;

// What a control calls with its new number.
std::function<void(double)> Setter(Page& page, const FilterRow& row)
{
    return [&page, &row](double number) {
        if (number == page.Values()[row.key])
            return;
        page.Change(row.key, number);
        if (row.action)
            row.action(page);
    };
}

// Around a middle grey.
CDIBPtr ChangeOf(const FilterDescription& page, const FilterCall& call)
{
    const CDIBPtr result = page.MakeRun(call.values).render(call.source, call.info);
    auto change = call.Make<CSubtractExplicitParams>();
    change.m_pSubtracted = call.source;
    change.m_scale = 1;
    return result ? CSubtractExplicit().Apply(IP_ConvertToAlphaFormat(result), change) : result;
}

QWidget* MakeSlider(Page& page, const FilterRow& row)
{
    using Line = CMirellSpinControlAndSlider;
    auto* line = new Line(row.label, {row.least, row.greatest, std::get<double>(*row.standard), row.decimals});
    line->Slider()->SetTrackGradient(row.track);
    if (!row.trackColours.empty())
        line->Slider()->SetTrackColors(row.trackColours);
    if (row.isLogarithmic)
        line->Slider()->SetLogarithmic();
    for (const auto signal : {&Line::ValueChanging, &Line::ValueChanged})
        QObject::connect(line, signal, &page, Setter(page, row));
    if (row.whileDragged) {
        QObject::connect(line->Slider(), &CMirellFancySlider::ValueChanging, &page,
            [&page, &row] { page.ShowMeanwhile(row.whileDragged); });
        QObject::connect(line->Slider(), &CMirellFancySlider::ValueChanged, &page, [&page] { page.ShowMeanwhile({}); });
    }
    if (page.Description().showsChangeWithAlt)
        QObject::connect(line->Slider(), &CMirellFancySlider::AltChanged, &page, [&page](bool isDown) {
            page.ShowMeanwhile(isDown
                    ? [&page = page.Description()](const FilterCall& call) { return ChangeOf(page, call); }
                    : std::function<CDIBPtr(const FilterCall&)>());
        });
    page.Follow(line, [&page, &row, line] {
        if (line->GetValue() != page.Values()[row.key]) // else a number that is being typed would be rewritten
            line->SetValue(page.Values()[row.key]);
    });
    return line;
}

QWidget* MakeNumber(Page& page, const FilterRow& row)
{
    auto* edit = new CMirellNumericEdit({.least = row.least, .greatest = row.greatest, .decimals = row.decimals});
    edit->setWrapping(row.isAngle);
    QObject::connect(edit, &CMirellNumericEdit::ValueChanged, &page, Setter(page, row));
    page.Follow(edit, [&page, &row, edit] {
        if (edit->GetValue() != page.Values()[row.key])
            edit->SetValue(page.Values()[row.key]);
    });
    return CaptionedRow(row.label, edit);
}

QWidget* MakeChoice(Page& page, const FilterRow& row)
{
    auto* list = new QComboBox;
    for (const FilterChoice& choice : row.choices)
        list->addItem(choice.text, choice.value);
    QObject::connect(
        list, &QComboBox::activated, &page, [list, set = Setter(page, row)] { set(list->currentData().toInt()); });
    page.Follow(list, [&page, &row, list] { list->setCurrentIndex(list->findData(page.Values().Int(row.key))); });
    return CaptionedRow(row.label, list);
}

QWidget* MakeSwitch(Page& page, const FilterRow& row)
{
    auto* box = new QCheckBox(row.label);
    box->setMinimumHeight(Look::RowHeight);
    box->setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
    QObject::connect(box, &QCheckBox::clicked, &page, [set = Setter(page, row)](bool isOn) { set(isOn); });
    page.Follow(box, [&page, &row, box] { box->setChecked(page.Values()[row.key] != 0); });
    return box;
}

QWidget* MakeColour(Page& page, const FilterRow& row)
{
    auto* button = new CMirellColorButton(row.label, Qt::black);
    QObject::connect(button, &CMirellColorButton::ColorChanged, &page,
        [&page, &row](const QColor& colour) { page.Change(page.Edited().SetColour(row.key, colour)); });
    page.Follow(button, [&page, &row, button] { button->SetColor(page.Values().Colour(row.key)); });
    return CaptionedRow(row.label, button);
}

QWidget* MakeAngle(Page& page, const FilterRow& row)
{
    auto* dial = new AngleControl;
    dial->setAccessibleName(row.label);
    for (const auto signal : {&AngleControl::ValueChanging, &AngleControl::ValueChanged})
        QObject::connect(dial, signal, &page, Setter(page, row));
    page.Follow(dial, [&page, &row, dial] { dial->SetAngle(page.Values()[row.key]); });
    QWidget* line = MakeNumber(page, row);
    static_cast<QHBoxLayout*>(line->layout())->insertWidget(1, dial);
    return line;
}

QWidget* MakeButton(Page& page, const FilterRow& row)
{
    QPushButton* button = PushButton(row.label);
    button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    QObject::connect(button, &QPushButton::clicked, &page, [&page, &row] {
        if (row.kind == FilterRow::Kind::Seed) // never the same again
            page.Change(
                row.key, double((page.Values().Int(row.key) + QRandomGenerator::global()->bounded(1, 1000)) % 1000));
        else
            row.action(page);
    });
    return CaptionedRow({}, button);
}

RegKey RememberedKey(const FilterDescription& description)
{
    return EditSettingsKey(uR"(Pages\)"_s + QString::fromLatin1(description.info.name));
}

double ReadRemembered(const FilterDescription& description, const FilterRow& row)
{
    const auto stored = RememberedKey(description).GetString(QString::fromStdString(row.key));
    bool isNumber = false;
    const double number = stored ? stored->toDouble(&isNumber) : 0;
    return isNumber ? number : std::get<double>(*row.standard);
}

QWidget* MakeLine(Page& page, const FilterRow& row)
{
    using Kind = FilterRow::Kind;
    switch (row.kind) {
    case Kind::Slider:
        return MakeSlider(page, row);
    case Kind::Number:
        return MakeNumber(page, row);
    case Kind::Choice:
        return MakeChoice(page, row);
    case Kind::Switch:
        return MakeSwitch(page, row);
    case Kind::Colour:
        return MakeColour(page, row);
    case Kind::Angle:
        return MakeAngle(page, row);
    case Kind::Seed:
    case Kind::Button:
        return MakeButton(page, row);
    case Kind::Note: {
        QLabel* note = Note(row.label);
        note->setWordWrap(true);
        note->setContentsMargins(0, 2, 0, Look::Step);
        return note;
    }
    case Kind::Control:
        return row.makeControl(page);
    case Kind::Stored:
    case Kind::Group:
        break;
    }
    return nullptr;
}

} // namespace

QWidget* CaptionedRow(const QString& caption, QWidget* control)
{
    auto* line = new QWidget;
    auto* label = new CMirellLabel(caption, Qt::ElideRight);
    FixTextWidth(label, CMirellSpinControlAndSlider::CaptionWidth);
    if (!caption.isEmpty())
        control->setAccessibleName(caption);
    if (auto* list = qobject_cast<QComboBox*>(control))
        list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    auto* layout = new QHBoxLayout(line);
    layout->setContentsMargins(0, 2, 0, 2);
    layout->setSpacing(6);
    layout->addWidget(label);
    layout->addWidget(control, 1);
    if (qobject_cast<CMirellColorButton*>(control)) // which doesn't grow
        layout->addStretch(100);
    return line;
}

CSliderTabFilterPage::CSliderTabFilterPage(IDialogFilterCB& host, const FilterDescription& description)
    : CTabFilterPage(host, description.info)
    , m_description(description)
{
    m_values = Defaults();
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    for (std::span<const FilterRow> rest = description.rows; !rest.empty();) {
        const bool hasTitle = rest[0].kind == FilterRow::Kind::Group;
        const auto end
            = std::ranges::find(rest.begin() + hasTitle, rest.end(), FilterRow::Kind::Group, &FilterRow::kind);
        column->addWidget(MakeGroup(hasTitle ? rest[0].label : Str(143206, "Settings"), {rest.begin(), end}));
        rest = {end, rest.end()};
    }
}

CPropsGroup* CSliderTabFilterPage::MakeGroup(const QString& title, std::span<const FilterRow> rows)
{
    auto* group = new CPropsGroup(title, CPropsGroup::Style::Panel);
    const auto withDefaults = [this, rows] {
        FilterValues values = m_values;
        const FilterValues defaults = Defaults();
        for (const FilterRow& row : rows)
            if (const FilterValues::Value* value = defaults.Find(row.key))
                values.Set(row.key, *value);
        return values;
    };
    connect(group->AddTool(u"arrow-return-left"_s, Str(26121, "Reset")), &QToolButton::clicked, this,
        [this, withDefaults] { Change(withDefaults()); });
    Follow(group, [this, group, withDefaults] { group->SetChanged(withDefaults() != m_values); });
    for (const FilterRow& row : rows) {
        QWidget* line = MakeLine(*this, row);
        if (!line)
            continue;
        group->Body()->addWidget(line);
        if (row.shownIf)
            Follow(line, [this, line, &row] { line->setVisible(row.shownIf(m_values)); });
        if (row.enabledIf)
            Follow(line, [this, line, &row] { line->setEnabled(row.enabledIf(m_values)); });
    }
    return group;
}

QSize CSliderTabFilterPage::PictureSize() const
{
    if (const std::optional<QSize> size = Host().GetFullSize())
        return *size;
    if (const CDIBPtr source = Pictures().GetSourceImage())
        return source->GetSize();
    const auto* session = dynamic_cast<CEditMgr*>(&Host().GetFilterHost()); // a text has no pixels
    return session ? session->Document()->GetCanvasSize().expandedTo({1, 1}) : QSize(1, 1);
}

IEditTool* CSliderTabFilterPage::GetTool() const
{
    const IFilterTools* tools = Host().GetFilterHost().FilterTools();
    return tools ? tools->GetTool(ToolFamily::View) : nullptr;
}

FilterValues CSliderTabFilterPage::Defaults() const
{
    FilterValues values = m_description.defaults;
    for (const FilterRow& row : m_description.rows)
        if (row.isRemembered)
            values.Set(row.key, m_values.Find(row.key) ? m_values[row.key] : ReadRemembered(m_description, row));
    if (m_description.fitToPicture)
        m_description.fitToPicture(values, PictureSize());
    return m_description.Tame(WithWork(std::move(values)));
}

FilterValues CSliderTabFilterPage::WithWork(FilterValues values) const
{
    for (const FilterRow& row : m_description.rows)
        if (const FilterValues::Value* work = row.isOfPicture ? m_values.Find(row.key) : nullptr)
            values.Set(row.key, *work);
    return values;
}

std::optional<FilterValues> CSliderTabFilterPage::WithoutWork() const
{
    std::optional<FilterValues> values;
    for (const FilterRow& row : m_description.rows)
        if (row.isOfPicture)
            (values ? *values : values.emplace(m_values)).Set(row.key, *row.standard);
    return values;
}

bool CSliderTabFilterPage::ForgetWork()
{
    const std::optional<FilterValues> settings = WithoutWork();
    if (settings)
        Change(*settings);
    return settings.has_value();
}

void CSliderTabFilterPage::Change(const FilterValues& values)
{
    const FilterValues tamed = m_description.Tame(values);
    const bool isNew = tamed != m_values;
    if (isNew) {
        m_values = tamed;
        m_settingsText.clear();
    }
    Q_EMIT ValuesChanged(); // also brings back a control that asked for too much
    if (isNew && m_isShown)
        Host().UpdatePreview();
}

void CSliderTabFilterPage::TakeFound(const FilterValues& found, int way)
{
    m_found = found;
    m_foundWay = way;
    Change(Edited().SetAll(found));
}

void CSliderTabFilterPage::Follow(QObject* owner, const std::function<void()>& show)
{
    connect(this, &CSliderTabFilterPage::ValuesChanged, owner, show);
    show();
}

void CSliderTabFilterPage::FollowPicture(QObject* owner, const std::function<void()>& show)
{
    connect(this, &CSliderTabFilterPage::PictureChanged, owner, show);
    show();
}

void CSliderTabFilterPage::ShowMeanwhile(std::function<CDIBPtr(const FilterCall&)> look)
{
    if ((std::exchange(m_meanwhile, std::move(look)) || m_meanwhile) && m_isShown)
        Host().UpdatePreview();
}

FilterTraits CSliderTabFilterPage::GetTraits() const
{
    FilterTraits traits = CTabFilterPage::GetTraits();
    traits.previewsItself = traits.previewsItself && !m_meanwhile;
    return traits;
}

FilterRun CSliderTabFilterPage::GetRun(bool showsClipping) const
{
    if (m_meanwhile) { // without a text, which would have it taken for the filter's own
        FilterRun look = m_description.MakeRun(m_values);
        look.render = [look = m_meanwhile, values = m_values](const CDIBPtr& source, const FilterRenderInfo& how) {
            std::any memory;
            return look({values, source, how, false, memory});
        };
        return look;
    }
    FilterRun run = m_description.MakeRun(m_values, showsClipping, m_pMemory);
    run.page = QString::fromLatin1(m_description.info.name);
    const bool isAsFound = m_foundWay != 0 && m_description.Tame(Edited().SetAll(m_found)) == m_values;
    if (!showsClipping) // a run without a text is never taken for the one before
        run.settingsText = isAsFound ? m_description.Write(Edited().Set("Auto", double(m_foundWay))) : WriteAll();
    return run;
}

std::optional<FrequencySplit> CSliderTabFilterPage::GetFrequencySplit() const
{
    return m_description.frequencySplit ? std::optional(m_description.frequencySplit(m_values)) : std::nullopt;
}

std::optional<NewLayerResult> CSliderTabFilterPage::GetNewLayer() const
{
    if (m_values["AddAsNewLayer"] == 0)
        return {};
    return NewLayerResult{BlendMode(m_values.Int("BlendMode")), m_values.Int("Opacity")};
}

QString CSliderTabFilterPage::WriteAll() const
{
    if (m_settingsText.isEmpty())
        m_settingsText = m_description.Write(m_values);
    return m_settingsText;
}

QString CSliderTabFilterPage::SaveSettings() const
{
    const std::optional<FilterValues> settings = WithoutWork();
    return settings ? m_description.Write(*settings) : WriteAll();
}

bool CSliderTabFilterPage::LoadSettings(const QString& text)
{
    std::optional<FilterValues> values = m_description.Read(text);
    if (values && m_description.fitToPicture)
        m_description.fitToPicture(*values, PictureSize());
    if (values)
        Change(WithWork(std::move(*values)));
    if (values && m_description.whenLoaded)
        m_description.whenLoaded(*this);
    return values.has_value();
}

std::vector<std::pair<QString, QString>> CSliderTabFilterPage::EnumDefaultPresets() const
{
    std::vector<std::pair<QString, QString>> presets;
    for (const FilterPreset& preset : m_description.presets)
        presets.emplace_back(preset.name, m_description.Write(m_description.Tame(preset.values)));
    return presets;
}

void CSliderTabFilterPage::OnPageShown()
{
    m_isShown = true;
    if (m_description.useTool)
        m_description.useTool(*this);
}

void CSliderTabFilterPage::OnPageHidden()
{
    m_isShown = false;
    for (const FilterRow& row : m_description.rows)
        if (row.isRemembered && m_values[row.key] != ReadRemembered(m_description, row))
            std::ignore = RememberedKey(m_description)
                              .SetString(QString::fromStdString(row.key), QString::number(m_values[row.key], 'g', 12));
}

void CSliderTabFilterPage::OnSourceChanged()
{
    Q_EMIT PictureChanged();
    if (m_isShown && m_description.useTool)
        m_description.useTool(*this);
}

} // namespace orv
