// CColorWheelSelection: the strip of colour ranges under a wheel. Each has a chip in its colour and a box that says
// whether it is used; one of them is active. There is always at least one.
#pragma once

#include "Common/PImage/Colour/CAdvancedColorProcessorParams.h"

#include <QWidget>

class QAbstractButton;
class QCheckBox;
class QGridLayout;

class CColorWheelSelection : public QWidget {
    Q_OBJECT

public:
    using Entry = orv::ColorWheelSelection;
    static constexpr int MaxCount = 8; // that people can add

    explicit CColorWheelSelection(QWidget* parent = nullptr);

    // Without news.
    void Load(const std::vector<Entry>& entries); // all are used, the first is active; none: the default one
    void SetEntry(int index, const Entry& entry);

    [[nodiscard]] std::vector<Entry> GetUsedEntries() const;
    [[nodiscard]] const Entry& GetEntry(int index) const { return m_ranges.at(size_t(index)).entry; }
    [[nodiscard]] int GetCount() const { return static_cast<int>(m_ranges.size()); }
    [[nodiscard]] int GetActiveIndex() const { return m_active; }
    [[nodiscard]] int GetActivePosition() const; // among the used ones; -1 when it isn't one of them

    // In the person's name.
    void Add();
    void RemoveActive();

Q_SIGNALS:
    void ActiveChanged();
    void UsedChanged(); // one was added, removed or switched

private:
    class Chip;
    struct Range {
        Entry entry;
        QCheckBox* box;
        Chip* chip;
    };
    void Append(const Entry& entry);
    void Arrange(int active);

    std::vector<Range> m_ranges;
    int m_active = 0;
    QGridLayout* m_grid;
    QAbstractButton *m_add, *m_remove;
};
