// A disk that never answers, as a share whose server is gone.
#pragma once

#include <QTemporaryDir>

#include <fcntl.h>
#include <sys/mount.h>
#include <unistd.h>

#include <string>
#include <utility>

class SilentDisk {
public:
    SilentDisk()
    {
        const std::string options = "rootmode=40000,user_id=0,group_id=0,fd=" + std::to_string(m_server);
        m_isMounted = m_server >= 0 && mount("silent", Bytes().constData(), "fuse", 0, options.c_str()) == 0;
    }
    ~SilentDisk() { Release(); }

    [[nodiscard]] bool IsMounted() const { return m_isMounted; } // else this user may not mount
    [[nodiscard]] QString Path() const { return m_folder.path(); }
    [[nodiscard]] QByteArray Bytes() const { return m_folder.path().toUtf8(); }
    void Release() // whoever still waits is freed
    {
        if (std::exchange(m_isMounted, false))
            umount2(Bytes().constData(), MNT_DETACH);
        if (m_server >= 0)
            close(std::exchange(m_server, -1));
    }

private:
    QTemporaryDir m_folder;
    int m_server = open("/dev/fuse", O_RDWR | O_CLOEXEC); // nobody reads what it is asked
    bool m_isMounted = false;
};
