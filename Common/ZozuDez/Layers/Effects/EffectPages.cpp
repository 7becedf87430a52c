#include "Common/ZozuDez/Layers/Effects/EffectPages.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/ThemeLib/Controls/CMirellColorButton.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/UIControls/AngleControl.h"
#include "Common/UIControls/BlendModeChoice.h"
#include "Common/UIControls/CAngleCtrlWrapper.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/LiveControls.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"

#include <QComboBox>
#include <QLabel>
#include <QVBoxLayout>

namespace orv {

namespace {

// The controls of one effect. Each is bound to a value of the page's own copy of the stack.
class CEffectPage final : public CLayerEffectsSettingsBase {
public:
    CEffectPage(CEditMgr& session, LayerEffectType type, const QString& title)
        : m_session(session)
        , m_type(type)
        , m_column(new QVBoxLayout(this))
    {
        setAccessibleName(title);
        m_column->setContentsMargins(0, 0, 0, 0);
        m_column->setSpacing(Look::Step);
        m_column->setAlignment(Qt::AlignTop);
        m_column->addWidget(Heading(title));
    }

    void UpdateControls(const CLayerEffectStack& effects) override
    {
        m_shown = effects;
        for (const auto& show : m_shows)
            show();
    }

    [[nodiscard]] CLayerEffectStack& Values() { return m_shown; }

    // `atMiddle` is the share of the range that the first half of the track covers.
    void AddSlider(int label, float& value, double greatest, double atMiddle = .5)
    {
        SliderRow* row = MakeLiveSlider(m_session, Str(label), {0, greatest, value},
            [this, &value](double position) { Apply(value, float(position)); });
        row->Slider()->SetResponseCurve({{0, 0}, {.5, atMiddle}, {1, 1}});
        Add(row, [row, &value] { ShowValue(*row, std::trunc(value)); });
    }

    void AddColour(ColorRef& value)
    {
        auto* button = new CMirellColorButton(Str(26933, "Colour"), ToQColor(value));
        connect(button, &CMirellColorButton::ColorChanged, this,
            [this, &value](const QColor& colour) { Apply(value, ToColorRef(colour)); });
        connect(button, &CMirellColorButton::EditEnded, this, &CEffectPage::EndEdit);
        Add(MakeLabelledRow(Str(26933, "Colour"), {button}), [button, &value] { button->SetColor(ToQColor(value)); });
    }

    void AddBlendMode(BlendMode& value)
    {
        QComboBox* choice = MakeBlendModeChoice();
        connect(choice, &QComboBox::activated, this, [this, &value](int mode) { Apply(value, BlendMode(mode)); });
        Add(MakeLabelledRow(Str(26248, "Blend mode"), {choice}),
            [choice, &value] { choice->setCurrentIndex(int(value)); });
    }

    // The dial points to where the shadow falls.
    void AddAngle(float& value)
    {
        auto* angle = new CAngleCtrlWrapper(Str(26782, "Angle"), CAngleCtrlWrapper::Sense::Clockwise);
        connect(angle, &CAngleCtrlWrapper::AngleChanged, this,
            [this, &value](int degrees) { Apply(value, float(degrees)); });
        connect(angle, &CAngleCtrlWrapper::EditEnded, this, &CEffectPage::EndEdit);
        Add(MakeLabelledRow(Str(26782, "Angle"), {angle}),
            [angle, &value] { angle->SetAngle(int(std::remainder(value, 360))); });
    }

