// CMainFrameWnd: the window of the small viewer: menus, two tool bars, the picture, its facts.
//
// MainFrameCommands.cpp has the table of its commands.
#pragma once

#include "glance/PView.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Chrome/CommandTarget.h"

#include <QMainWindow>

class CMirellStatusBar;

class CMainFrameWnd
    : public QMainWindow
    , private CommandTarget {
    Q_OBJECT
public:
    CMainFrameWnd();

    [[nodiscard]] PView* GetView() const { return m_view; }

    // Files that the viewer doesn't show go to the main program, and the viewer ends.
    void OpenPath(const QString& path);
    void ShowInPlace();  // as it was last time
    void KeepSettings(); // for next time

protected:
    void closeEvent(QCloseEvent* event) override;
    void changeEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void TakeFileCommands();
    void TakeStepCommands();
    void TakeViewCommands();
    void TakeProgramCommands();
    void TakeWallpaperCommands();
    void AskAboutDefaultViewer();
    void ShowOptions();
    void ShowOpenDialog();
    enum class Afterwards { Close, Stay };
    void HandOffToMainProgram(const QStringList& arguments, Afterwards afterwards = Afterwards::Close);
    void WaitForMainProgram(int looksLeft);

    void CreateBars();
    void UpdateBars();
    void UpdateStatus();
    void SavePlacement();

    GlancerSettings m_settings;
    CommandActions m_actions{this, this};
    PView* m_view;
    QToolBar* m_tools = nullptr;
    QToolBar* m_handOff = nullptr;
    CMirellStatusBar* m_status;
};
