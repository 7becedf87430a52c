// CFilterCaptionBar: what narrows the list stands above it, and can be taken away piece by piece. Hidden when nothing
// does.
#pragma once

#include "Products/Mirell/ViewFilter/FilterCaptions.h"

#include <QWidget>

class CChipList;
class IBrowser;

class CFilterCaptionBar : public QWidget {
    Q_OBJECT

public:
    CFilterCaptionBar(IBrowser& browser, QWidget* parent);
    void SetText(const QString& text); // of the list's own filter; empty without one

Q_SIGNALS:
    void CloseClicked(); // the list's own filter is to go

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void ShowChips();
    void Remove(int index);
    void ShowAll();

    IBrowser& m_browser;
    QString m_text;
    std::vector<FilterPart> m_parts;
    CChipList* m_chips;
};
