// PlugInManager: finds the modules that read and write image files.
//
// Looking up costs no disk and loads no module: what they offer is remembered from the last start. Any thread may
// call it; the plug-ins that it answers live as long as the program.
#pragma once

#include "Common/PlugIns/ID_PlugIn.h"
#include "Common/PlugIns/IE_PlugIn.h"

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

class PlugInManager {
public:
    // One for the whole program; the first call looks at the folder PlugIns beside the program.
    [[nodiscard]] static PlugInManager& GetInstance();

    // Reading
    [[nodiscard]] uint32_t GetFormatIdForPath(const QString& path) const;
    [[nodiscard]] uint32_t GetFormatIdForExtension(const QString& extension) const; // without the dot
    [[nodiscard]] ID_PlugIn* FindDecoder(uint32_t formatId, int* index = nullptr) const;
    [[nodiscard]] ID_PlugIn* FindDecoderForExtension(const QString& extension) const;
    [[nodiscard]] bool HasDecoderForPath(const QString& path) const;
    [[nodiscard]] std::vector<ID_PlugIn*> GetDecoderList() const;
    [[nodiscard]] const QSet<QString>& GetDecoderExtensions() const; // lower case
    [[nodiscard]] const QSet<QString>& GetRawExtensions() const;

    // The decoder that accepts the bytes, whatever their name says, and the image open in it; null when none does.
    ID_PlugIn* OpenDecoder(
        const DecoderInput& input, ID_PlugIn* preferred, std::unique_ptr<CDecoderHandle>& handle) const;

    [[nodiscard]] bool HasFormat(uint32_t formatId) const;
    [[nodiscard]] QString GetFormatDescription(uint32_t formatId) const; // empty when unknown
    [[nodiscard]] int GetFormatColour(uint32_t formatId) const;          // -1 when it has none

    // Writing
    [[nodiscard]] IE_PlugIn* FindEncoder(uint32_t formatId, int* index = nullptr) const;
    [[nodiscard]] IE_PlugIn* FindEncoderForFormat(const QString& extension, int* index = nullptr) const;
    [[nodiscard]] std::vector<IE_PlugIn*> GetEncoderList() const;
    [[nodiscard]] QString GetExtensionForFormat(uint32_t formatId) const; // "jpg"; empty when nothing writes it

    // The sentence for a person; for codes below -999 the module's own.
    [[nodiscard]] static QString GetErrorText(int code);

private:
    PlugInManager();
    ~PlugInManager();

    struct Tables;
    std::unique_ptr<Tables> m_tables;
};

} // namespace orv
