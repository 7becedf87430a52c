// CPaneRoom: on a small screen the panes of a side may not fit above each other, and would cover each other. Some are
// tabs then, until there is room again.
#pragma once

#include <QList>
#include <QStringList>

class QDockWidget;
class QMainWindow;

class CPaneRoom {
public:
    explicit CPaneRoom(QMainWindow& frame)
        : m_frame(frame)
    {
    }

    // Whenever the frame has another size, or other panes. `opened` was shown just now.
    void Arrange(QDockWidget* opened = nullptr);

    // The panes that wait for room, by their names, the last ones last: what they stood below and above ("" for
    // nothing), and then themselves.
    using Memory = QList<QStringList>;
    [[nodiscard]] const Memory& GetMemory() const { return m_joined; }
    void SetMemory(Memory joined) { m_joined = std::move(joined); }

private:
    using Tabs = QList<QDockWidget*>; // one pane, or several in one place

    [[nodiscard]] QList<Tabs> GetColumn(
        Qt::DockWidgetArea side) const;                      // what stands above each other, the highest first
    [[nodiscard]] int GetHeightWith(const Tabs& more) const; // that the frame would need
    [[nodiscard]] QDockWidget* Find(const QString& name) const;
    bool Join(QDockWidget* opened);
    bool Separate(const QStringList& joined);

    QMainWindow& m_frame;
    Memory m_joined;
    int m_fullHeight = 0; // at which one that got its place again didn't fit after all
};
