// CPageView: the pane with the pages of a picture that has several.
//
// The frame shows it only for such pictures; Closed tells that a person doesn't want it at all.
#pragma once

#include "Common/RImage/View/CPageLoader.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/View/Commands.h"

class QComboBox;
class QListWidget;
class QToolButton;
namespace orv {
class COptions;
}

class CPageView : public CMirellDockingControlBar {
    Q_OBJECT
public:
    static constexpr int Id = Cmd::PagesPane;

    CPageView(QWidget* frame, orv::COptions& options);
    ~CPageView() override;

    void ShowPages(const QString& path, int count, int current);
    void FocusList();
    void Clear(); // the file changed, or nobody looks

Q_SIGNALS:
    void PageChosen(int page);
    void Closed();
    void NumberTyped(); // the keyboard may go back to the picture

private:
    void OnFirstShow() override;
    void TakeThumbnailSize();
    void TakeTyped(const QString& text);
    void UpdateButtons();
    void LoadPage(int page);
    void OnLoaded(const orv::ViewPage& page);

    orv::COptions& m_options;
    QSize m_thumbnail; // as large as those of the file lists
    QComboBox* m_pageBox = nullptr;
    QToolButton *m_previous = nullptr, *m_next = nullptr;
    QListWidget* m_list = nullptr;
    QString m_path;
    std::shared_ptr<orv::Image> m_image; // not the one that the frame shows: each is decoded by one thread
    orv::UiPort m_port{this};
    orv::CPageLoader m_loader; // last: its thread ends first
};
