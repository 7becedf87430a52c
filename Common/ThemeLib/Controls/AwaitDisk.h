// AwaitDisk: before the window's own thread asks a disk, which may sleep, or be gone for ever.
#pragma once

class QString;
class QWidget;

// True once the disk with this path answers, be it that there is no such file. When that takes long, the person sees
// it, and false says that he has given up.
[[nodiscard]] bool AwaitDisk(QWidget* owner, const QString& title, const QString& path);

// For a folder that new files go to. False also when its disk isn't connected, which the person is told.
[[nodiscard]] bool AwaitTarget(QWidget* owner, const QString& title, const QString& folder);
