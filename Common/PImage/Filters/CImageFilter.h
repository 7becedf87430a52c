// CImageFilter: the base of everything that makes a new picture out of a pixel buffer.
//
// Callers use Apply. A filter implements Run for the formats that it lists, whole pictures at a time, and spreads its
// rows over all cores (Private/FilterRows.h); CSolarize is the one to imitate.
// One thread at a time uses a filter object.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Filters/CFilterParams.h"

#include <map>
#include <vector>

namespace orv {

class CImageFilter {
public:
    virtual ~CImageFilter() = default;

    // The result has the source's format. Empty when stopped, without memory, and for settings that make no sense.
    [[nodiscard]] CDIBPtr Apply(const CDIBPtr& source, const CFilterParams& params);

    // Number of the filter's name among the texts.
    [[nodiscard]] virtual int GetNameID() const = 0;
    [[nodiscard]] virtual QSize GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const;
    [[nodiscard]] virtual bool SupportsFormat(PixelFormat format, const CFilterParams& params) const;

    // With caching, intermediate pictures of a source stay for its next run: for dialogs whose sliders are moved.
    void EnableCaching(bool on);
    void FreeCaches();

protected:
    // What becomes of the alpha channel when Run doesn't treat it. None: the result is a mask or a map, and keeps the
    // format that Run gave it.
    enum class AlphaMode { Copy, Filter, Opaque, None };

    explicit CImageFilter(std::vector<PixelFormat> formats, AlphaMode alphaMode = AlphaMode::Copy)
        : m_formats(std::move(formats))
        , m_alphaMode(alphaMode)
    {
    }

    // `params` are of the filter's own kind.
    [[nodiscard]] virtual CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) = 0;

    // Run gives a format with alpha a meaningful one.
    [[nodiscard]] virtual bool HandlesAlpha(const CFilterParams& params) const;
    [[nodiscard]] virtual CDIBPtr ConvertToSupportedFormat(const CDIBPtr& source, const CFilterParams& params) const;

    // The result of another filter on the source, from the cache when that was the last one of its kind.
    [[nodiscard]] CDIBPtr Intermediate(const CDIBPtr& source, CImageFilter& filter, const CFilterParams& params);

    // The same for any other picture that is made from the source and these numbers. One of each name is kept.
    [[nodiscard]] CDIBPtr Intermediate(const CDIBPtr& source, std::string_view name, const std::vector<double>& numbers,
        const std::function<CDIBPtr()>& make);

private:
    bool FilterAlphaChannel(const CDIBPtr& source, const CDIBPtr& result, const CFilterParams& params);
    void RestoreAlpha(const CDIBPtr& source, const CDIBPtr& result, const CFilterParams& params);

    struct CachedResult {
        CDIBPtr source;
        std::unique_ptr<CFilterParams> params;
        CDIBPtr result;
    };

    struct NamedResult {
        CDIBPtr source;
        std::vector<double> numbers;
        CDIBPtr result;
    };

    std::vector<PixelFormat> m_formats; // that Run takes
    AlphaMode m_alphaMode;
    bool m_isCaching = false;
    std::vector<CachedResult> m_cache;
    std::map<std::string_view, NamedResult> m_named;
};

} // namespace orv
