#include "Common/RImage/SaveImageAs.h"

#include "Common/LayerEngine/DocumentState.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/Convert.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/RImage/EncoderOptions.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/Private/WriteSavedPages.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

ISaveDialogs* s_dialogs = nullptr;

const QString s_formatForRaw = u"LastUsedSaveFormatForRAW"_s;

class SaveAsOperation {
public:
    explicit SaveAsOperation(SaveAsParams& params)
        : m_params(params)
        , m_dialogs(params.mode == SaveAsMode::Silent ? nullptr : s_dialogs)
    {
    }

    int Run()
    {
        if (const int result = Work([this](const auto&) { return OpenSource(); }))
            return Fail(
                result, m_source ? Str(123416, "“%1” wasn't saved.").arg(Name(m_source->GetSourceName())) : QString());
        if (!ChooseTarget() || !CheckLoss())
            return PlugInCancelled;
        if (m_params.options.isEmpty())
            m_params.options = LoadEncoderOptions(m_params.optionsKey, m_params.optionsPrefix, m_params.targetFormat);
        const auto write = [this](const ISaveDialogs::Report& report) {
            const auto pages = [&] { return WritePages(report); };
            return m_params.aroundWriting ? m_params.aroundWriting(pages) : pages();
        };
        if (const int result = Work(write))
            return Fail(result, Str(123416, "“%1” wasn't saved.").arg(Name(m_params.targetPath)));
        if (m_isRaw && !m_params.optionsKey.isEmpty() && m_params.targetFormat != FormatId("DNG"))
            RegKey(RegRoot::User, m_params.optionsKey).SetDWORD(s_formatForRaw, m_params.targetFormat);
        return PlugInOk;
    }

private:
    static QString Name(const QString& path) { return ToDisplayName(GetFileNamePart(path)); }

    [[nodiscard]] bool HasOwnPixels() const { return m_params.pixels || m_params.document; }

    [[nodiscard]] bool CanSaveAs(uint32_t code) const
    {
        const PlugInFormat* format = PlugInManager::GetInstance().FindSaveFormat(code);
        if (code == FormatId("DNG"))
            return m_params.offersDng;
        return format && (m_params.document || !(format->flags & ORV_F_LAYERS));
    }

    // Whatever waits for a disk or a decoder goes through here.
    int Work(const std::function<int(const ISaveDialogs::Report&)>& work)
    {
        int result = PlugInCancelled; // stays when the work throws, which the window then tells
        const auto run = [&](const ISaveDialogs::Report& show) {
            result = work([&](const QString& text, int done, int total) {
                return (!m_params.progress || m_params.progress(done, total)) && (!show || show(text, done, total));
            });
        };
        const QString& path = m_params.targetPath.isEmpty() ? m_params.sourcePath : m_params.targetPath;
        m_dialogs ? m_dialogs->RunWithProgress(m_params.owner, Str(3415, "Saving %1").arg(Name(path)), run) : run({});
        return result;
    }

    int Fail(int error, const QString& what)
    {
        if (!m_dialogs || !m_params.showErrors || error == PlugInCancelled)
            return error;
        const int why = !m_source && !HasOwnPixels() ? TextId(3411, "There is nothing to save.")
            : m_isReadOnly                           ? TextId(3418, "The file is read-only.")
            : m_isProtected                          ? TextId(3426, "The original file can't be replaced here.")
            : error == PlugInDamaged                 ? TextId(123417, "The picture is damaged, and a part of it")
                                                     : TextOfPlugInError(error);
        m_dialogs->ShowFailure(m_params.owner, what.isEmpty() ? Str(why) : what + u' ' + Str(why));
        return error;
    }

