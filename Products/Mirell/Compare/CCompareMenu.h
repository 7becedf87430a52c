// CCompareMenu: the texts below a compared picture, in the middle of as many lines as they need. What differs is bold.
#pragma once

#include "Products/Mirell/Compare/ComparedTexts.h"

#include <QTextLayout>
#include <QWidget>

class CCompareMenu : public QWidget {
    Q_OBJECT

public:
    explicit CCompareMenu(QWidget* parent);

    void SetTexts(const ComparedTexts& texts, const std::vector<bool>& differ, bool withNames);
    [[nodiscard]] int heightForWidth(int width) const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    int Break(QTextLayout& layout, int width) const; // answers its height

    QString m_text;
    QList<QTextLayout::FormatRange> m_bold; // places only
};
