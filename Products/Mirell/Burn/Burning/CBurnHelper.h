// CBurnHelper: talks with orv-burn, the program that writes discs and image files. Its main.cpp has the language.
#pragma once

#include "Common/Base/Result.h"
#include "Products/Mirell/Burn/Burning/BurnPlan.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <functional>
#include <stop_token>
#include <vector>

class CBurnHelper {
public:
    CBurnHelper();
    ~CBurnHelper();
    CBurnHelper(const CBurnHelper&) = delete;
    CBurnHelper& operator=(const CBurnHelper&) = delete;

    [[nodiscard]] static bool IsInstalled(); // it is an option of the build
    [[nodiscard]] bool IsRunning() const { return m_pid > 0; }

    // Waits for the end of the command. `answer` gets the words of each line before that. A stop leaves a disc in order
    // (ECANCELED).
    using Answer = std::function<void(const QStringList& words)>;
    std::function<void()> whileWaiting; // every now and then: a drive may be silent for minutes
    orv::Result<> Run(const QStringList& command, const Answer& answer = {}, const std::stop_token& quit = {});

private:
    [[nodiscard]] orv::Result<QByteArray> ReadLine(const std::stop_token& quit);

    int m_pid = 0, m_socket = -1;
    QByteArray m_read;
};

struct BurnDrive {
    QString address, name;
};
[[nodiscard]] std::vector<BurnDrive> FindBurnDrives();

struct BurnMedium {
    enum class State { None, Blank, Appendable, Closed } state = State::None;
    QString kind; // "DVD-RW sequential recording"
    uint64_t freeBytes = 0;
    [[nodiscard]] bool CanBeErased() const { return kind.contains(u"RW") || kind.contains(u"BD-RE"); }
};
[[nodiscard]] orv::Result<BurnMedium> LookAtMedium(const QString& address);
[[nodiscard]] orv::Result<std::vector<DiscEntry>> ListDisc(const QString& address, const std::stop_token& quit);
