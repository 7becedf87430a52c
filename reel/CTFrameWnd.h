// CTFrameWnd: a picture frame on the desktop. It goes through the pictures of its folder by itself.
//
// Its buttons come with the pointer, or with the keyboard. Nothing here takes the keyboard from other programs.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "reel/CFramePictures.h"
#include "reel/FramePainting.h"

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QWidget>

class CHideWnd;
class CTButton;

class CTFrameWnd : public QWidget {
    Q_OBJECT
public:
    explicit CTFrameWnd(CHideWnd& owner);

    void SetSourceFolder(const FrameFolder& folder); // begins anew when it differs
    void SetTiming(const FrameTiming& timing);
    void SetAppearance(const FrameAppearance& appearance);
    void SetPaused(bool isPaused);
    void PreviewOpacity(std::optional<int> percent); // while it is being chosen

    [[nodiscard]] const FrameFolder& GetFolder() const { return m_pictures.GetFolder(); }
    [[nodiscard]] const FrameTiming& GetTiming() const { return m_timing; }
    [[nodiscard]] const FrameAppearance& GetAppearance() const { return m_appearance; }
    [[nodiscard]] bool IsPaused() const { return m_isPaused; }

    void LayOut();
    void OnDisplayChange(); // other screens, or other panels on them
    void OnCompositorChange();
    void BringToTop();

Q_SIGNALS:
    void Dropped(); // a person has moved it

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void ShowNext();
    void ShowPrevious();
    void ViewCurrentPicture();
    void BrowseCurrentPicture();
    void ShowOptions();

    void OnPictureChanged(bool byItself);
    void RestartSlideTimer();
    void FinishTransition();

    enum class Buttons { Shown, Fading, Hidden };
    void SetButtons(Buttons state);
    void PlaceButtons();
    [[nodiscard]] double GetOpacity() const; // 0 to 1
    [[nodiscard]] QString GetEmptyText() const;
    [[nodiscard]] QPixmap GetDecoration() const;
    void UpdateMask();

    CHideWnd& m_owner;
    FrameTiming m_timing;
    FrameAppearance m_appearance;
    FrameTheme m_theme;
    CFramePictures m_pictures;
    bool m_isPaused = false;
    std::optional<int> m_previewedOpacity;

    std::array<CTButton*, FrameButtonCount> m_buttons;
    Buttons m_buttonState = Buttons::Hidden;
    QBasicTimer m_fadeTimer, m_slideTimer, m_transitionTimer;
    QElapsedTimer m_fade, m_transition;

    FramePictures m_shown;
    QPoint m_place, m_fittedPlace; // where people want it, and where the screens of now have room
    QPoint m_grip;                 // where in the frame the pointer holds it
    bool m_isHeld = false, m_hasMoved = false;
    orv::CThreadStore m_looks; // for the files of menus
};
