// CMsShellOptions: which kinds of documents the program shows by itself. The others open in programs of their own.
#pragma once

#include "Common/Settings/COptionsTemplate.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QStringView>

#include <array>

namespace orv {

struct MsShellFileType {
    int name;
    int bit;
    QStringView extensions; // each between dots
};

class CMsShellOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<int> fileTypeFlags{this, "MsShellFileTypeFlags", 63}; // a bit for each kind

    static constexpr std::array FileTypes{
        MsShellFileType{TextId(32638, "Word-processor documents"), 0x1, u".docx.doc."},
        MsShellFileType{TextId(32639, "Spreadsheets"), 0x2, u".xls.xlsb.xlsx."},
        MsShellFileType{TextId(32640, "Presentations"), 0x4, u".pps.ppsx.ppt.pptx."},
        MsShellFileType{TextId(32641, "XPS documents"), 0x8, u".xps."},
        MsShellFileType{TextId(32642, "RTF documents"), 0x10, u".rtf."},
        MsShellFileType{TextId(32643, "PDF documents"), 0x20, u".pdf."},
    };

    // Also true for what isn't a document.
    [[nodiscard]] bool IsFileTypeEnabled(const QString& extension) const
    {
        const QString wanted = u'.' + extension.toLower() + u'.';
        for (const MsShellFileType& type : FileTypes)
            if (type.extensions.contains(wanted))
                return fileTypeFlags & type.bit;
        return true;
    }
};

} // namespace orv
