// CDBDateTimeCtrl: a date and time that may be missing, as the camera's clock showed it.
#pragma once

#include "Common/Base/Values.h"

#include <QDateTimeEdit>

class CDBDateTimeCtrl : public QDateTimeEdit {
    Q_OBJECT
public:
    explicit CDBDateTimeCtrl(QWidget* parent = nullptr);

    void SetTime(orv::FileTime time); // without a signal
    [[nodiscard]] orv::FileTime GetTime() const;
    void ShowAsField();                     // in a form: its box is always seen
    void ShowSeconds();                     // where pictures get the date that it shows
    void SetEmptyText(const QString& text); // what stands there without a date

Q_SIGNALS:
    void TimeChanged();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void wheelEvent(QWheelEvent* event) override { event->ignore(); } // scrolls the pane

private:
    [[nodiscard]] bool IsEmpty() const { return dateTime() == minimumDateTime(); }
    void Copy() const;
    void Paste();
    void ShowCalendar();
    void TypeLetter(QChar letter, QKeyEvent* event);
    [[nodiscard]] QDate GetTypedDate() const;

    QString m_emptyText;
    bool m_isField = false;
    // What is being typed without a break: its letters, the time that stood there, where the next letter goes, and
    // whether the last digit completed its number
    QString m_typed;
    QTime m_timeBefore;
    int m_lastSection = -1;
    bool m_hasMovedOn = false;
};
