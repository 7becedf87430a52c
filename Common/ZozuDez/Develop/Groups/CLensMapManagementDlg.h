// CLensMapManagementDlg: the lens profiles that the person has chosen for cameras and lenses, to be switched and
// removed. It changes nothing itself.
#pragma once

#include "Common/PImage/Develop/Lenses/CXMLLensMappingSettings.h"
#include "Common/ThemeLib/CMirellDialog.h"

class QTreeWidget;

namespace orv {

class CLensMapManagementDlg final : public CMirellDialog {
    Q_OBJECT
public:
    CLensMapManagementDlg(QWidget* owner, std::vector<LensProfileMapping> mappings);

    [[nodiscard]] std::vector<LensProfileMapping> GetChanged() const;
    [[nodiscard]] std::vector<LensProfileMapping> GetRemoved() const;

private:
    void RemoveCurrent();
    [[nodiscard]] QTreeWidgetItem* FindItem(size_t index) const; // null: removed

    const std::vector<LensProfileMapping> m_mappings;
    QTreeWidget* m_list;
};

} // namespace orv
