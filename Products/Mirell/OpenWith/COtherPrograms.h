// COtherPrograms: the programs that can open pictures, those of the desktop and the person's own.
//
// The desktop's are read on a worker, at the first use and again whenever a menu has shown them.
#pragma once

#include "Common/Platform/DesktopPrograms.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

#include <QKeySequence>
#include <QObject>

#include <map>
#include <optional>

class IApplication;

class COtherPrograms : public QObject {
    Q_OBJECT
public:
    explicit COtherPrograms(const IApplication&) { Refresh(); }
    ~COtherPrograms() override { m_port.Close(); }

    void Refresh();
    [[nodiscard]] bool IsRead() const { return m_isRead; } // for the first time
    // Those that open each of the files, as their names tell, in the person's order; without one, the own ones first.
    [[nodiscard]] std::vector<orv::DesktopProgram> FindFor(const QStringList& fileNames) const;

    [[nodiscard]] static std::vector<orv::DesktopProgram> GetOwn();
    static void SetAll(const std::vector<orv::DesktopProgram>& programs); // the own ones among them, and the order

    // The one with a key and a button. Nothing when it was never chosen, or has gone.
    [[nodiscard]] std::optional<orv::DesktopProgram> GetPreferred() const;
    static void SetPreferred(const orv::DesktopProgram& program);

    // By their names.
    [[nodiscard]] static std::map<QString, QKeySequence> LoadKeys();
    static bool SaveKeys(const QString& program, const QKeySequence& keys);

Q_SIGNALS:
    void Read();

private:
    bool m_isRead = false;
    std::vector<orv::DesktopProgram> m_ofDesktop;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
