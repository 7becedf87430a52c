// CWaitingKeys: holds what is typed into a pane until its fields are those of the pictures that it is meant for.
//
// A busy window gets keys and clicks in one go. This looks at each in its order, before anybody else hears of it.
#pragma once

#include <QEvent>
#include <QWidget>

#include <deque>
#include <functional>
#include <memory>

class CWaitingKeys : public QObject {
    Q_OBJECT
public:
    using CanType = std::function<bool(const QWidget& field, const QEvent& key)>;

    CWaitingKeys(QWidget* pane, CanType canType);

    [[nodiscard]] bool HasKeys() const { return !m_keys.empty(); }
    void Forget() { m_keys.clear(); }
    void Release(); // as many as can be typed, in their order
    void SkipOne(); // that can't; but Enter and Tab do their work

Q_SIGNALS: // what comes next waits for the answer
    void Typing();
    void Clicking(QWidget* place, Qt::MouseButton button); // into the pane
    void Leaving();                                        // a click anywhere, or a command, while keys wait

private:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    bool OnKey(const QWidget& field, QEvent& event); // true: it waits
    [[nodiscard]] bool MustWait(const QWidget& field, const QEvent& event) const;
    void Send(QWidget* receiver);

    QWidget* const m_pane;
    const CanType m_canType;
    std::deque<std::shared_ptr<QEvent>> m_keys; // or letters that are made of several
    bool m_isReleasing = false;
};
