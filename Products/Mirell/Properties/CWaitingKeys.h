// CWaitingKeys: keeps what is typed into a pane while its fields still show something else, and types it afterwards.
#pragma once

#include <QKeyEvent>
#include <QPointer>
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
    void Keep(QObject* field, QEvent* event); // takes the event over
    [[nodiscard]] QWidget* FindNeighbour(QWidget* field, bool next) const;

    struct Key { // or letters that are made of several
        std::unique_ptr<QEvent> event;
        QPointer<QWidget> field; // where it was typed: another one after a click
    };

    QWidget* const m_pane;
    std::vector<Key> m_keys;
};
