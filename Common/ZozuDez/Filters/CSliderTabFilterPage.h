// CSliderTabFilterPage: the page of a FilterDescription. It holds the values; controls and view tools only show them,
// and ask for changes:
//
//     connect(wheel, &Wheel::Changed, &page, [&] { page.Change("Hue", wheel->GetHue()); });
//     page.Follow(wheel, [&] { wheel->SetHue(page.Values()["Hue"]); });
#pragma once

#include "Common/ZozuDez/Filters/CTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"

class CPropsGroup;

namespace orv {

class CSliderTabFilterPage : public CTabFilterPage {
    Q_OBJECT

public:
    CSliderTabFilterPage(IDialogFilterCB& host, const FilterDescription& description);

    [[nodiscard]] const FilterDescription& Description() const { return m_description; }
    [[nodiscard]] const FilterValues& Values() const { return m_values; }
    [[nodiscard]] FilterValues Edited() const { return m_values; } // a copy, to change several at once
    void Change(const FilterValues& values);
    void Change(std::string_view key, FilterValues::Value value) { Change(Edited().Set(key, std::move(value))); }
    // What an automatic button has found in this picture. As long as nobody changes it, a recorded action finds it anew
    // in each: its settings have `way` as "Auto", a Stored row that is 0 for all else.
    void TakeFound(const FilterValues& found, int way = 1);
    [[nodiscard]] QSize PictureSize() const;

    // Now and after every change, of the values or of the picture, as long as `owner` lives.
    void Follow(QObject* owner, const std::function<void()>& show);
    void FollowPicture(QObject* owner, const std::function<void()>& show);

    [[nodiscard]] IEditTool* GetTool() const; // of the family View
    template<typename Tool>
    Tool* UseTool(ViewToolKind kind)
    {
        return dynamic_cast<Tool*>(Host().SelectTool(kind));
    }

    // In the place of the filter's preview, until an empty one comes.
    void ShowMeanwhile(std::function<CDIBPtr(const FilterCall&)> look);

    [[nodiscard]] FilterTraits GetTraits() const override;
    [[nodiscard]] FilterRun GetRun(bool showsClipping) const override;
    [[nodiscard]] bool HasEffect() const override { return m_description.HasEffect(m_values); }
    [[nodiscard]] std::optional<NewLayerResult> GetNewLayer() const override;
    [[nodiscard]] std::optional<FrequencySplit> GetFrequencySplit() const override;
    [[nodiscard]] QString SaveSettings() const override;
    bool LoadSettings(const QString& text) override;
    void ResetToDefaults() override { Change(Defaults()); }
    [[nodiscard]] std::vector<std::pair<QString, QString>> EnumDefaultPresets() const override;
    void PrepareApply() override { ShowMeanwhile({}); }
    bool ForgetWork() override;
    void OnPageShown() override;
    void OnPageHidden() override;
    void OnSourceChanged() override;

Q_SIGNALS:
    void ValuesChanged();
    void PictureChanged();

private:
    [[nodiscard]] FilterValues Defaults() const;
    [[nodiscard]] FilterValues WithWork(FilterValues values) const; // that was done to this picture
    [[nodiscard]] std::optional<FilterValues> WithoutWork() const;  // nothing for a page that knows none
    [[nodiscard]] QString WriteAll() const;
    [[nodiscard]] CPropsGroup* MakeGroup(const QString& title, std::span<const FilterRow> rows);

    const FilterDescription& m_description;
    FilterValues m_values, m_found;
    int m_foundWay = 0; // nothing was found yet
    std::function<CDIBPtr(const FilterCall&)> m_meanwhile;
    mutable QString m_settingsText;                                           // null until it is asked for
    const std::shared_ptr<std::any> m_pMemory = std::make_shared<std::any>(); // the worker's
    bool m_isShown = false;
};

// A control behind its caption, in the columns of the sliders.
[[nodiscard]] QWidget* CaptionedRow(const QString& caption, QWidget* control);

} // namespace orv
