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
    [[nodiscard]] bool HasKeys() const { return !m_keys.empty(); }
    void Release(); // a key may call Hold: those behind it wait again

Q_SIGNALS:
    void FirstKeyHeld();

private:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void Keep(QEvent* event); // takes it over
    [[nodiscard]] QWidget* FindNeighbour(QWidget* field, bool next) const;

    QWidget* const m_pane;
    std::vector<std::unique_ptr<QEvent>> m_keys; // and letters that are made of several
};