    void AddLight(float& angle, float& weight)
    {
        auto* light = new AngleControl(AngleControl::Kind::Vector);
        light->setAccessibleName(Str(146007, "Light"));
        light->setFixedSize(light->sizeHint());
        for (const auto signal : {&CValueControl::ValueChanging, &CValueControl::ValueChanged})
            connect(light, signal, this,
                [this, &angle](double degrees) { Apply(angle, float(degrees >= 180 ? 360 - degrees : -degrees)); });
        for (const auto signal : {&AngleControl::DistanceChanging, &AngleControl::DistanceChanged})
            connect(light, signal, this, [this, &weight](double distance) { Apply(weight, float(distance)); });
        connect(light, &CValueControl::PointerReleased, this, &CEffectPage::EndEdit, Qt::QueuedConnection);
        Add(MakeLabelledRow(Str(146007, "Light"), {light}), [light, &angle, &weight] {
            light->SetAngle(-angle);
            light->SetDistance(weight);
        });
    }

private:
    void Add(QWidget* control, std::function<void()> show)
    {
        m_column->addWidget(control);
        m_shows.push_back(std::move(show));
    }

    template<typename Value>
    void Apply(Value& place, Value value)
    {
        const int index = m_session.Document()->GetSelectedLayerIndex();
        m_shown = m_session.Document()->GetLayerEffects(index);
        if (std::exchange(place, value) == value)
            return;
        m_shown.SetActive(m_type, true);
        m_session.Layers().SetLayerEffect(index, m_shown.GetEffect(m_type));
    }

    void EndEdit() { EndEditStep(m_session); }

    CEditMgr& m_session;
    const LayerEffectType m_type;
    QVBoxLayout* m_column;
    CLayerEffectStack m_shown;
    std::vector<std::function<void()>> m_shows;
};

} // namespace

CLayerEffectsSettingsBase* MakeEffectPage(CEditMgr& session, LayerEffectType type)
{
    constexpr int titles[] = {TextId(26381, "Inner glow"), TextId(26384, "Inner shadow"), TextId(26910, "Bevel"),
        TextId(26880, "Outline"), TextId(26639, "Blur"), TextId(26375, "Drop shadow")};
    constexpr int blur = TextId(26912, "Blur"), thickness = TextId(26911, "Thickness"),
                  opacity = TextId(26906, "Opacity"), distance = TextId(26905, "Distance");
    auto* page = new CEffectPage(session, type, Str(titles[size_t(type)]));
    CLayerEffectStack& all = page->Values();
    switch (type) {
    case LayerEffectType::InnerGlow:
        page->AddSlider(blur, all.innerGlow.blur, 100);
        page->AddSlider(thickness, all.innerGlow.thickness, 200, .3);
        page->AddSlider(opacity, all.innerGlow.opacity, 100);
        page->AddColour(all.innerGlow.colour);
        page->AddBlendMode(all.innerGlow.blendMode);
        break;
    case LayerEffectType::InnerShadow:
        page->AddSlider(blur, all.innerShadow.radius, 250, .2);
        page->AddSlider(distance, all.innerShadow.distance, 300, .2);
        page->AddSlider(opacity, all.innerShadow.opacity, 100);
        page->AddAngle(all.innerShadow.angle);
        page->AddColour(all.innerShadow.colour);
        page->AddBlendMode(all.innerShadow.blendMode);
        break;
    case LayerEffectType::Bevel:
        page->AddSlider(TextId(26740, "Elevation"), all.bevel.elevation, 100);
        page->AddSlider(TextId(26724, "Radius"), all.bevel.radius, 100);
        page->AddLight(all.bevel.angle, all.bevel.weight);
        break;
    case LayerEffectType::Outline:
        page->AddSlider(thickness, all.outline.thickness, 100);
        page->AddSlider(blur, all.outline.blur, 200, .2);
        page->AddSlider(opacity, all.outline.opacity, 100);
        page->AddColour(all.outline.colour);
        break;
    case LayerEffectType::Blur:
        page->AddSlider(TextId(30894, "Strength"), all.blur.strength, 300, .2);
        break;
    case LayerEffectType::DropShadow:
        page->AddSlider(blur, all.dropShadow.radius, 150, .3);
        page->AddSlider(distance, all.dropShadow.distance, 250, .2);
        page->AddSlider(opacity, all.dropShadow.opacity, 100);
        page->AddAngle(all.dropShadow.angle);
        page->AddColour(all.dropShadow.colour);
        break;
    }
    return page;
}

} // namespace orv