    int OpenPage()
    {
        if (m_params.sourceImage && m_params.sourceImage->HasSource())
            m_source = m_params.sourceImage->OpenAgain();
        else if (m_params.sourceImage && !m_params.pixels)
            m_params.pixels = m_params.sourceImage->GetDisplayDIB();
        else if (!m_params.sourcePath.isEmpty())
            m_source = OpenImageShared(m_params.sourcePath);
        if (m_source && m_source->SetCurrentPage(m_params.page) != PlugInOk) {
            if (!HasOwnPixels())
                return m_source->CanOpen() ? int(PlugInNoPage) : m_source->GetLastError();
            m_source.reset(); // the file is gone, but what is on the screen can be saved
        }
        return !m_source && !HasOwnPixels() ? int(PlugInWrongArgument) : int(PlugInOk);
    }

    int OpenSource()
    {
        if (const int result = OpenPage())
            return result;
        m_isRaw = m_source && m_source->IsRAW();
        m_params.offersDng = m_isRaw && m_source->GetFormatID() != FormatId("DNG") && !HasOwnPixels()
            && !(m_source->GetPageInfoFlags() & ORV_P_PREVIEW_ONLY) && m_params.crop.isEmpty()
            && m_params.turnDegrees % 360 == 0;
        m_hasAudio = (m_source && m_source->HasAudio())
            || (m_params.metadata && m_params.metadata->HasKind(MetadataKind::Audio));
        if (const QByteArray profile = ProfileOfSavedPage(m_params, m_source.get()); !profile.isEmpty())
            if (m_profileName = DescribeColorProfile(profile); m_profileName.isEmpty())
                m_profileName = Str(123418, "without a name");
        // Nobody would see that another format takes its place, nor over which file.
        if (m_params.mode == SaveAsMode::Silent && m_params.targetFormat != 0 && !CanSaveAs(m_params.targetFormat))
            return PlugInNoFormat;
        ProposeTarget();
        // The first question loads the encoder's libraries: here, where no window waits for it.
        (void)LoadEncoderOptions({}, {}, m_params.targetFormat);
        return PlugInOk;
    }

    void ProposeTarget()
    {
        const PlugInManager& plugIns = PlugInManager::GetInstance();
        QString& path = m_params.targetPath;
        uint32_t& format = m_params.targetFormat;
        if (!CanSaveAs(format))
            format = plugIns.GetFormatIdForPath(path);
        if (!CanSaveAs(format) && m_source)
            format = m_source->GetFormatID();
        if (!CanSaveAs(format)) {
            m_mustAsk = true;
            format
                = m_isRaw ? RegKey(RegRoot::User, m_params.optionsKey).GetDWORD(s_formatForRaw, FormatId("TIFF")) : 0;
        }
        if (!CanSaveAs(format))
            format = FormatId("JPG");

        const bool isMereName = !path.isEmpty() && !path.startsWith(u'/'); // nobody has chosen a file
        if (path.isEmpty())
            path = m_source ? m_source->GetSourceName() : m_params.sourcePath;
        if (!path.startsWith(u'/') && !(m_params.initialFolder.isEmpty() && m_params.sourcePath.isEmpty()))
            path = PathCombine(
                m_params.initialFolder.isEmpty() ? GetParentPath(m_params.sourcePath) : m_params.initialFolder, path);
        if (plugIns.GetFormatIdForPath(path) != format && !GetFileNamePart(path).isEmpty()) {
            const QString extension = format == FormatId("DNG") ? u"dng"_s : plugIns.GetExtensionForFormat(format);
            // The dots of "Day 1.5" are no extension.
            path = plugIns.HasDecoderForPath(path) ? ReplaceFileExtension(path, extension)
                                                   : AppendExtension(path, extension);
            m_mustAsk = m_mustAsk || FileExists(path); // nobody has named this file
        }
        // Some cameras call their files “.tif”.
        m_params.protectSource |= m_isRaw;
        m_mustAsk |= m_isRaw && m_dialogs && IsSameFile(m_params.sourcePath, path);
        // A name that is taken, or sure to be refused, is no proposal.
        if (Asks() && (isMereName || (m_params.protectSource && IsSameFile(m_params.sourcePath, path))))
            path = MakeUniqueFileName(path);
    }

