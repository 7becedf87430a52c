// CPropsGroup: a title that opens and closes what stands below it.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"

class QVBoxLayout;

class CPropsGroupTitle : public CThemedControl {
    Q_OBJECT
public:
    explicit CPropsGroupTitle(const QString& title, QWidget* parent = nullptr);

    void SetOpen(bool open);
    [[nodiscard]] QSize sizeHint() const override;

Q_SIGNALS:
    void Toggled();

protected:
    void PaintControl(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QString m_title;
    bool m_isOpen = true;
};

class CPropsGroup : public QWidget {
    Q_OBJECT
public:
    explicit CPropsGroup(const QString& title, QWidget* parent = nullptr);

    [[nodiscard]] const QString& GetTitle() const { return m_title; }
    [[nodiscard]] QVBoxLayout* Body() const { return m_body; }
    [[nodiscard]] bool IsOpen() const { return m_isOpen; }
    void SetOpen(bool open);

Q_SIGNALS:
    void OpenChanged(bool open); // by a person

private:
    QString m_title;
    CPropsGroupTitle* m_head;
    QWidget* m_content;
    QVBoxLayout* m_body;
    bool m_isOpen = true;
};
