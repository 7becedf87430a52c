// IDialogFilterCB: what a page can ask of the sheet that it stands in.
#pragma once

#include "Common/ZozuDez/Session/IFilterCB.h"

#include <QSize>

#include <optional>

namespace orv {

class IDialogFilterCB {
public:
    [[nodiscard]] virtual IFilterCB& GetFilterHost() const = 0;
    virtual void UpdatePreview() = 0;                     // a value has changed
    virtual IEditTool* SelectTool(ViewToolKind kind) = 0; // null where the host has no such tool
    // Of the real picture, where the host's own pictures are reduced; else nothing.
    [[nodiscard]] virtual std::optional<QSize> GetFullSize() const { return {}; }
    virtual void RequestDone() = 0; // as the button: for a double click in a frame

protected:
    ~IDialogFilterCB() = default;
};

} // namespace orv
