// CDesktopSetting: a setting of the desktop, as its portal tells it: now, and whenever the person changes it.
//
//     new CDesktopSetting(owner, u"org.gnome.desktop.interface"_s, u"font-name"_s, [](const QVariant& value) { … });
//
// Nothing is told where the desktop has no such setting, and never before the event loop runs.
#pragma once

#include <QDBusMessage>
#include <QObject>

#include <functional>

namespace orv {

class CDesktopSetting : public QObject {
    Q_OBJECT
public:
    using Listener = std::function<void(const QVariant&)>;
    CDesktopSetting(QObject* owner, const QString& group, const QString& key, Listener listener);

private Q_SLOTS:
    // The message as it comes: Qt only knows its type for values after the first message, and would refuse the slot.
    void OnChanged(const QDBusMessage& signal);

private:
    void Tell(QVariant value) const;

    const QString m_group, m_key;
    const Listener m_listener;
};

} // namespace orv
