// CPictureMimeData: a picture on the clipboard or under the pointer. Other programs get it as a file of the kind that
// they ask for, "image/png".
//
// Qt would make that file itself, and end the program when memory is missing.
#pragma once

#include <QMimeData>

#include <functional>

namespace orv {

class CPictureMimeData : public QMimeData {
public:
    // Another program got nothing, as memory was missing. The main program sets it at its start; the window's thread.
    static inline std::function<void()> s_onFailure;

protected:
    // Of "application/x-qt-image", a subclass may make the picture when it is wanted.
    [[nodiscard]] QVariant retrieveData(const QString& format, QMetaType type) const override;
};

} // namespace orv
