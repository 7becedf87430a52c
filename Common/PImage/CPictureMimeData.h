// CPictureMimeData: a picture on the clipboard or under the pointer, which is set once. Other programs get it as a file
// of the kind that they ask for, "image/png".
//
// Qt would make that file itself, and end the program when memory is missing.
#pragma once

#include <QMimeData>

#include <functional>

namespace orv {

class CPictureMimeData : public QMimeData {
public:
    // Under Wayland, hasImage() is false: else Qt would pack the picture itself, and others have given up by then.
    [[nodiscard]] bool hasFormat(const QString& format) const override;

    // Another program got nothing, as memory was missing. The main program sets it at its start; the window's thread.
    static inline std::function<void()> s_onFailure;

protected:
    // Of "application/x-qt-image", a subclass may make the picture when it is wanted.
    [[nodiscard]] QVariant retrieveData(const QString& format, QMetaType type) const override;

private:
    mutable QByteArray m_png; // who gave up while a large picture was packed gets it at the next try
};

// In place of hasImage(), which is silent about our own pictures under Wayland.
[[nodiscard]] bool HasPicture(const QMimeData& data);

} // namespace orv
