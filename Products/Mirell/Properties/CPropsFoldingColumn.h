// CPropsFoldingColumn: the groups of a page of the properties pane. Whoever opens one finds others closed when there is
// no room for all, unless Shift is held or the menu says otherwise.
#pragma once

#include "Common/ThemeLib/Controls/CPropsGroup.h"

class CPropsFoldingColumn : public CPropsColumn {
    Q_OBJECT
public:
    explicit CPropsFoldingColumn(const QString& page, QWidget* parent = nullptr); // its name in the settings

    void ShowGroups(const std::vector<CPropsGroup*>& groups); // those that were there are deleted

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    [[nodiscard]] bool ClosesOthers() const;
    void SetClosesOthers(bool closes) const;
    [[nodiscard]] std::vector<CPropsGroup*> FindGroups() const; // that are shown
    void SetAllOpen(bool isOpen);
    void MakeRoomFor(const CPropsGroup* group); // closes others, from below, until all is seen

    const QString m_pageName;
    std::vector<CPropsGroup*> m_shownGroups;
};
