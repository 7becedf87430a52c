#include "Common/ZozuDez/Session/Commands/CEditClipboard.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Alpha.h"
#include "Common/PImage/Colour/CColorTransform.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/CPictureMimeData.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/CXMLParser.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"

#include <QClipboard>
#include <QColorSpace>
#include <QGuiApplication>
#include <QMimeData>
#include <QUrl>

namespace orv {

namespace {

constexpr QLatin1StringView TextLayerFormat("application/x-mirell-text-layer-settings");
constexpr int MessageSeconds = 2;

QByteArray PackTextLayer(const CTextLayerSettings& text)
{
    // It may be pasted into a picture of any size: upright, in the top left corner.
    const auto copy = text.Clone();
    copy->SetTransform(QTransform::fromTranslate(text.GetLayoutSize().width() / 2, text.GetLayoutSize().height() / 2));
    CXMLParser document;
    document.CreateDocument();
    copy->Save(document.GetRoot());
    return document.ToUtf8();
}

std::shared_ptr<CTextLayerSettings> UnpackTextLayer(const QByteArray& bytes)
{
    CXMLParser document;
    if (!document.ParseUtf8(bytes) || document.GetRoot()->GetChildren().empty())
        return nullptr;
    const auto text = std::make_shared<CTextLayerSettings>();
    return text->Load(document.GetRoot()->GetChildren().front().get()) ? text : nullptr;
}

QStringList FilesOf(const QMimeData& data)
{
    QStringList paths;
    for (const QUrl& url : data.urls())
        if (url.isLocalFile()) // by its bytes, which needn't be UTF-8
            paths << FromFileBytes(
                QByteArray::fromPercentEncoding(url.path(QUrl::FullyEncoded).toLatin1()).toStdString());
    return paths;
}

// Pixels come back to Edit as they are, at their place. Others get a picture of the selected part, in the usual
// colours, made when they ask for it.
class CCopiedPixels final : public CPictureMimeData {
public:
    CCopiedPixels(CDIBPtr pixels, const QRect& selected, QByteArray profile)
        : m_pixels(std::move(pixels))
        , m_selected(selected)
        , m_profile(std::move(profile))
    {
    }
    [[nodiscard]] const CDIBPtr& GetPixels() const { return m_pixels; }
    [[nodiscard]] const QByteArray& GetProfile() const { return m_profile; }
    [[nodiscard]] QStringList formats() const override { return {ImageFormat}; }

protected:
    [[nodiscard]] QVariant retrieveData(const QString& format, QMetaType type) const override
    {
        if (format != ImageFormat || type.id() == QMetaType::QByteArray)
            return CPictureMimeData::retrieveData(format, type);
        QImage picture = ToQImage(ConvertToUsualColours(CopyPart(m_pixels, m_selected), m_profile));
        if (picture.hasAlphaChannel()) // multiplied, the colours below what is see-through are gone
            picture.convertTo(
                picture.depth() == 64 ? QImage::Format_RGBA64_Premultiplied : QImage::Format_ARGB32_Premultiplied);
        return picture;
    }

private:
    static constexpr QLatin1StringView ImageFormat{"application/x-qt-image"};

