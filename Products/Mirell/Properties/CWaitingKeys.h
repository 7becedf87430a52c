// CWaitingKeys: keeps what is typed into a pane while its fields still show something else, and types it afterwards.
#pragma once

#include <QKeyEvent>
#include <QWidget>

#include <memory>
#include <vector>

class CWaitingKeys : public QObject {
    Q_OBJECT
public:
    explicit CWaitingKeys(QWidget* pane);

    void Hold(); // from now on; but Escape, which also forgets the others
    void Forget() { m_keys.clear(); }
    void Release(); // a key may call Hold: those behind it wait again

Q_SIGNALS:
    void FirstKeyHeld();

private:
    bool eventFilter(QObject* receiver, QEvent* event) override;

    QWidget* const m_pane;
    std::vector<std::unique_ptr<QKeyEvent>> m_keys;
};
