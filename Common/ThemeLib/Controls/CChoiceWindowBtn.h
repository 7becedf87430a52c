// CChoiceWindowBtn: a field that says which of some choices are ticked, and drops down their list.
//
// The list stays open while people tick, with the mouse or the space bar. Enter, Escape and a click beside it close
// it; the ticks stay.
#pragma once

#include "Common/ThemeLib/Controls/CChoiceButton.h"

class QMenu;

class CChoiceWindowBtn : public CChoiceButton {
public:
    CChoiceWindowBtn(); // disabled until it has a choice

    void AddChoice(const QString& text, bool isChecked = false);
    [[nodiscard]] bool GetChoiceCheck(int index) const;
    void SetChoiceCheck(int index, bool isChecked);

private:
    void NameChoices();

    QMenu* m_choices;
};
