// CFaceDetectionEmbeddedDlg: the faces of the shown picture in a pane, each with its picture and a field for its name.
//
// A name ends with Enter or Tab; Tab goes on to the next face. Where there are no faces it says why, and what to do.
#pragma once

#include "Products/Mirell/FaceTools/CFaceDetectionController.h"

#include <QScrollArea>
#include <QTimer>

class CFaceRow;
class QVBoxLayout;

class CFaceDetectionEmbeddedDlg : public QScrollArea {
    Q_OBJECT
public:
    CFaceDetectionEmbeddedDlg(CFaceDetectionController& controller, std::function<void()> search, QWidget* parent);
    ~CFaceDetectionEmbeddedDlg() override;

    void EditFirstName(); // as soon as the faces are there

Q_SIGNALS:
    void Left(); // by Escape: the keyboard goes back to the picture

private:
    void Show();
    void ShowFaces();
    [[nodiscard]] QWidget* MakeMessage() const;
    void GoOnFrom(const CFaceRow* row);
    void GoToFirstName();

    CFaceDetectionController& m_controller;
    const std::function<void()> m_search; // asked for by a button
    QVBoxLayout* m_column;
    std::vector<CFaceRow*> m_rows;
    QWidget* m_pMessage = nullptr; // in place of rows, or below them
    std::pair<CFaceDetectionController::State, QString> m_told;
    bool m_hasTold = false;
    QTimer m_firstName; // runs while its face may still come
};
