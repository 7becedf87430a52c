// CFilterLimitsPanel: the groups below a page that say how, and where, its result is laid over the picture.
#pragma once

#include <QWidget>

#include <functional>

class CPixelTargetingControls;
class CPropsGroup;

namespace orv {

class CEditMgr;
struct FilterOptions;
struct FilterTraits;

class CFilterLimitsPanel final : public QWidget {
    Q_OBJECT

public:
    explicit CFilterLimitsPanel(CEditMgr& session);

    void SetTraits(const FilterTraits& traits);

Q_SIGNALS:
    void PaintingChanged(bool isOn);

private:
    [[nodiscard]] CPropsGroup* MakeBlending();
    [[nodiscard]] CPropsGroup* MakeSelection();
    [[nodiscard]] CPropsGroup* MakeTargeting();
    void Target(CPropsGroup& group, bool isOn);
    [[nodiscard]] QWidget* MakeSlider(const QString& caption, int standard, int FilterOptions::*member);
    void Change(const std::function<void(FilterOptions&)>& change);
    void Follow(const std::function<void(const FilterOptions&)>& show);

    CEditMgr& m_session;
    QWidget* m_pChannel = nullptr;
    CPixelTargetingControls* m_pTargeting = nullptr; // made when it is first switched on
};

} // namespace orv
