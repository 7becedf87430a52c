#include "Common/ZozuDez/Layers/LUTOfLayers.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerSettings.h"
#include "Common/PImage/Colour/RecentLUTs.h"
#include "Common/PImage/Effects/Colour/CColourEffect.h"
#include "Common/Platform/Files.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/UIControls/Presets/LUTFileDialogs.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditMgr.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include <ctime>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

bool ChangesOnlyColours(const CEMLayer& layer)
{
    const auto& settings = layer.GetProperties().adjustment;
    return settings && settings->GetAdjustmentLayerType() != AdjustmentType::Vignette
        && std::ranges::all_of(settings->GetAdjustmentEffect({}).items, [](const CAdjustmentLayerEffect& item) {
               return dynamic_cast<const CColourEffect*>(item.effect.get()) != nullptr;
           });
}

// All colours of the lattice, in its own order, from the first row on.
CDIBPtr MakeLattice(const ColorLUT& table)
{
    constexpr size_t Width = 4096;
    const size_t count = table.values.size() / 3;
    const CDIBPtr lattice = MakeClearPixels(QSize(Width, int((count + Width - 1) / Width)), FormatRGBA64);
    for (size_t index = 0; lattice && index < Width * size_t(lattice->GetHeight()); ++index) {
        auto* pixel = reinterpret_cast<uint16_t*>(lattice->GetScanLine(int(index / Width))) + 4 * (index % Width);
        for (size_t channel = 0; channel < 3; ++channel)
            pixel[channel] = index < count ? uint16_t(std::lround(table.values[3 * index + channel] * 65535)) : 0;
        pixel[3] = 65535;
    }
    return lattice;
}

class CCreateLUTDlg final : public CMirellDialog {
public:
    explicit CCreateLUTDlg(QWidget* owner)
        : CMirellDialog(owner, Str(301112, "Save the adjustments as a LUT"), 420)
        , m_name(new QLineEdit)
        , m_size(new CMirellSpinControlAndSlider(
              Str(301113, "Steps"), {.least = 10, .greatest = ColorLUT::s_largestSize, .standard = Usual}))
    {
        auto* sizes = new QComboBox;
        for (const auto& [size, text] : {std::pair(16, Str(45177, "16 (small)")), {Usual, Str(45178, "32 (normal)")},
                 {64, Str(45179, "64 (fine)")}, {256, Str(45180, "256 (very fine)")}})
            sizes->addItem(text, size);
        const auto show = [=](double size) { // the largest of them that isn't above it
            int shown = 0;
            while (shown + 1 < sizes->count() && sizes->itemData(shown + 1).toInt() <= size)
                ++shown;
            sizes->setCurrentIndex(shown);
        };
        connect(sizes, &QComboBox::activated, this, [this, sizes] { m_size->SetValue(sizes->currentData().toInt()); });
        connect(m_size, &CMirellSpinControlAndSlider::ValueChanging, this, show);
        connect(m_size, &CMirellSpinControlAndSlider::ValueChanged, this, show);
        m_size->SetValue(Usual);
        show(Usual);

        auto* form = new CFormPage;
        form->AddRow(Str(301114, "Name"), m_name);
        form->AddRow(Str(301115, "Size"), sizes);
        Body()->addWidget(form);
        m_size->SetCaptionWidth(0); // the form has it
        form->AddRow(Str(301113, "Steps"), m_size);
        m_formats = {form->AddCheck(Str(45153, "Cube LUT files") + u" (*.cube)"_s, true),
            form->AddCheck(Str(45154, "3DL LUT files") + u" (*.3dl)"_s)};
        QPushButton* save = SetAction(Str(301116, "Save…"));
        for (QCheckBox* format : m_formats)
            connect(format, &QCheckBox::toggled, this,
                [=, this] { save->setEnabled(m_formats[0]->isChecked() || m_formats[1]->isChecked()); });
    }

    [[nodiscard]] QString GetName() const { return m_name->text().trimmed(); }
    [[nodiscard]] int GetTableSize() const { return int(m_size->GetValue()); }
    [[nodiscard]] LUTFormats GetFormats() const
    {
        return {.as3dl = m_formats[1]->isChecked(), .asCube = m_formats[0]->isChecked()};
    }

private:
    static constexpr int Usual = 32;

    QLineEdit* m_name;
    CMirellSpinControlAndSlider* m_size;
    std::array<QCheckBox*, 2> m_formats;
};

} // namespace

ColorLUT MakeLUTOfLayers(const DocumentState& document, int size)
{
    ColorLUT table = ColorLUT::Identity(size);
    const CDIBPtr lattice = MakeLattice(table);
    if (!lattice)
        return {};
    CEMMultiLayerManager layers;
    layers.InsertLayer(lattice);
    for (const CEMLayer& layer : document.layers)
        if (layer.GetProperties().visible && ChangesOnlyColours(layer)) {
            const int index = layers.InsertAdjustmentLayer(layer.GetProperties().adjustment, layers.GetLayerCount());
            layers.SetLayerOpacity(index, layer.GetProperties().opacity);
            layers.SetLayerBlendMode(index, layer.GetProperties().blendMode);
        }
    const CDIBPtr changed = layers.GetLayerCount() > 1 ? FlattenDocument(layers.GetState()) : CDIBPtr();
    if (!changed)
        return {};
    const size_t width = size_t(changed->GetWidth());
    for (size_t index = 0; index < table.values.size() / 3; ++index) {
        const auto* pixel
            = reinterpret_cast<const uint16_t*>(changed->GetScanLine(int(index / width))) + 4 * (index % width);
        for (size_t channel = 0; channel < 3; ++channel)
            table.values[3 * index + channel] = float(pixel[channel]) / 65535;
    }
    return table;
}

void SaveLayersAsLUT(QWidget* owner, const CEditMgr& session)
{
    const DocumentState document = session.Document()->GetState();
    if (std::ranges::none_of(document.layers,
            [](const CEMLayer& layer) { return layer.GetProperties().visible && ChangesOnlyColours(layer); }))
        return void(MirellMessageBox(
            owner, Str(32578, "There is no adjustment layer that can be saved as a LUT. Add one first.")));
    CCreateLUTDlg dialog(owner);
    if (dialog.exec() != QDialog::Accepted)
        return;
    const QString name = dialog.GetName().isEmpty() ? Str(32612, "Lookup table") : dialog.GetName();
    (void)CreateFolders(GetLUTFolder());
    const QString path = BrowseForNewFile(owner,
        {.title = dialog.windowTitle(),
            .path = GetLUTFolder(),
            .name = QString(name).replace(u'/', u'_'),
            .isReplacedLater = true}); // each format asks
    if (path.isEmpty())
        return;
    SetLUTFolder(GetParentPath(path));

    ColorLUT table;
    CMirellMarqueeProgressDialog::Run(owner, {.title = dialog.windowTitle(), .work = [&](MP_Callbacks&) {
                                                  table = MakeLUTOfLayers(document, dialog.GetTableSize());
                                                  return true;
                                              }});
    if (!table.IsValid())
        return void(MirellMessageBox(owner, Str(8897, "The LUT file couldn't be saved.")));
    table.title = name;
    for (const QString& file : ExportLUTFiles(owner, path, dialog.GetFormats(), table, name))
        AddRecentLUT({name, file, std::time(nullptr)});
}

} // namespace orv
