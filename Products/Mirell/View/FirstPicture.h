// FirstPicture: decodes the picture of the command line while the program still builds its first window.
//
// It lives in `main`, from the first line on; the View window takes what it has begun.
#pragma once

#include "Common/RImage/View/CPageLoader.h"

class FirstPicture {
public:
    FirstPicture(int argc, char** argv);
    ~FirstPicture();
    FirstPicture(const FirstPicture&) = delete;
    FirstPicture& operator=(const FirstPicture&) = delete;

    // Once. Without a loader when nothing was begun for this file.
    [[nodiscard]] static orv::EarlyPage Take(const QString& path);
    static void RememberBox(QSize box); // for the next start

private:
    static inline FirstPicture* s_instance = nullptr;
    QString m_path;
    orv::EarlyPage m_page;
};
