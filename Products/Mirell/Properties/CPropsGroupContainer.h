// CPropsGroupContainer: rows of fields under the titles of their groups.
#pragma once

#include "Products/Mirell/Properties/CPropsControl.h"

#include <QKeyEvent>
#include <QScrollArea>

class CDataManager;
class CPropsGroup;
class QVBoxLayout;

class CPropsGroupContainer : public QScrollArea {
    Q_OBJECT
public:
    // `stateKey`: the settings key below the pane's own that remembers which groups are open.
    CPropsGroupContainer(const CDataManager& dataManager, QString stateKey, QWidget* parent = nullptr);

    void SetFields(const std::vector<METADATA_TAG>& tags); // builds the rows anew when they are others
    [[nodiscard]] const std::vector<METADATA_TAG>& GetFields() const { return m_tags; }

    void ShowValues(const MergedValueMap& values);
    void ShowLoading();
    void SetLocked(bool locked); // fields that lie in files
    [[nodiscard]] std::vector<FieldEdit> GetEdits() const;
    void FocusField(METADATA_TAG tag); // opens its group
    [[nodiscard]] CPropsControl* FindRow(METADATA_TAG tag) const;

Q_SIGNALS:
    void Modified();

protected:
    void keyPressEvent(QKeyEvent* event) override { event->ignore(); } // Page Up and Page Down go to other pictures

private:
    struct Group {
        CPropsGroup* widget;
        std::vector<CPropsControl*> rows;
    };

    void AddGroup(int title, bool startsOpen, const std::vector<METADATA_TAG>& tags);
    void OnRowModified(const CPropsControl& row);
    void HideEmptyRows(const MergedValueMap& values);

    const CDataManager& m_dataManager;
    const QString m_stateKey;
    std::vector<METADATA_TAG> m_tags;
    std::vector<Group> m_groups;
    QVBoxLayout* m_layout = nullptr;
    bool m_isMirroring = false;
};
