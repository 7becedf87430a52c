// CTabFilterPage: the controls of one filter. Nearly all pages are a CSliderTabFilterPage, made from a description.
#pragma once

#include "Common/ZozuDez/Filters/FilterPageInfo.h"
#include "Common/ZozuDez/Filters/IDialogFilterCB.h"

#include <QWidget>

namespace orv {

class CTabFilterPage : public QWidget {
public:
    CTabFilterPage(IDialogFilterCB& host, FilterPageInfo info)
        : m_host(host)
        , m_info(std::move(info))
    {
    }

    [[nodiscard]] const FilterPageInfo& GetPageInfo() const { return m_info; }
    [[nodiscard]] IDialogFilterCB& Host() const { return m_host; }
    [[nodiscard]] IFilterPictures& Pictures() const { return m_host.GetFilterHost().FilterPictures(); }

    [[nodiscard]] virtual FilterTraits GetTraits() const { return m_info.traits; }
    [[nodiscard]] virtual FilterRun GetRun(bool showsClipping) const = 0;
    [[nodiscard]] virtual bool HasEffect() const { return true; }
    [[nodiscard]] virtual std::optional<NewLayerResult> GetNewLayer() const { return {}; }
    [[nodiscard]] virtual std::optional<FrequencySplit> GetFrequencySplit() const { return {}; }

    [[nodiscard]] virtual QString SaveSettings() const { return {}; }
    virtual bool LoadSettings(const QString& /*text*/) { return false; }
    virtual void ResetToDefaults() { }
    // Names and settings texts.
    [[nodiscard]] virtual std::vector<std::pair<QString, QString>> EnumDefaultPresets() const { return {}; }

    virtual void PrepareApply() { }
    // It was applied and stays open. True: it is a brush, which stays as it was set.
    virtual bool ForgetWork() { return false; }
    virtual void OnPageShown() { }  // the time to take a view tool
    virtual void OnPageHidden() { } // for good when its sheet closes: it mustn't call the host afterwards
    virtual void OnSourceChanged() { }

private:
    IDialogFilterCB& m_host;
    const FilterPageInfo m_info;
};

} // namespace orv
