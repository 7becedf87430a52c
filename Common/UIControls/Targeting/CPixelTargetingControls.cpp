#include "Common/UIControls/Targeting/CPixelTargetingControls.h"

#include "Common/PImage/Scaling.h"
#include "Common/PImage/Targeting/CPixelTargetingMask.h"
#include "Common/PImage/ToQImage.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/Look.h"
#include "Common/UIControls/Wheels/CBrightnessSelector.h"
#include "Common/UIControls/Wheels/CColorWheelControl.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QMouseEvent>
#include <QPainter>
#include <QStackedWidget>
#include <QTabWidget>

using namespace orv;

namespace {

constexpr QSize LargestSource(1200, 1200);
enum Way { ByLevels, ByRange }; // of colours: by bands, or on the wheel

template<typename Widgets = std::initializer_list<QWidget*>>
QWidget* Together(QBoxLayout::Direction direction, const Widgets& widgets)
{
    auto* box = new QWidget;
    auto* layout = new QBoxLayout(direction, box);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(direction == QBoxLayout::TopToBottom ? Look::Step : 0);
    for (QWidget* widget : widgets)
        widget ? layout->addWidget(widget) : layout->addStretch();
    return box;
}

} // namespace

// Only the one running task touches it.
struct CPixelTargetingControls::Source {
    CDIBPtr whole, reduced = {}, edges = {};
    QImage colours = {};
};

class CPixelTargetingControls::Preview : public CThemedControl {
public:
    explicit Preview(CPixelTargetingControls& owner)
        : m_owner(owner)
    {
        setAccessibleName(Str(146026, "The chosen pixels, in white"));
        setFocusPolicy(Qt::NoFocus);
        setFixedHeight(180);
        setCursor(Qt::CrossCursor);
    }

