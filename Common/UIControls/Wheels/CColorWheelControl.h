// CColorWheelControl: a colour wheel above its strip of ranges. The wheel shows and changes the active range.
//
// A panel adds sliders for what is done to that range: on ActiveChanged it reads GetActive(), and when a slider moves
// it calls SetActive(). For the picture it asks Store().
#pragma once

#include "Common/UIControls/Wheels/CColorWheel.h"
#include "Common/UIControls/Wheels/CColorWheelSelection.h"

class CColorWheelControl : public QWidget {
    Q_OBJECT

public:
    using Entry = CColorWheelSelection::Entry;

    explicit CColorWheelControl(QWidget* parent = nullptr);

    [[nodiscard]] CColorWheel* Wheel() const { return m_wheel; }
    [[nodiscard]] CColorWheelSelection* Strip() const { return m_strip; }

    // Without news. Loading what Store() gives changes nothing: the active range stays, and those that are off.
    void Load(const std::vector<Entry>& entries);
    void SetActive(const Entry& entry);
    [[nodiscard]] std::vector<Entry> Store() const { return m_strip->GetUsedEntries(); }
    [[nodiscard]] const Entry& GetActive() const { return m_strip->GetEntry(m_strip->GetActiveIndex()); }

Q_SIGNALS:
    void ActiveChanged();
    void Changed(); // Store() gives something else
    void EditEnded();

private:
    void ShowActive();

    CColorWheel* m_wheel;
    CColorWheelSelection* m_strip;
};
