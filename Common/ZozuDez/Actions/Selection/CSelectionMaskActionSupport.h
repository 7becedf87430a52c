// CSelectionMaskActionSupport: a mask that travels with an action, as the picture that was recorded or as the text that
// was read.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QString>

namespace orv {

class CSelectionMaskActionSupport {
public:
    CSelectionMaskActionSupport() = default;
    explicit CSelectionMaskActionSupport(CDIBPtr mask) // which nobody changes any more
        : m_mask(std::move(mask))
    {
    }
    explicit CSelectionMaskActionSupport(QString text)
        : m_text(std::move(text))
    {
    }

    [[nodiscard]] bool IsEmpty() const { return !m_mask && m_text.isEmpty(); }
    [[nodiscard]] CDIBPtr GetMask() const; // also empty for a damaged text
    [[nodiscard]] QString GetText() const;
    [[nodiscard]] bool IsBinary() const; // of black and white alone, which older versions of the text can hold

private:
    CDIBPtr m_mask;
    QString m_text;
};

} // namespace orv
