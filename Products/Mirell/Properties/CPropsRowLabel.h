// CPropsRowLabel: the name before a value. All names stand in one column, whose right edge can be dragged; a double
// click there brings the usual width back.
#pragma once

#include <QLabel>

class CPropsRowLabel : public QLabel {
    Q_OBJECT
public:
    explicit CPropsRowLabel(const QString& name);

protected:
    void changeEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    [[nodiscard]] bool IsOnEdge(const QMouseEvent& event) const;
    void FitWidth();

    bool m_isDragging = false;
};

// The column's width: one for all windows, kept in the settings.
class CPropsLabelColumn : public QObject {
    Q_OBJECT
public:
    static CPropsLabelColumn& Get();

    [[nodiscard]] int GetWidth() const;
    void SetWidth(int width); // 0: the usual one
    void Store() const;

Q_SIGNALS:
    void Changed();

private:
    CPropsLabelColumn();

    int m_width; // 0: the usual one
};