    [[nodiscard]] bool Asks() const { return m_dialogs && (m_params.mode == SaveAsMode::Ask || m_mustAsk); }

    bool ChooseTarget() { return !Asks() || m_dialogs->ChooseTarget(m_params, m_profileName); }

    bool LosesTransparency(const DocumentState& document)
    {
        bool loses = false;
        (void)Work([&](const auto&) {
            const auto isErased = [](const CEMLayer& layer) {
                const CDIBPtr pixels
                    = layer.IsImageLayer() && layer.GetProperties().visible ? layer.GetImage() : CDIBPtr();
                return pixels && pixels->HasAlpha() && !IP_IsOpaque(pixels);
            };
            const IE_PlugIn* encoder = PlugInManager::GetInstance().FindEncoder(m_params.targetFormat);
            loses = encoder && std::ranges::any_of(document.layers, isErased)
                && std::ranges::none_of(encoder->GetValidPixelFormats(m_params.targetFormat, m_params.options),
                    [](int pixels) { return pixels == FormatBGRA32 || pixels == FormatRGBA64; });
            return int(PlugInOk);
        });
        return loses;
    }

    bool CheckLoss()
    {
        const PlugInFormat* format = PlugInManager::GetInstance().FindSaveFormat(m_params.targetFormat);
        if (!format || !m_dialogs || !m_params.warnOfLosses)
            return true;
        const auto agrees = [&](bool has, uint32_t kind, int question) {
            return !has || format->blobs & 1U << kind || m_dialogs->ConfirmLoss(m_params.owner, Str(question));
        };
        const DocumentState* document = m_params.document.get();
        const bool losesLayers = document && !(format->flags & ORV_F_LAYERS)
            && (document->GetLayerCount() > 1 || !document->IsEquivalentToSelectedImage());
        if (losesLayers && !m_dialogs->ConfirmLoss(m_params.owner, Str(3428, "This file format can't store layers.")))
            return false;
        if (document && !losesLayers && !m_params.turnsWhite && LosesTransparency(*document)
            && !(m_params.turnsWhite = m_dialogs->ConfirmLoss(
                     m_params.owner, Str(222451, "This file format can't store transparency. Save the erased parts"))))
            return false;
        return agrees(m_hasAudio, ORV_BLOB_AUDIO, TextId(3414, "This file format can't store the audio note"))
            && agrees(
                !m_profileName.isEmpty(), ORV_BLOB_ICC, TextId(3420, "This file format can't store the picture's"));
    }

    int WritePages(const ISaveDialogs::Report& report)
    {
        // What was said about the picture since it was opened comes along, whatever its name is now.
        if (m_params.aroundWriting && m_source && !m_params.sourceImage)
            if (const int result = OpenPage())
                return result;
        m_isReadOnly = IsReadOnly(m_params.targetPath);
        m_isProtected = m_params.protectSource && IsSameFile(m_params.sourcePath, m_params.targetPath);
        return m_isReadOnly || m_isProtected ? int(PlugInCantWrite) : WriteSavedPages(m_params, m_source.get(), report);
    }

    SaveAsParams& m_params;
    ISaveDialogs* m_dialogs;
    std::shared_ptr<Image> m_source; // our own: the caller's may be in use
    QString m_profileName;
    bool m_isRaw = false, m_hasAudio = false, m_mustAsk = false;
    bool m_isReadOnly = false, m_isProtected = false;
};

} // namespace

void SetSaveDialogs(ISaveDialogs* dialogs)
{
    s_dialogs = dialogs;
}

ISaveDialogs* GetSaveDialogs()
{
    return s_dialogs;
}

bool SaveImageAs(SaveAsParams& params)
{
    params.error = SaveAsOperation(params).Run();
    return params.error == PlugInOk;
}

} // namespace orv
