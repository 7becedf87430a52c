// CActionPicture: a picture that travels with an action, as it was recorded or as the file that was read.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/ZozuDez/Actions/CActionFileResources.h"

namespace orv {

class CActionPicture {
public:
    CActionPicture() = default;
    explicit CActionPicture(CDIBPtr pixels);                           // which nobody changes any more
    [[nodiscard]] static CActionPicture FromFile(const QString& path); // keeps the file as it is

    [[nodiscard]] bool IsEmpty() const { return !m_pixels && !m_file; }
    // Decoded each time: a script may hold many. Empty for a damaged file.
    [[nodiscard]] CDIBPtr GetPixels() const;

    // As "3_NewLayer.tif". False for no picture.
    [[nodiscard]] bool Save(CActionFileResources& files, int stepIndex, const QString& name) const;
    [[nodiscard]] bool Load(const CActionFileResources& files, int stepIndex, const QString& name);

private:
    CDIBPtr m_pixels;
    CActionFileResources::File m_file;
    QString m_extension; // with its dot
};

} // namespace orv
