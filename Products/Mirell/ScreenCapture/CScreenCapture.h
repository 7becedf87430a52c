// CScreenCapture: one screenshot, from the question what it shows to the file.
//
// The program's windows are minimised meanwhile; who brings one back calls it off. Under X11 the screen is read and cut
// here. Elsewhere the desktop's portal takes the picture, and asks for windows itself.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/ScreenCapture/ScreenCaptureOptions.h"

#include <QImage>
#include <QPointer>
#include <QTimer>

class CGlobalKey;
class CModeFrameWnd;

class CScreenCapture : public QObject {
    Q_OBJECT

public:
    // Asks first, over the window if there is one. `folder`: where a file is proposed; empty: where the last one went.
    // One at a time.
    static void Begin(QWidget* owner, const QString& folder = {});
    ~CScreenCapture() override;

private:
    CScreenCapture(QWidget* owner, QString folder);

    void HideWindows();
    void ShowWindows();
    void WaitForStart();
    void Take();
    void AskPortal();
    void Cut(const QImage& desktop);
    void Deliver(const QImage& picture);
    [[nodiscard]] QString GetFolder() const;
    void SaveAs(const QImage& picture); // asks where
    void OpenInEditor(const QImage& picture);
    void Fail(const QString& text);
    void CallOff(); // by the person

    const QPointer<QWidget> m_owner;
    const QString m_folder;
    CScreenCaptureOptions m_options;
    std::vector<QPointer<CModeFrameWnd>> m_hidden;
    std::unique_ptr<CGlobalKey> m_key;
    QTimer m_start, m_watch;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
