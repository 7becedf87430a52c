// X11Screen: what Qt doesn't tell of an X11 display: other programs' windows, the picture of the pointer, and a key
// that is pressed anywhere. All places are pixels of the screen.
#pragma once

#include <QImage>
#include <QKeySequence>
#include <QObject>
#include <QRect>

#include <memory>

namespace X11Screen {

[[nodiscard]] bool IsThere(); // else nothing below answers

enum class Part { WithFrame, Content };
[[nodiscard]] QRect FindActiveWindow(Part part);
[[nodiscard]] QRect FindWindowAtPointer(); // also a menu

struct Pointer {
    QImage picture;
    QPoint place; // of its upper left corner
};
[[nodiscard]] Pointer ReadPointer();

} // namespace X11Screen

// A key that this program gets whatever window has the keyboard.
class CGlobalKey : public QObject {
    Q_OBJECT

public:
    explicit CGlobalKey(const QKeySequence& keys); // its first one
    ~CGlobalKey() override;

    [[nodiscard]] bool IsOurs() const { return m_isOurs; } // false: another program has it, or there is no such key

Q_SIGNALS:
    void Pressed();

private:
    struct Connection;
    void Read();

    std::unique_ptr<Connection> m_display;
    bool m_isOurs = false;
};
