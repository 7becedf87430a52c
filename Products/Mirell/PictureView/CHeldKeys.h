// CHeldKeys: commands that last as long as their keys are down.
//
// Whatever is held ends when one of its keys goes up, or when the window loses the keyboard.
#pragma once

#include <QKeySequence>
#include <QObject>

#include <functional>
#include <map>

class CHeldKeys : public QObject {
public:
    // `set` is called with true now, and with false at the end. Nothing happens while the keys repeat.
    void Hold(int command, const QList<QKeySequence>& keys, std::function<void(bool)> set);

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    struct Held {
        QList<QKeySequence> keys;
        std::function<void(bool)> set;
    };
    void ReleaseIf(const std::function<bool(const Held&)>& ends);

    std::map<int, Held> m_held;
};
