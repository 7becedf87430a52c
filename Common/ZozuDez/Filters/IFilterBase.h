// IFilterBase: an open sheet of filter pages, as its dialog or the batch wizard drives it.
#pragma once

#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"

namespace orv {

class CTabFilterPage;

class IFilterBase : public IEditFilter {
public:
    [[nodiscard]] virtual CTabFilterPage& GetCurrentPage() const = 0;
    [[nodiscard]] virtual QString GetSettingsText() const = 0;
    virtual bool LoadSettings(const QString& text) = 0; // empty: the defaults. False, and no change, when it is damaged
};

} // namespace orv
