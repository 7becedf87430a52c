// The small dialogs around selections.
#pragma once

#include "Common/PImage/Filters/Colour/CChannelMap.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

class QButtonGroup;
class QComboBox;
class QListWidget;

namespace orv {

// One of the saved selections is chosen.
class CLoadSelectionDlg final : public CMirellDialog {
public:
    CLoadSelectionDlg(QWidget* owner, const QStringList& names);
    [[nodiscard]] QString GetName() const;

private:
    QListWidget* m_pList;
};

// Saved selections are struck off the list; the caller deletes them.
class CManageSelectionsDlg final : public CMirellDialog {
public:
    CManageSelectionsDlg(QWidget* owner, const QStringList& names);
    [[nodiscard]] const QStringList& GetRemoved() const { return m_removed; }

private:
    QStringList m_removed;
};

// One quality of the colours as a mask, and what shall become of it.
class CChannelSelectionDlg final : public CMirellDialog {
public:
    enum class Target { Selection = 0, LayerMask = 1, Basket = 2 };

    CChannelSelectionDlg(QWidget* owner, const CDIBPtr& preview);
    [[nodiscard]] ChannelMode GetChannel() const;
    [[nodiscard]] Target GetTarget() const;

private:
    QComboBox* m_pChannel;
    QButtonGroup* m_pTarget;
};

[[nodiscard]] CDIBPtr MakeChannelMask(const CDIBPtr& image, ChannelMode channel, const Progress& progress = {});

// How the view shows the selection or a layer's mask. It is seen at once; cancelling takes it back.
class CSelectionPopupDlg final : public CMirellDialog {
public:
    CSelectionPopupDlg(QWidget* owner, CEditDIBView& view, MaskOverlayKind kind);
};

} // namespace orv
