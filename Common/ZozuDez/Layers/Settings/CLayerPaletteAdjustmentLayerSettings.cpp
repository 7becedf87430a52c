#include "Common/ZozuDez/Layers/Settings/CLayerPaletteAdjustmentLayerSettings.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"

#include <QComboBox>
#include <QVBoxLayout>

namespace orv {

SettingsWindow::CLayerPaletteAdjustmentLayerSettings(CEditMgr& session, AdjustmentType type)
    : m_session(session)
    , m_pDefaults(CAdjustmentLayerFactory::CreateByType(type))
    , m_pSettings(m_pDefaults)
{
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
}

void SettingsWindow::UpdateFromSettings(uint64_t layer, std::shared_ptr<const CAdjustmentLayerSettings> settings)
{
    if (!settings || settings->GetAdjustmentLayerType() != GetType() || (layer == m_layer && settings == m_pSettings))
        return;
    m_layer = layer;
    m_pSettings = std::move(settings);
    Show();
}

void SettingsWindow::Show()
{
    for (const auto& show : m_shows)
        show();
}

void SettingsWindow::SetHistogram(const ImageHistogram& histogram)
{
    m_histogram = histogram;
    Show();
}

void SettingsWindow::Commit(const CAdjustmentLayerSettings& settings)
{
    const CEMMultiLayerManager& document = *m_session.Document();
    m_session.Layers().SetAdjustmentSettings(document.IndexOfLayer(m_layer), settings);
    if (const auto present = document.GetAdjustmentLayerSettings(document.IndexOfLayer(m_layer)))
        m_pSettings = present;
    Show(); // also after a refusal: the control goes back
}

void SettingsWindow::Change(const std::function<void(CAdjustmentLayerSettings&)>& change)
{
    const CEMMultiLayerManager& document = *m_session.Document();
    const auto present = document.GetAdjustmentLayerSettings(document.IndexOfLayer(m_layer));
    if (!present || present->GetAdjustmentLayerType() != GetType())
        return;
    const auto settings = present->Clone();
    change(*settings);
    if (m_finish)
        m_finish(*settings);
    Commit(*settings);
}

void SettingsWindow::ApplyValue(QStringView key, double value)
{
    Change([&](CAdjustmentLayerSettings& settings) { settings.SetValue(key, value); });
}

void SettingsWindow::Reset()
{
    const auto settings = m_pDefaults->Clone();
    if (m_finish)
        m_finish(*settings);
    EndEdit();
    Commit(*settings);
    EndEdit();
}

void SettingsWindow::EndEdit()
{
    EndEditStep(m_session);
}

void SettingsWindow::Add(QWidget* control, int gapAbove)
{
    auto* column = static_cast<QVBoxLayout*>(layout());
    column->addSpacing(gapAbove);
    column->addWidget(control);
}

SliderRow* SettingsWindow::AddSlider(const SliderField& field)
{
    const double standard = std::round(m_pDefaults->GetValue(field.key).value_or(0) * field.stepsInOne);
    SliderRow* row
        = MakeLiveSlider(m_session, Str(field.label), {double(field.least), double(field.greatest), standard},
            [this, field](double position) { ApplyValue(field.key, position / field.stepsInOne); });
    row->Slider()->SetTrackGradient(field.track);
    OnShow([this, row, field] { ShowValue(*row, std::round(ValueOf(field.key) * field.stepsInOne)); });
    Add(row);
    return row;
}

CPictureProbe* SettingsWindow::MakeProbe(CPictureProbe::Kind kind, const QString& tip)
{
    auto* probe = new CPictureProbe(m_session, kind, tip);
    connect(probe, &CPictureProbe::Ended, this, &SettingsWindow::EndEdit);
    return probe;
}

QComboBox* SettingsWindow::MakeChannelChoice()
{
    m_needsHistogram = true;
    auto* choice = new QComboBox;
    choice->setAccessibleName(Str(146016, "Channel"));
    choice->addItem(Str(26634, "RGB"), int(ChannelRGB));
    choice->addItem(Str(26697, "Red"), int(ChannelRed));
    choice->addItem(Str(26698, "Green"), int(ChannelGreen));
    choice->addItem(Str(26699, "Blue"), int(ChannelBlue));
    connect(choice, &QComboBox::activated, this,
        [this, choice] { ApplyValue(u"CurrentChannel", choice->currentData().toInt()); });
    OnShow([this, choice] { choice->setCurrentIndex(choice->findData(int(GetChannel()))); });
    return choice;
}

AdjustmentChannel SettingsWindow::GetChannel() const
{
    const double stored = ValueOf(u"CurrentChannel");
    return stored >= 0 && stored < int(ChannelRGB) ? AdjustmentChannel(int(stored)) : ChannelRGB;
}

ImageHistogram::Channel SettingsWindow::GetHistogramChannel() const
{
    constexpr ImageHistogram::Channel byChannel[]
        = {ImageHistogram::Red, ImageHistogram::Blue, ImageHistogram::Green, ImageHistogram::Luminance};
    return byChannel[GetChannel()];
}

} // namespace orv
