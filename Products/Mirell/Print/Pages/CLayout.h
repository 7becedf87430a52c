// CLayout: places for pictures on a sheet, in tenths of a millimetre. Those of the program are a table.
#pragma once

#include <QRect>
#include <QString>

#include <vector>

struct CLayout {
    enum Id { WholePicture = 1, FilledPage = 2, IndexPrint = 3 };

    int id = 0;                           // as settings keep it
    QSize extent = {};                    // of the upright arrangement; empty: what the printer can reach
    bool fits = false;                    // the whole picture is seen; else it fills its place
    bool turns = true;                    // a picture that lies the other way
    std::vector<QRect> upright, sideways; // the places on paper that stands, and on paper that lies

    [[nodiscard]] bool CoversPage() const { return extent.isEmpty(); }
};

[[nodiscard]] const CLayout* FindLayout(int id); // null: there is none

// A line of the list to choose from.
struct LayoutLine {
    int layout = 0;          // 0: a heading
    QString name, note = {}; // as people of this country measure
};
[[nodiscard]] std::vector<LayoutLine> ListLayouts(QSize paper, bool isMetric); // that fit on it
