#include "Products/Mirell/Batch/Dialogs/CFormatChoice.h"

#include "Common/PImage/PixelFormat.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/ISaveDialogs.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QPushButton>
#include <QSignalBlocker>

using namespace orv;

CFormatChoice::CFormatChoice(const QString& remembered, Edited edited)
    : m_remembered(remembered)
    , m_edited(edited)
    , m_formats(new QComboBox)
    , m_edit(PushButton(Str(133029, "Options…")))
{
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(8);
    row->addWidget(m_formats, 1);
    row->addWidget(m_edit);
    setFocusProxy(m_formats);
    m_formats->setAccessibleName(Str(133030, "Format"));
    FillEncoderFormatCombo(*m_formats, FormatId("JPG"));
    OnChosen();
    connect(m_formats, &QComboBox::currentIndexChanged, this, [this] {
        OnChosen();
        Q_EMIT Changed();
    });
    connect(m_edit, &QPushButton::clicked, this, &CFormatChoice::EditOptions);
}

void CFormatChoice::Set(uint32_t format, const QByteArray& options)
{
    const QSignalBlocker quiet(m_formats);
    const int index = m_formats->findData(format);
    if (index >= 0)
        m_formats->setCurrentIndex(index);
    OnChosen();
    if (!options.isEmpty() && index >= 0) // else they are of a format that can't be chosen here
        m_options = options;
}

void CFormatChoice::OfferOnly(uint32_t formatFlags)
{
    {
        const QSignalBlocker quiet(m_formats);
        FillEncoderFormatCombo(*m_formats, GetFormat(), formatFlags);
    }
    OnChosen();
}

uint32_t CFormatChoice::GetFormat() const
{
    return m_formats->currentData().toUInt();
}

void CFormatChoice::OnChosen()
{
    const PlugInFormat* format = PlugInManager::GetInstance().FindSaveFormat(GetFormat());
    m_edit->setEnabled(format && format->flags & ORV_F_HAS_OPTIONS);
    m_options = LoadEncoderOptions(QString::fromUtf16(ApplicationKeyPath), m_remembered, GetFormat());
}

void CFormatChoice::EditOptions()
{
    ISaveDialogs* const dialogs = GetSaveDialogs();
    if (!dialogs || !dialogs->ShowEncodeParamsDialog(window(), GetFormat(), m_options))
        return;
    if (m_edited == Edited::AreRemembered)
        SaveEncoderOptions(QString::fromUtf16(ApplicationKeyPath), m_remembered, GetFormat(), m_options);
    Q_EMIT Changed();
}

void FillEncoderFormatCombo(QComboBox& combo, uint32_t selected, uint32_t formatFlags)
{
    combo.clear();
    for (const PlugInFormat& format : CollectEncoderFormats())
        if ((format.flags & formatFlags) == formatFlags)
            combo.addItem(
                QStringLiteral("%1 - %2").arg(format.extensions.value(0).toUpper(), format.name), format.code);
    combo.model()->sort(0);
    combo.setCurrentIndex(std::max(combo.findData(selected), 0));
}

void FillPixelFormatCombo(QComboBox& combo, uint32_t format, const QByteArray& options, int selected)
{
    static const std::pair<PixelFormat, int> texts[] = {{FormatGray1, TextId(10980, "Black and white (1 bit)")},
        {FormatGray4, TextId(10982, "Greyscale (4 bits)")}, {FormatGray8, TextId(10984, "Greyscale (8 bits)")},
        {FormatGray16, TextId(10990, "Greyscale (16 bits)")}, {FormatPalette1, TextId(10981, "2 colours (1 bit)")},
        {FormatPalette4, TextId(10983, "16 colours (4 bits)")}, {FormatPalette8, TextId(10985, "256 colours (8 bits)")},
        {FormatRGB555, TextId(10986, "RGB colour (16 bits)")}, {FormatBGR24, TextId(10987, "RGB colour (24 bits)")},
        {FormatRGBA64, TextId(10989, "RGB colour (48 bits)")}};
    const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(format);
    const std::vector<int> taken = encoder ? encoder->GetValidPixelFormats(format, options) : std::vector<int>();
    combo.clear();
    combo.addItem(Str(10991, "As in the picture"), -1);
    for (const auto& [code, text] : texts)
        if (std::ranges::find(taken, int(code)) != taken.end())
            combo.addItem(Str(text), int(code));
    combo.setCurrentIndex(std::max(combo.findData(selected), 0));
}
