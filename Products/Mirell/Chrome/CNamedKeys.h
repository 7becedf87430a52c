// CNamedKeys: keys, in one window, of things that are known by their names: recorded actions, other programs. People
// choose them on the page with the keys of all commands.
#pragma once

#include <QKeySequence>
#include <QObject>

#include <map>

class CModeFrameWnd;
class CORVKeyboardCustomize;
class QAction;

class CNamedKeys : public QObject {
public:
    using Keys = std::map<QString, QKeySequence>;

    void OfferIn(CORVKeyboardCustomize& page);
    void Update(); // the window's commands have other keys

protected:
    CNamedKeys(CModeFrameWnd& frame, int heading);

    [[nodiscard]] virtual QStringList GetNames() const = 0; // of all that can have one
    [[nodiscard]] virtual Keys Load() const = 0;
    // None: it has none any more. False: that couldn't be stored.
    virtual bool Save(const QString& name, const QKeySequence& keys) = 0;
    virtual void Run(const QString& name) = 0;

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Read(); // other windows may have changed them

    CModeFrameWnd& m_frame;
    const int m_heading;
    Keys m_keys;
    std::vector<QAction*> m_actions;
};
