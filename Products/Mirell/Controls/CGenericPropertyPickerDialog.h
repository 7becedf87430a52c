// CGenericPropertyPickerDialog: people choose metadata fields and their order: for the lines under thumbnails, say.
//
// What is ticked in the tree stands in a list beside it.
#pragma once

#include "Products/Mirell/Controls/CMultiplePropertyPickerDialog.h"

#include <map>

class QListWidget;
class CMirellIntegerEdit;
class QToolButton;
class QVBoxLayout;

class CGenericPropertyPickerDialog : public CMultiplePropertyPickerDialog {
    Q_OBJECT

public:
    using Fields = std::vector<METADATA_TAG>;
    // Fields that aren't offered are dropped. With `usual` there is a button that brings these back.
    CGenericPropertyPickerDialog(QWidget* owner, const QString& title, const Offers& offers, const Fields& current,
        const std::optional<Fields>& usual = {});

    [[nodiscard]] Fields GetOrderedFields() const;

    // Has people say, too, how many lines a field takes at most; one, if `counts` doesn't have it.
    using LineCounts = std::map<METADATA_TAG, int>;
    void AskForLineCounts(const LineCounts& counts);
    [[nodiscard]] int GetLineCount(METADATA_TAG field) const;

private:
    void Show(const Fields& fields);
    void OnFieldsChanged() override;
    void Insert(METADATA_TAG field);
    [[nodiscard]] int GetSingleRow() const; // -1 unless exactly one is selected
    void Move(int by);
    void RemoveSelected();
    void UpdateButtons();

    QListWidget* m_chosen;
    QVBoxLayout* m_column;
    CMirellIntegerEdit* m_lines = nullptr;
    LineCounts m_lineCounts;
    QToolButton *m_up, *m_down, *m_remove;
};