    const CDIBPtr m_pixels;
    const QRect m_selected;
    const QByteArray m_profile;
};

// In the colours that the profile says.
CDIBPtr PictureOf(const QMimeData* data, const QByteArray& profile)
{
    if (!data || !HasPicture(*data))
        return {};
    const auto* own = dynamic_cast<const CCopiedPixels*>(data);
    const QImage image = own ? QImage() : qvariant_cast<QImage>(data->imageData());
    const CDIBPtr pixels = own ? own->GetPixels() : FromQImage(image);
    const CDIBPtr converted = ConvertDIBBetweenProfiles(
        pixels, {.from = own ? own->GetProfile() : image.colorSpace().iccProfile(), .to = profile});
    return converted ? converted : pixels; // greys
}

} // namespace

CEditClipboard::CEditClipboard(CEditedPicture& picture, CEditLayers& layers, CEditMasks& masks,
    CEditSelection& selection, IEditMessages& messages, IEditFiles& files)
    : m_picture(picture)
    , m_layers(layers)
    , m_masks(masks)
    , m_selection(selection)
    , m_messages(messages)
    , m_files(files)
{
}

std::unique_ptr<QMimeData> CEditClipboard::MakeData() const
{
    const EditState state = m_picture.GetState();
    if (CDIBPtr pixels = state.GetTargetPixels().GetVersion()) {
        const QRect selected = state.selection ? state.selection->GetBounds() : pixels->GetRect();
        if (state.selection)
            pixels = IP_MultiplyAlphaByMask(IP_ConvertToAlphaFormat(pixels), state.selection->GetMask());
        return pixels ? std::make_unique<CCopiedPixels>(pixels, selected, m_files.GetColorProfile()) : nullptr;
    }
    const auto text = m_picture.Document().GetTextLayerSettings(state.document.GetSelectedLayerIndex());
    if (!text)
        return nullptr;
    auto data = std::make_unique<QMimeData>();
    data->setData(TextLayerFormat, PackTextLayer(*text));
    data->setText(text->GetDisplayText());
    return data;
}

bool CEditClipboard::CopyToClipboard()
{
    return CopyFor(Str(146002, "Copy"));
}

bool CEditClipboard::CopyFor(const QString& command)
{
    std::unique_ptr<QMimeData> data = MakeData();
    if (!data) {
        m_messages.ShowError(m_picture.GetState().GetTargetPixels().IsEmpty()
                ? Str(129009, "An adjustment layer without a mask has no pixels.")
                : Str(138000, "“%1” can't be done, and the picture is as it").arg(command));
        return false;
    }
    QGuiApplication::clipboard()->setMimeData(data.release());
    m_messages.ShowScreenMessage(Str(27270, "Copied"), MessageSeconds);
    return true;
}

bool CEditClipboard::Cut()
{
    return m_selection.HasSelection() && !m_picture.GetState().GetTargetPixels().IsEmpty()
        && CopyFor(Str(146064, "Cut")) && m_selection.DeleteSelected();
}

bool CEditClipboard::CanPaste(const QMimeData* data)
{
    return data
        && (data->hasFormat(TextLayerFormat) || HasPicture(*data) || data->hasText() || !FilesOf(*data).isEmpty());
}

bool CEditClipboard::Paste()
{
    return Paste(QGuiApplication::clipboard()->mimeData());
}

bool CEditClipboard::Paste(const QMimeData* data)
{
    if (!data)
        return false;
    if (data->hasFormat(TextLayerFormat))
        if (const auto text = UnpackTextLayer(data->data(TextLayerFormat)))
            return m_layers.AddTextLayer(text);
    // Browsers give a picture's address as its text.
    if (const CDIBPtr picture = PictureOf(data, m_files.GetColorProfile()))
        return m_layers.InsertImageLayer({.image = picture, .intoSelection = true});
    if (const QStringList paths = FilesOf(*data); !paths.isEmpty()) {
        for (const QString& path : paths)
            m_files.AddImageFileAsLayer(path, -1);
        return true;
    }
    if (QString words = data->text(); !words.isEmpty()) {
        if (words.size() > CEditLayers::LongestText) {
            words.truncate(CEditLayers::LongestText - words[CEditLayers::LongestText - 1].isHighSurrogate());
            m_messages.ShowScreenMessage(
                Str(219040, "A text layer holds %L1 characters at most. The rest was left out.").arg(words.size()), 5);
        }
        return m_layers.AddTextLayerAt({}, words);
    }
    if (HasPicture(*data))
        m_messages.ShowError(Str(138000, "“%1” can't be done, and the picture is as it").arg(Str(146003, "Paste")));
    return false;
}

bool CEditClipboard::PasteAsMask()
{
    return m_masks.MaskFromImage(
        m_picture.Document().GetSelectedLayerIndex(), PictureOf(QGuiApplication::clipboard()->mimeData(), {}));
}

bool CEditClipboard::CopyLayerEffects()
{
    const CLayerEffectStack effects
        = m_picture.Document().GetLayerEffects(m_picture.Document().GetSelectedLayerIndex());
    if (effects == CLayerEffectStack())
        return false;
    m_effects = effects;
    m_messages.ShowScreenMessage(Str(26373, "Layer effects copied"), MessageSeconds);
    return true;
}

bool CEditClipboard::PasteLayerEffects()
{
    if (!m_effects || !m_layers.SetLayerEffects(m_picture.Document().GetSelectedLayerIndex(), *m_effects))
        return false;
    m_messages.ShowScreenMessage(Str(26374, "Paste layer effects"), MessageSeconds);
    return true;
}

} // namespace orv
