// CPropsGroup: a title that opens and closes what stands below it. CPropsColumn: groups below each other.
//
// Facts stand in compact groups. A long panel of settings is made of those in the style Panel, which have tools at the
// right of their title, and a dot when something in them was changed.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"

#include <QKeyEvent>
#include <QScrollArea>

#include <vector>

class QHBoxLayout;
class QToolButton;
class QVBoxLayout;

class CPropsGroupTitle : public CThemedControl {
    Q_OBJECT
public:
    explicit CPropsGroupTitle(const QString& title, QWidget* parent = nullptr);

    void SetOpen(bool open);
    void SetChanged(bool isChanged);
    void SetTitle(const QString& title);
    [[nodiscard]] QString GetValueText() const override;
    [[nodiscard]] QSize sizeHint() const override;

Q_SIGNALS:
    void Toggled();

protected:
    void PaintControl(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QString m_title;
    bool m_isOpen = true, m_isChanged = false;
};

class CPropsGroup : public QWidget {
    Q_OBJECT
public:
    enum class Style { Compact, Panel };
    explicit CPropsGroup(const QString& title, QWidget* parent = nullptr);
    CPropsGroup(const QString& title, Style style, QWidget* parent = nullptr);

    QToolButton* AddTool(const QString& icon, const QString& tip); // from left to right
    QToolButton* AddSwitch(const QString& tip);                    // checkable, and on
    void SetChanged(bool isChanged) { m_head->SetChanged(isChanged); }

    [[nodiscard]] const QString& GetTitle() const { return m_title; }
    void SetTitle(const QString& title) { m_head->SetTitle(title); } // as people see it; it keeps its place in settings
    [[nodiscard]] QVBoxLayout* Body() const { return m_body; }
    [[nodiscard]] bool IsOpen() const { return m_isOpen; }
    void SetOpen(bool open);
    // From now on the settings know whether it is open, under the name of its page in the properties pane.
    void RememberOpen(const QString& page, bool startsOpen = true);

Q_SIGNALS:
    void OpenChanged(bool open); // by a person

private:
    QString m_title;
    CPropsGroupTitle* m_head;
    QHBoxLayout* m_tools;
    QWidget* m_content;
    QVBoxLayout* m_body;
    bool m_isOpen = true;
};

class CPropsColumn : public QScrollArea {
    Q_OBJECT
public:
    explicit CPropsColumn(QWidget* parent = nullptr);

    void SetGroups(const std::vector<CPropsGroup*>& groups); // those that were there are deleted
    bool FocusFirstValue();                                  // false: there is none

    QSize minimumSizeHint() const override;

protected:
    bool eventFilter(QObject* content, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override { event->ignore(); } // Page Up and Page Down go to other pictures
};
