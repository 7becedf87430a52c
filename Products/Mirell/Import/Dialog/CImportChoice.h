// CImportChoice: which of a source's items are going to be imported.
#pragma once

#include "Products/Mirell/Devices/IImportController.h"

#include <QObject>

class CImportChoice : public QObject {
    Q_OBJECT

public:
    explicit CImportChoice(std::vector<ImportItem> items); // the new ones are chosen

    [[nodiscard]] const std::vector<ImportItem>& GetItems() const { return m_items; }
    [[nodiscard]] int GetCount() const { return int(m_items.size()); }
    [[nodiscard]] bool IsChosen(int item) const { return m_isChosen[size_t(item)]; }
    [[nodiscard]] int GetChosenCount() const { return m_chosenCount; }
    [[nodiscard]] uint64_t GetChosenBytes() const { return m_chosenBytes; }
    [[nodiscard]] std::vector<ImportItem> GetChosen() const;

    void Choose(const std::vector<int>& items, bool isChosen);
    enum class Which { New, All, None };
    void Choose(Which which);
    [[nodiscard]] std::optional<Which> GetWhich() const; // nothing: the person made a choice of their own

Q_SIGNALS:
    void Changed();

private:
    [[nodiscard]] bool Belongs(size_t item, Which which) const;
    void Set(size_t item, bool isChosen);

    const std::vector<ImportItem> m_items;
    std::vector<bool> m_isChosen;
    int m_chosenCount = 0;
    uint64_t m_chosenBytes = 0;
};