    void Show(const QImage& mask, const QImage& colours)
    {
        m_mask = mask;
        m_colours = colours;
        update();
    }

protected:
    void PaintControl(QPainter& painter) override
    {
        Look::Box(painter, rect(), Look::Canvas());
        if (!m_mask.isNull())
            painter.drawImage(Place(),
                m_mask.scaled(Place().size() * devicePixelRatioF(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }

    void mousePressEvent(QMouseEvent* event) override
    {
        if (m_colours.isNull() || !Place().contains(event->pos()))
            return;
        const QPoint at = event->pos() - Place().topLeft();
        m_owner.AimAt(m_colours.pixelColor(
            at.x() * m_colours.width() / Place().width(), at.y() * m_colours.height() / Place().height()));
    }

private:
    [[nodiscard]] QRect Place() const
    {
        QRect place({}, m_mask.size().scaled(size(), Qt::KeepAspectRatio).expandedTo({1, 1}));
        place.moveCenter(rect().center());
        return place;
    }

    CPixelTargetingControls& m_owner;
    QImage m_mask, m_colours;
};

CPixelTargetingControls::CPixelTargetingControls(const QString& title, QWidget* parent)
    : QWidget(parent)
    , m_preview(new Preview(*this))
    , m_tabs(new QTabWidget)
    , m_toneWay(new QComboBox)
    , m_colourWay(new QComboBox)
    , m_range(new CBrightnessSelector)
    , m_wheel(new CColorWheelControl)
    , m_invert(new QCheckBox(Str(146027, "All other tones")))
    , m_option(new QCheckBox(Str(146028, "Show it in the picture")))
{
    setAccessibleName(title);
    m_tabs->setDocumentMode(true);
    m_tabs->addTab(MakeTonePage(), Str(146029, "Tones"));
    m_tabs->addTab(MakeColourPage(), Str(146030, "Colours"));
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(Look::RowGap);
    column->addWidget(m_preview);
    column->addWidget(m_tabs, 1);
    column->addWidget(m_option);
    m_preview->hide();
    connect(m_option, &QCheckBox::clicked, this, [this] { Q_EMIT MaskPreviewed(m_mask); });
    ApplySettings({});
}

CPixelTargetingControls::~CPixelTargetingControls() = default;

auto CPixelTargetingControls::MakeRow(const QString& caption, int least, int greatest, int standard) -> Row*
{
    auto* row = new Row(caption, {double(least), double(greatest), double(standard)});
    connect(row, &Row::ValueChanging, this, &CPixelTargetingControls::OnChanged);
    connect(row, &Row::ValueChanged, this, &CPixelTargetingControls::OnChanged);
    return row;
}

auto CPixelTargetingControls::MakeLevel(const QString& name, const std::string& theme) -> Row*
{
    auto* level = new Row(name, {0, 255, 255}, Row::Style::Upright);
    level->Slider()->SetChannel(theme);
    level->setMaximumWidth(Row::NumberWidth); // its number stays below it
    connect(level, &Row::ValueChanging, this, &CPixelTargetingControls::OnChanged);
    connect(level, &Row::ValueChanged, this, &CPixelTargetingControls::OnChanged);
    return level;
}

QWidget* CPixelTargetingControls::MakePage(QComboBox* way, const QStringList& ways, QWidget* first, QWidget* second)
{
    auto* stack = new QStackedWidget;
    stack->addWidget(first);
    stack->addWidget(second);
    way->addItems(ways);
    way->setAccessibleName(Str(146031, "How to choose"));
    connect(way, &QComboBox::currentIndexChanged, stack, &QStackedWidget::setCurrentIndex);
    connect(way, &QComboBox::activated, this, &CPixelTargetingControls::OnChanged);
    QWidget* page = Together(QBoxLayout::TopToBottom, {way, stack});
    page->layout()->setContentsMargins(0, Look::RowGap, 0, 0);
    page->layout()->setSpacing(Look::RowGap);
    return page;
}

QWidget* CPixelTargetingControls::MakeTonePage()
{
    m_tones = {MakeLevel(Str(146032, "Blacks"), "LumBlack"), MakeLevel(Str(27218, "Shadows"), "LumShadow"),
        MakeLevel(Str(26182, "Midtones"), "LumMidTone"), MakeLevel(Str(27219, "Highlights"), "LumHighLight"),
        MakeLevel(Str(146033, "Whites"), "LumWhite")};
    m_range->setAccessibleName(Str(146034, "Range of tones"));
    m_sensitivity = MakeRow(Str(146035, "Follow edges"), 0, 100, 0);
    m_radius = MakeRow(Str(26724, "Radius"), 1, 100, LumaRange().LumaRadius);
    connect(m_range, &CBrightnessSelector::RangeChanged, this, &CPixelTargetingControls::OnChanged);
    connect(m_invert, &QCheckBox::clicked, this, &CPixelTargetingControls::OnChanged);
    connect(m_invert, &QCheckBox::toggled, m_range, &CBrightnessSelector::SetInverted);
    return MakePage(m_toneWay, {Str(146036, "By five levels"), Str(146037, "As a range")},
        Together(QBoxLayout::LeftToRight, m_tones),
        Together(QBoxLayout::TopToBottom, {m_range, m_invert, m_sensitivity, m_radius, nullptr}));
}

QWidget* CPixelTargetingControls::MakeColourPage()
{
    m_colours = {MakeLevel(Str(27622, "Red"), "RedSat"), MakeLevel(Str(27623, "Orange"), "OrangeSat"),
        MakeLevel(Str(27624, "Yellow"), "YellowSat"), MakeLevel(Str(27625, "Green"), "GreenSat"),
        MakeLevel(Str(27626, "Aqua"), "AquaSat"), MakeLevel(Str(27627, "Blue"), "BlueSat"),
        MakeLevel(Str(27628, "Purple"), "PurpleSat"), MakeLevel(Str(27629, "Magenta"), "MagentaSat")};
    m_skin = MakeRow(Str(146038, "Spare skin"), -255, 255, 0);
    m_skin->setToolTip(Str(146039, "To the right skin is left out, to the left it is aimed at"));
    m_smoothness = new Row(Str(146040, "Softness"), {.standard = double(ColorWheelRange().Smoothness)});
    m_wheel->Wheel()->setAccessibleName(Str(146041, "Range of colours"));
    const auto soften = [this](double value) {
        ColorWheelRange range = m_wheel->GetActive();
        range.Smoothness = qRound(value);
        m_wheel->SetActive(range);
        OnChanged();
    };
    connect(m_smoothness, &Row::ValueChanging, this, soften);
    connect(m_smoothness, &Row::ValueChanged, this, soften);
    connect(m_wheel, &CColorWheelControl::Changed, this, &CPixelTargetingControls::OnChanged);
    connect(m_wheel, &CColorWheelControl::ActiveChanged, this,
        [this] { m_smoothness->SetValue(m_wheel->GetActive().Smoothness); });
    return MakePage(m_colourWay, {Str(146042, "By eight bands"), Str(146043, "On a wheel")},
        Together(QBoxLayout::TopToBottom, {Together(QBoxLayout::LeftToRight, m_colours), m_skin}),
        Together(QBoxLayout::TopToBottom, {m_wheel, m_smoothness}));
}

void CPixelTargetingControls::ShowOptionControls(bool show)
{
    m_option->setVisible(show);
}

void CPixelTargetingControls::SetOption(bool isOn)
{
    m_option->setChecked(isOn);
}

bool CPixelTargetingControls::IsOptionChecked() const
{
    return m_option->isChecked();
}

void CPixelTargetingControls::ApplySettings(const PixelTargetingMaskParams& settings)
{
    m_toneWay->setCurrentIndex(settings.UseLumaRange ? ByRange : ByLevels);
    m_colourWay->setCurrentIndex(settings.UseColorWheel ? ByRange : ByLevels);
    for (size_t i = 0; i < m_tones.size(); ++i)
        m_tones[i]->SetValue(settings.Tones[i]);
    for (size_t i = 0; i < m_colours.size(); ++i)
        m_colours[i]->SetValue(settings.Colors[i]);
    m_range->SetRange({settings.Luma0, settings.Luma1, settings.Luma2, settings.Luma3});
    m_invert->setChecked(settings.Invert);
    m_sensitivity->SetValue(settings.LumaSensitivity);
    m_radius->SetValue(settings.LumaRadius);
    m_skin->SetValue(settings.Skin);
    m_wheel->Load(settings.ColorWheels);
    m_smoothness->SetValue(m_wheel->GetActive().Smoothness);
    MakeMask();
}

PixelTargetingMaskParams CPixelTargetingControls::GetSettings() const
{
    const auto valueOf = [](const Row* row) { return qRound(row->GetValue()); };
    PixelTargetingMaskParams settings;
    if (m_toneWay->currentIndex() == ByRange) {
        settings.UseLumaRange = true;
        std::tie(settings.Luma0, settings.Luma1, settings.Luma2, settings.Luma3) = std::tuple_cat(m_range->GetRange());
        settings.Invert = m_invert->isChecked();
        settings.LumaSensitivity = valueOf(m_sensitivity);
        settings.LumaRadius = valueOf(m_radius);
        BuildToneRangeTables(settings);
    } else
        std::ranges::transform(m_tones, settings.Tones.begin(), valueOf);
    if (m_colourWay->currentIndex() == ByRange) {
        settings.UseColorWheel = true;
        settings.ColorWheels = m_wheel->Store();
    } else {
        std::ranges::transform(m_colours, settings.Colors.begin(), valueOf);
        settings.Skin = valueOf(m_skin);
    }
    return settings;
}

void CPixelTargetingControls::AimAt(const QColor& colour)
{
    if (m_tabs->currentIndex() == 0) {
        constexpr int full = 16, soft = 48;
        const int tone = qGray(colour.rgb());
        const auto at = [tone](int offset) { return std::clamp(tone + offset, 0, 255); };
        m_toneWay->setCurrentIndex(ByRange);
        m_range->SetRange({at(-soft), at(-full), at(full), at(soft)});
    } else if (colour.hslHueF() >= 0) {
        m_colourWay->setCurrentIndex(ByRange);
        m_wheel->Wheel()->SetHueCentre(colour.hslHueF());
    }
    OnChanged();
}

void CPixelTargetingControls::OnChanged()
{
    MakeMask();
    Q_EMIT SettingsChanged();
}

void CPixelTargetingControls::SetImage(const CDIBPtr& image)
{
    m_pSource = image ? std::make_shared<Source>(image) : nullptr;
    m_mask = {};
    m_preview->setVisible(bool(image));
    MakeMask();
}

// One at a time, and then the newest: a steady drag keeps showing something.
void CPixelTargetingControls::MakeMask()
{
    m_isOutdated = m_isMaking;
    if (!m_pSource || std::exchange(m_isMaking, true))
        return;
    m_runner.Run([this, source = m_pSource, settings = GetSettings()](const std::stop_token& stop) mutable {
        const Progress goesOn = [&](int, int) { return !stop.stop_requested(); };
        const QSize whole = source->whole->GetSize();
        const QSize size = whole.scaled(LargestSource, Qt::KeepAspectRatio).boundedTo(whole).expandedTo({1, 1});
        if (!source->reduced) {
            source->reduced
                = size == whole ? source->whole : IP_Resize(source->whole, size, ResizeKind::Average, goesOn);
            source->colours = ToQImage(source->reduced);
        }
        if (source->reduced && !source->edges && settings.LumaSensitivity > 0)
            source->edges = ComputePixelTargetingEdges(source->reduced);
        settings.LumaRadius = std::max(1, settings.LumaRadius * size.width() / whole.width());
        const CDIBPtr mask = CPixelTargetingMask(settings).Compute(
            source->reduced, CPixelTargetingMask::Feathering::On, source->edges, goesOn);
        QMetaObject::invokeMethod(this, [this, source, mask, shown = ToQImage(mask), colours = source->colours] {
            m_isMaking = false;
            if (source == m_pSource) {
                m_mask = mask;
                m_preview->Show(shown, colours);
                Q_EMIT MaskPreviewed(mask);
            }
            if (m_isOutdated)
                MakeMask();
        });
    });
}
