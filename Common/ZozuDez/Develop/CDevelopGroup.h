// CDevelopGroup: one group of Develop's panel. A function of Groups/ fills it with controls, a line for each:
//
//     group.AddSlider({Str(…), DEVELOP_FIELD(SkinTune.Glow)});
//
// Controls hold no state of their own: they change the session's settings, and are shown anew from them. A change
// switches the group on.
#pragma once

#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/ZozuDez/Develop/CDevelopPreview.h"
#include "Common/ZozuDez/Develop/DevelopGroupTable.h"

class CMirellSpinControlAndSlider;
class QComboBox;

// The way to one value of the settings, for reading and for writing.
#define DEVELOP_FIELD(path) ([=](auto& params) -> auto& { return params.path; })

namespace orv {

struct DragToolEvent;

struct DevelopNumber {
    std::function<double(const CDevelopParams&)> get;
    std::function<void(CDevelopParams&, double)> set;

    DevelopNumber(decltype(get) get, decltype(set) set)
        : get(std::move(get))
        , set(std::move(set))
    {
    }

    // `unit` is what the field holds for each 1 that people see.
    template<std::invocable<CDevelopParams&> Field>
    DevelopNumber(Field field, double unit = 1)
        : get([=](const CDevelopParams& params) { return double(field(params)) / unit; })
        , set([=](CDevelopParams& params, double shown) {
            using Value = std::remove_reference_t<decltype(field(params))>;
            if constexpr (std::is_floating_point_v<Value>)
                field(params) = Value(shown * unit);
            else
                field(params) = Value(std::lround(shown * unit));
        })
    {
    }
};

using DevelopCondition = std::function<bool(const CDevelopParams&)>;

struct DevelopSlider {
    QString caption;
    DevelopNumber number;
    double least = 0, greatest = 100;
    DevelopCondition isEnabled = {};
    TrackGradient track = TrackGradient::None;
    int decimals = 0;
    DevelopRenderSettings::DetailView withAlt = {}; // what is shown while Alt is held
    QString stepName = {};                          // where the caption doesn't tell enough
};

class CDevelopGroup final : public CPropsGroup {
    Q_OBJECT

public:
    using Edit = std::function<void(CDevelopParams&)>;

    CDevelopGroup(const DevelopGroupInfo& info, CDevelopPreview& preview);

    [[nodiscard]] CDevelopPreview& Preview() const { return m_preview; }
    [[nodiscard]] CDevelopSession& Session() const { return m_preview.Session(); }
    [[nodiscard]] const CDevelopParams& Params() const { return Session().GetParams(); }
    void Unfold(bool open); // as a person would
    void Switch();          // off or on, too
    [[nodiscard]] bool IsFetched() const { return m_isFetched; }
    void Fetch(bool isWanted); // listed and open whatever the settings, with its first tool in use

    void Change(const Edit& edit);
    void Commit(const QString& what, CDevelopSession::Merge merge = {});
    void Change(const Edit& edit, const QString& what); // both

    // Whenever the settings change while the group is open.
    void Show(std::function<void(const CDevelopParams&)> show);
    void ShowIf(QWidget* widget, DevelopCondition condition);
    void EnableIf(QWidget* widget, DevelopCondition condition);
    void Refresh(); // for what isn't in the settings, such as the chosen channel

    // What is added from now on goes into a part that is seen only on that condition; without one, below all parts.
    void BeginPart(DevelopCondition condition = {});
    void Add(QWidget* widget);
    QWidget* AddRow(
        const QString& caption, std::initializer_list<QWidget*> widgets); // null stretches, or else the first
    CMirellSpinControlAndSlider* AddSlider(const DevelopSlider& slider);
    void AddSliders(std::initializer_list<DevelopSlider> sliders);

    // These are placed by the caller.
    [[nodiscard]] CMirellSpinControlAndSlider* MakeSlider(const DevelopSlider& slider, bool isUpright = false);
    QComboBox* Bind(QComboBox* choice, const QString& name, const DevelopNumber& index);
    [[nodiscard]] QWidget* MakeCheck(const QString& text, const DevelopNumber& flag);
    [[nodiscard]] QWidget* MakeButton(const QString& text, std::function<void()> clicked);
    // While it is down, the view has the tool that it makes.
    using ToolMaker = std::function<std::unique_ptr<CEditViewTool>()>;
    [[nodiscard]] QToolButton* MakeToolButton(
        const QString& icon, const QString& tip, ToolMaker make, const QString& text = {});
    [[nodiscard]] QToolButton* MakeDragButton(const QString& tip, std::function<void(const DragToolEvent&)> heard);

Q_SIGNALS:
    void ToolToggled(bool isInUse); // the first

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void OnChanged();
    void ShowState();

    const DevelopGroupInfo& m_info;
    CDevelopPreview& m_preview;
    QToolButton *m_pReset = nullptr, *m_pSwitch = nullptr, *m_pFirstTool = nullptr;
    QVBoxLayout* m_pPart;
    std::vector<std::function<void(const CDevelopParams&)>> m_shows;
    bool m_isFetched = false;
    bool m_isFilled = false; // not before it is first seen open
};

[[nodiscard]] QComboBox* MakeChoice(const QStringList& items = {});
void OfferItem(QComboBox& choice, int index, bool isOffered); // else it isn't seen, and the keys pass over it

} // namespace orv
