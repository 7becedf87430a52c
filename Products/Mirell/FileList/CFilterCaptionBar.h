// CFilterCaptionBar: says which files the list shows, and shows all again.
#pragma once

#include <QWidget>

class QLabel;

class CFilterCaptionBar : public QWidget {
    Q_OBJECT

public:
    explicit CFilterCaptionBar(QWidget* parent);
    void SetText(const QString& text);

Q_SIGNALS:
    void CloseClicked();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QLabel* m_text;
};
