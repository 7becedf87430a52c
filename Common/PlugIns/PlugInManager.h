// PlugInManager: finds the modules that read and write image files.
//
// Looking up costs no disk and loads no module: what they offer is remembered from the last start. Any thread may
// call it; the plug-ins that it answers live as long as the program.
#pragma once

#include "Common/PlugIns/ID_PlugIn.h"
#include "Common/PlugIns/IE_PlugIn.h"
#include "Common/PlugIns/PlugInDescription.h"

#include <QSet>

#include <memory>
#include <vector>

namespace orv {

constexpr uint32_t FormatId(const char (&text)[5])
{
    return ORV_CODE(text[0], text[1], text[2], text[3]);
}
constexpr uint32_t FormatId(const char (&text)[4])
{
    return ORV_CODE(text[0], text[1], text[2], 0);
}
constexpr uint32_t FormatIdUnknown = 1;  // no extension, or one that no module knows
constexpr uint32_t FormatIdAttached = 2; // a pixel buffer that no file has

inline constexpr QLatin1String StandardModuleName("IDE_OrvStd.apl"), RawModuleName("ID_DCRaw.apl");

// A file in the folder of the modules, also one that is switched off or broken.
struct PlugInModule {
    QString path, fileName;
    PlugInDescription description;
};

class PlugInManager {
public:
    // One for the whole program; the first call looks at the folder PlugIns beside the program, and at the user's own.
    [[nodiscard]] static PlugInManager& GetInstance();
    [[nodiscard]] static QString GetUserFolder(); // may be missing
    explicit PlugInManager(const QStringList& folders);
    ~PlugInManager();

    [[nodiscard]] const std::vector<PlugInModule>& GetModules() const;

    // Reading
    [[nodiscard]] uint32_t GetFormatIdForPath(const QString& path) const;
    [[nodiscard]] uint32_t GetFormatIdForExtension(const QString& extension) const; // without the dot
    [[nodiscard]] ID_PlugIn* FindDecoder(uint32_t formatId, int* index = nullptr) const;
    [[nodiscard]] ID_PlugIn* FindDecoderForExtension(const QString& extension) const;
    [[nodiscard]] bool HasDecoderForPath(const QString& path) const;
    [[nodiscard]] std::vector<ID_PlugIn*> GetDecoderList() const;
    [[nodiscard]] const QSet<QString>& GetDecoderExtensions() const; // lower case
    [[nodiscard]] const QSet<QString>& GetRawExtensions() const;

    // Opens the image in the decoder that accepts its bytes, whatever their name says. `decoder` is the one to try
    // first, or null, and then the one that took it. Answers 0 or a PlugInError. A file on which a decoder
    // has crashed or hung isn't opened again until it changes or the program starts anew.
    int OpenDecoder(const DecoderInput& input, ID_PlugIn*& decoder, std::unique_ptr<CDecoderHandle>& handle) const;

    [[nodiscard]] bool HasFormat(uint32_t formatId) const;
    [[nodiscard]] QString GetFormatDescription(uint32_t formatId) const; // empty when unknown
    [[nodiscard]] int GetFormatColour(uint32_t formatId) const;          // -1 when it has none

    // For file dialogs: all pictures, then format by format.
    [[nodiscard]] QStringList BuildOpenFilter() const;

    // Writing. Encoders are found for formats whose pixels can be written; metadata can be changed in more of them.
    [[nodiscard]] const PlugInFormat* FindSaveFormat(uint32_t formatId) const;
    [[nodiscard]] IE_PlugIn* FindMetadataWriter(uint32_t formatId, int* index = nullptr) const;
    [[nodiscard]] IE_PlugIn* FindEncoder(uint32_t formatId, int* index = nullptr) const;
    [[nodiscard]] IE_PlugIn* FindEncoderForFormat(const QString& extension, int* index = nullptr) const;
    [[nodiscard]] std::vector<IE_PlugIn*> GetEncoderList() const;
    [[nodiscard]] QString GetExtensionForFormat(uint32_t formatId) const; // "jpg"; empty when nothing writes it

private:
    struct Tables;
    std::unique_ptr<Tables> m_tables;
};

// The number of the text that explains a PlugInError.
[[nodiscard]] int TextOfPlugInError(int code);

} // namespace orv
